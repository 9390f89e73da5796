import { expect, it, vi } from 'vitest';
import { fieldsOf } from '../browser/fields';
import { DocumentLink, readMessage } from './page-link';

it('ignores what is no message, and hears the next one', () => {
  const calls = { request: vi.fn(), message: vi.fn() };
  const page = { send: () => Promise.resolve(fieldsOf({})), on: vi.fn() };
  const link = new DocumentLink(page, 1, 'receiver', calls);
  for (const text of ['', 'undefined', '{"type":"message"', 'null', '7', '[]', '{"type":["message"]}']) {
    link.handle(readMessage(text));
  }
  expect(calls.message).not.toHaveBeenCalled();
  link.handle(readMessage('{"type":"message","kind":"hello","argument":1}'));
  expect(calls.message.mock.calls).toEqual([['hello', 1]]);
  expect(calls.request).not.toHaveBeenCalled();
});
