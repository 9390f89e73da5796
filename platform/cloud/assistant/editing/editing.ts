import type { Draft } from '../draft';
import type { Found } from '../meaning/values';
import type { Message } from '../message';
import type { QuestionRow } from '../questions';
import { spokenOrderIn } from './spoken-order';
import type { SpokenOrder } from './spoken-order';

/** The steps while a message changes them, and what comes of that beside them. */
export class Editing {
  /** What the person has to know. */
  readonly told: string[] = [];
  question: QuestionRow | undefined;
  /** How likely it is that all values were read as they were meant. */
  chance = 1;
  /** Whether the person has to see what it comes to before anything is changed. */
  mustShow = false;
  /** What the steps have taken of the text. */
  readonly used: Found[] = [];
  /** Steps that this message gives something to. */
  readonly touched = new Set<string>();
  /** Steps that can't do here what they are wanted for. */
  readonly leftOut = new Set<string>();
  /** Steps whose pages were named, even if every new one has these. */
  readonly paged = new Set<string>();

  constructor(
    readonly draft: Draft,
    readonly message: Message,
  ) {}

  #order: SpokenOrder | undefined;
  /** Read only where it matters, since that takes a while. */
  get order(): SpokenOrder {
    return (this.#order ??= spokenOrderIn(this.message.text));
  }

  readonly stands = (id: string): boolean => this.draft.indexOf(id) !== -1;

  drop(id: string): void {
    const at = this.draft.indexOf(id);
    if (at !== -1) this.draft.remove(at);
  }

  /** Only the first question is asked; its answer may settle the others. */
  ask(question: QuestionRow): void {
    this.question ??= question;
  }
}
