import type { AssistantChatMessage, AssistantFixOffer, AssistantQuestion } from '@orvend/assistant-utils';

/** What stands in the assistant's panel. */
export interface AssistantScene {
  readonly messages?: readonly AssistantChatMessage[];
  /** Steps that the last message adds to the open workflow. */
  readonly addedBlocks?: readonly string[];
  /** The first words of other chats. */
  readonly otherChats?: readonly string[];
  readonly fix?: AssistantFixOffer;
  /** The turn that is still running, if there is one. */
  readonly turn?: {
    /** The pieces in which the reply arrives. */
    readonly reply?: readonly string[];
    readonly tool?: string;
    readonly question?: AssistantQuestion;
    /** The turn belongs to a chat that isn't on screen. */
    readonly isElsewhere?: boolean;
  };
}

/** `window.orvendAssistant`: opens the panel in any state, without the service that leads there. */
export interface AssistantStage {
  show(scene: AssistantScene): void;
  /** Lets more of the running turn's reply arrive. */
  write(piece: string): void;
}
