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

it('answers after everything that it has pushed before', async () => {
  const taken: unknown[] = [];
  const link: DocumentLink = new DocumentLink(
    {
      send: async (method, parameters = {}) => {
        if (method === 'Runtime.evaluate') return fieldsOf({ result: { objectId: 'receiver' } });
        await new Promise((resolve) => setTimeout(resolve, 5));
        taken.push((parameters as { arguments: { value: unknown }[] }).arguments[2]?.value);
        return fieldsOf({});
      },
      on: vi.fn(),
    },
    1,
    'receiver',
    {
      request: () => {
        for (const word of ['one', 'two']) void link.push('word', word);
        return Promise.resolve('done');
      },
      message: vi.fn(),
    },
  );
  link.handle(readMessage('{"type":"request","id":1,"kind":"speak"}'));
  await expect.poll(() => taken).toEqual(['"one"', '"two"', '"done"']);
});
