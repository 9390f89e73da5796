/*
 * Checks `typedPasswords` from both sides: what it has to find in a chat, and which ordinary words
 * it has to leave alone.
 */
import { expect, it } from 'vitest';
import { typedPasswords } from './typed-passwords';

/**
 * Roles are counted from the end, so the last text is the person's: of two texts, the first is the
 * assistant's question.
 */
const found = (...texts: string[]) => [
  ...typedPasswords({
    messages: texts.map((text, index) => ({
      id: '',
      role: (texts.length - index) % 2 === 1 ? 'user' : 'assistant',
      parts: [{ type: 'text', text }],
      createdAt: '',
    })),
  }),
];

it.each([
  ['Protect them with Sommer2026!, please', 'Sommer2026!'],
  ['lock everything: hunter2', 'hunter2'],
  ['The password is tulip.', 'tulip'],
  ['password: tulip', 'tulip'],
  ['Password=tulip and merge', 'tulip'],
  ['Use tulip as the password', 'tulip'],
  ['Set the password to "my old dog"', 'my old dog'],
  ['the PIN is 0000', '0000'],
  ['password 123456 on all', '123456'],
  ['it should ask for the code 9921', '9921'],
  ['Das Kennwort lautet Tulpe', 'Tulpe'],
  ['Le mot de passe est "tulipe"', 'tulipe'],
  ['パスワードは「hunter2」', 'hunter2'],
  ['Sommer2026!', 'Sommer2026!'],
])('finds what was typed as a password: %s', (text, password) => {
  // Further finds are allowed: "Password=tulip and merge" yields "Password=tulip" as well as
  // "tulip".
  expect(found(text).join(' ')).toContain(password);
});

it('takes a single word for one when it answers a question about passwords', () => {
  expect(found('Sure. Which password should they get?', 'tulip')).toEqual(['tulip']);
  expect(found('Do you want a password on them?', 'Yes')).toEqual([]);
  expect(found('Which files?', 'tulip')).toEqual([]);
});

// "Invoice2024" has the shape of a password, but its sentence mentions neither passwords nor
// protection.
it.each([
  'Convert to PDF/A-2b, rename to 2026-12-23 and protect Contract_v2.pdf',
  'Add a password to all of them, please',
  'Remove the password and make them 300dpi A4',
  'Merge Invoice2024 with the report from ana1@example.com',
  'Protect the documents, then compress them',
])('leaves other words alone: %s', (text) => {
  expect(found(text)).toEqual([]);
});
