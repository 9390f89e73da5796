/** The maximum number of answers that a question can offer. */
export const MAX_QUESTION_OPTIONS = 6;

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

/** A question with a choice of answers. It isn't stored. */
export interface AssistantQuestion {
  readonly id: string;
  /** Not shown on the card, since the message above contains the question. */
  readonly text: string;
  readonly multiple: boolean;
  /** At least two answers, in the order in which they are shown. */
  readonly options: readonly AssistantQuestionOption[];
  /** Replaces the default label of the confirm button. */
  readonly submitLabel?: string;
}

export interface AssistantQuestionAnswer {
  /** False if the question was withdrawn without an answer. */
  readonly answered: boolean;
  readonly labels: readonly string[];
  /** The folder that the person has chosen. */
  readonly path?: string;
}

/** The label of the confirm button while `ticked` answers are chosen. */
export function questionSubmitLabel({ submitLabel }: AssistantQuestion, ticked: number): string {
  if (submitLabel) return submitLabel;
  if (ticked === 0) return 'Continue';
  return ticked === 1 ? 'Add 1 step' : `Add ${ticked} steps`;
}
