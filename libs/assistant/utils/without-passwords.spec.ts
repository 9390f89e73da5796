/*
 * Checks that withoutPasswords blanks a password wherever a stored conversation can hold it, and
 * leaves its structure intact. A builder plants one password across a chat; the table varies how
 * it was typed, and the last test covers short passwords and an empty set.
 */
import { expect, it } from 'vitest';
import { findPasswords } from '@orvend/core-utils';
import type { AssistantConversation } from './conversation';
import { withoutPasswords } from './without-passwords';

/**
 * The `name` inside `input` holds the password too, although a `name` elsewhere is kept as it is.
 */
const chat = (typed: string, password: string): AssistantConversation => ({
  id: 'c',
  workflowId: 'w',
  title: typed.slice(0, 60),
  createdAt: '',
  updatedAt: '',
  messages: [
    { id: 'm', role: 'user', parts: [{ type: 'text', text: typed }], createdAt: '' },
    {
      id: 'n',
      role: 'assistant',
      parts: [{ type: 'tool', name: 'add_step', label: 'Added', ok: true }],
      createdAt: '',
    },
  ],
  apiMessages: [
    { role: 'user', content: [{ type: 'text', text: typed }] },
    {
      role: 'assistant',
      content: [
        { type: 'thinking', thinking: `They want ${password}.` },
        {
          type: 'tool_use',
          id: 't',
          name: 'add_step',
          input: { blockId: 'protect-pdf', parameters: { userPassword: password }, name: `Files of ${password}` },
        },
      ],
    },
    {
      role: 'user',
      content: [{ type: 'tool_result', tool_use_id: 't', content: JSON.stringify({ error: `Not "${password}"` }) }],
    },
  ],
});

// In the last row 56 characters precede the password, so the title's 60 end in "Somm".
it.each([
  ['Protect them with Sommer2026!, please', 'Sommer2026!', 'Protect them with , please'],
  ['パスワードはhunter2にして', 'hunter2', 'パスワードはにして'],
  ['It is a"b\\c$&', 'a"b\\c$&', 'It is '],
  ['hunter2', 'hunter2', '(password)'],
  // The title is cut in the middle of the password, and must not contain its beginning.
  [`${'x'.repeat(55)} Sommer2026!`, 'Sommer2026!', `${'x'.repeat(55)} `],
])('stores "%s" without the password', (typed, password, rest) => {
  const original = chat(typed, password);
  const stored = withoutPasswords(original, findPasswords(original));
  // Arrays must match in length, so `{}` stands for an entry that isn't compared here.
  expect(stored).toMatchObject({
    title: rest,
    messages: [{ role: 'user', parts: [{ text: rest }] }, { parts: [{ name: 'add_step' }] }],
    apiMessages: [
      {},
      { content: [{}, { name: 'add_step', input: { blockId: 'protect-pdf', parameters: { userPassword: '' } } }] },
      { content: [{ tool_use_id: 't', content: '{"error":"Not \\"\\""}' }] },
    ],
  });
  // Covers the thinking text and the input's `name`, which the pattern above omits. The password
  // is compared in its JSON-escaped form, as the serialized text would hold it.
  expect(JSON.stringify(stored)).not.toContain(JSON.stringify(password).slice(1, -1));
});

it('leaves words whole that only hold a short password, and what the chat is made of', () => {
  const original = chat('Add the password a to all', 'a');
  // "user" and "text" are also values of `role` and `type`, which must survive.
  expect(withoutPasswords(original, new Set(['a', 'user', 'text']))).toMatchObject({
    title: 'Add the password  to all',
    messages: [{ role: 'user', parts: [{ type: 'text' }] }, {}],
  });
  expect(withoutPasswords(original, new Set())).toEqual(original);
});
