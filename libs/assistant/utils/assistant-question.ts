/** The most answers that one card offers. */
export const MAX_QUESTION_OPTIONS = 6;

/** Stands in the chat of a question that ended without an answer. */
export const QUESTION_NOT_ANSWERED = 'Question not answered';

export interface AssistantQuestionOption {
  /** "opt-" and the answer's index in the tool call; the numbers have gaps if empty answers were left out. */
  readonly id: string;
  readonly label: string;
  /** The names of the steps that this answer would add. */
  readonly detail?: string;
  /** Whether the answer is ticked at first. */
  readonly selected: boolean;
  /** Lets the person choose a folder, which becomes part of the answer. */
  readonly action?: 'choose-folder';
}

/** A question with pickable answers. It is never stored. */
export interface AssistantQuestion {
  readonly id: string;
  /** Not shown on the card, since the message above contains the question. */
  readonly text: string;
  readonly multiple: boolean;
  /** Two at least, in the order in which they are shown. */
  readonly options: readonly AssistantQuestionOption[];
  /** Replaces the default label of the confirm button. */
  readonly submitLabel?: string;
}

export interface AssistantQuestionAnswer {
  /** False when the question ended without an answer. */
  readonly answered: boolean;
  readonly labels: readonly string[];
  /** The folder that was chosen. */
  readonly path?: string;
}

/** The words on the confirm button while `ticked` answers are chosen. */
export function questionSubmitLabel({ submitLabel }: AssistantQuestion, ticked: number): string {
  if (submitLabel) return submitLabel;
  if (ticked === 0) return 'Continue';
  return ticked === 1 ? 'Add 1 step' : `Add ${ticked} steps`;
}
