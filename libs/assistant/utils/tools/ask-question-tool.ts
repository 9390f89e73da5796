/*
 * Turns a tool call from the model into a question card and the person's reply into a tool result.
 * The input is checked and trimmed first, and a question without text or with fewer than two
 * usable answers fails before anything is shown. After that the call stays pending until the
 * context resolves the question.
 */
import type { AssistantQuestion, AssistantQuestionOption } from '../assistant-question';
import { MAX_QUESTION_OPTIONS, QUESTION_NOT_ANSWERED } from '../assistant-question';
import type { AssistantToolContext } from './tool-context';
import { isRecord, textInput } from './tool-input';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed, succeeded } from './tool-result';

/** Asks the person a question and waits for the answer. */
export async function askQuestion(
  input: AssistantToolInput,
  context: AssistantToolContext,
): Promise<AssistantToolResult> {
  const text = trimmed(input, 'question');
  if (!text) return failed('Ask a question', 'question is required.');
  const options = optionsOf(input['options']);
  // Counted after unusable entries were dropped: two entries of which one has a blank label leave
  // one answer, and the call fails.
  if (options.length < 2) {
    return failed(
      'Ask a question',
      'A question needs at least two answers the user can pick from. Ask in words instead, or offer real alternatives.',
    );
  }
  const submitLabel = trimmed(input, 'submitLabel');
  // A blank submit label is left out, so the card falls back to its default wording.
  const question: AssistantQuestion = {
    id: crypto.randomUUID(),
    text,
    multiple: input['multiple'] === true,
    options,
    ...(submitLabel && { submitLabel }),
  };

  const { answered, labels, path } = await context.askQuestion(question);
  if (!answered) {
    // Reported as a failure, since the model would take an empty answer as permission to guess.
    return failed(
      QUESTION_NOT_ANSWERED,
      'The user did not answer. Do not guess — wait for them to say what they want.',
    );
  }
  const label = labels.length > 0 ? `Answered: ${labels.join(', ')}` : 'Answered';
  // The folder is passed on whenever a path came back, whether or not there are labels.
  return succeeded(label, { answered, chosen: labels, ...(path !== undefined && { folder: path }) });
}

function optionsOf(entries: unknown): AssistantQuestionOption[] {
  if (!Array.isArray(entries)) return [];
  // The limit is applied after dropping, so blank entries take no places. The index is the one
  // before dropping: with the second of three entries blank, the ids are "opt-0" and "opt-2".
  return entries
    .flatMap((entry: unknown, index) => (isRecord(entry) ? optionOf(entry, index) : []))
    .slice(0, MAX_QUESTION_OPTIONS);
}

/**
 * An empty array makes `flatMap` drop the entry.
 */
function optionOf(entry: AssistantToolInput, index: number): AssistantQuestionOption | [] {
  const label = trimmed(entry, 'label');
  if (!label) return [];
  const detail = trimmed(entry, 'detail');
  return {
    id: `opt-${index}`,
    label,
    ...(detail && { detail }),
    selected: entry['selected'] === true,
    ...(entry['action'] === 'choose-folder' && { action: 'choose-folder' }),
  };
}

function trimmed(input: AssistantToolInput, name: string): string | undefined {
  return textInput(input, name)?.trim();
}
