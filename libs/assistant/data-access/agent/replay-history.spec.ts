/*
 * Checks how a message history is cut down so that calls and their results stay paired. One
 * function is run through a table of histories, the other on a history whose last call is still
 * open. The small builders keep each history readable as a list of turns.
 */
import type { LlmContentBlock, LlmMessage } from '@orvend/bridge-data-access';
import { expect, it } from 'vitest';
import { withoutDanglingToolUse, withoutWithheldToolCalls } from './replay-history';

const text = (words: string): LlmContentBlock => ({ type: 'text', text: words });
const call = (id: string, name: string): LlmContentBlock => ({ type: 'tool_use', id, name, input: {} });
const result = (id: string): LlmContentBlock => ({ type: 'tool_result', tool_use_id: id, content: '{}' });
const user = (...content: LlmContentBlock[]): LlmMessage => ({ role: 'user', content });
const assistant = (...content: LlmContentBlock[]): LlmMessage => ({ role: 'assistant', content });

it.each<[string, LlmMessage[], LlmMessage[] | undefined]>([
  [
    'leaves neighbours alone when nothing is withheld',
    [user(text('a')), user(text('b')), assistant(text('c'))],
    undefined,
  ],
  [
    'drops a call with its result, and joins what then stands side by side',
    [
      user(text('a')),
      assistant(text('b'), call('1', 'set_pause_for_review')),
      user(result('1')),
      assistant(call('2', 'add_step')),
      user(result('2'), result('lost')),
      { role: 'assistant', content: 'c' },
    ],
    [
      user(text('a')),
      assistant(text('b'), call('2', 'add_step')),
      user(result('2'), result('lost')),
      { role: 'assistant', content: 'c' },
    ],
  ],
])('%s', (_, history, expected) => {
  const replayed = withoutWithheldToolCalls(history);
  // No expected value means that the very same array must come back, so the two user messages in a
  // row also stay unjoined.
  if (expected) expect(replayed).toEqual(expected);
  else expect(replayed).toBe(history);
});

it('stores no call that has no result', () => {
  const history = [user(text('a')), assistant(text('b'), call('1', 'add_step'))];
  // The whole last message goes, text included. Once a result follows the call, the last message
  // is the user's and all three stay.
  expect(withoutDanglingToolUse(history)).toEqual([user(text('a'))]);
  expect(withoutDanglingToolUse([...history, user(result('1'))])).toHaveLength(3);
});
