/** The most answers that one card offers. */
export const MAX_QUESTION_OPTIONS = 6;

export interface AssistantQuestionOption {
  /** "opt-" and the answer's place in what the service sent; answers without words leave gaps. */
  readonly id: string;
  readonly label: string;
  /** The steps that it would add, as the step library names them. */
  readonly detail?: string;
  /** Ticked from the start. */
  readonly selected: boolean;
  /** Answers with the folder that the person chooses then. */
  readonly action?: 'choose-folder';
}

/** A question with pickable answers. It is never stored. */
export interface AssistantQuestion {
  readonly id: string;
  /** The assistant's message above the card says it already. */
  readonly text: string;
  readonly multiple: boolean;
  /** Two at least, in the order in which they are shown. */
  readonly options: readonly AssistantQuestionOption[];
  /** In place of the confirm button's own words. */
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
