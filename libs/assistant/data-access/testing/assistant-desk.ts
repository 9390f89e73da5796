import { TestBed } from '@angular/core/testing';
import type { AssistantConversation } from '@orvend/assistant-utils';
import { DEFAULT_APP_SETTINGS } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import type { Answers } from '../../../bridge/data-access/testing/main-process';
import { settle } from '../../../workflow/feature/builder/testing/builder-desk';
import { RunDesk } from '../../../workflow/feature/builder/testing/run-desk';
import { AssistantAgentService } from '../agent/assistant-agent.service';
import { AssistantStore } from '../assistant-store';
import { ScriptedService } from './scripted-service';

/** A window with the real builder and the assistant in it, and a service that says what it is told to. */
export class AssistantDesk extends RunDesk {
  readonly service: ScriptedService;
  readonly assistant: AssistantStore;
  readonly agent: AssistantAgentService;
  private seenRequests = 0;

  constructor(answers: Answers = {}) {
    super({ 'settings:get': null, ...answers });
    this.service = new ScriptedService(this.main);
    this.assistant = TestBed.inject(AssistantStore);
    this.agent = TestBed.inject(AssistantAgentService);
    TestBed.inject(SettingsStore).loadSettings({ ...DEFAULT_APP_SETTINGS, apiBaseUrl: 'https://api.example' });
  }

  /** As in the application, the assistant is told after every navigation whether the builder is open. */
  override enter() {
    const page = super.enter();
    this.assistant.setBuilderOpen(true);
    return page;
  }

  override leave(): void {
    super.leave();
    this.assistant.setBuilderOpen(false);
  }

  /** The shell opens the builder when the assistant has something to show there. */
  async settle(): Promise<void> {
    await settle();
    if (this.assistant.builderRequests() === this.seenRequests) return;
    this.seenRequests = this.assistant.builderRequests();
    this.enter();
    await settle();
  }

  async say(text: string): Promise<void> {
    await this.agent.send(text);
    await this.settle();
  }

  get chat(): AssistantConversation {
    const chat = this.assistant.activeConversation();
    if (!chat) throw new Error('No conversation is on screen');
    return chat;
  }

  get stepsOnCanvas(): string[] {
    return this.store.builder.steps().map((step) => step.block?.id ?? '');
  }

  /** The names of a stored workflow's steps. */
  stepsOf(id: string): string[] | undefined {
    return this.stored(id)?.document?.steps.map(({ blockName }) => blockName);
  }
}
