/*
 * Drives DocumentLink over a fake protocol session, so no browser is needed. Answers are sent
 * after handle has returned, so the tests of them poll the list of taken texts.
 */
import { expect, it, vi } from 'vitest';
import { fieldsOf } from '../browser/fields';
import type { ProtocolSession } from '../browser/protocol-pipe';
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

/** Answers a link whose page notes what it takes. */
function linkTo(taken: unknown[], request: () => Promise<unknown>): DocumentLink {
  const page: ProtocolSession = {
    send: async (method, parameters = {}) => {
      // Without an object id the link would take the page for gone and send nothing.
      if (method === 'Runtime.evaluate') return fieldsOf({ result: { objectId: 'receiver' } });
      // The delay keeps "two" queued behind "one" when the answer is ready, so an answer that
      // didn't wait its turn would come before "two".
      await new Promise((resolve) => setTimeout(resolve, 5));
      // The arguments are type, key and text; the text is JSON, hence the quotes in the expected
      // values.
      taken.push((parameters as { arguments: { value: unknown }[] }).arguments[2]?.value);
      return fieldsOf({});
    },
    on: vi.fn(),
  };
  return new DocumentLink(page, 1, 'receiver', { request, message: vi.fn() });
}

it('answers after everything that it has pushed before', async () => {
  const taken: unknown[] = [];
  const link = linkTo(taken, () => {
    for (const word of ['one', 'two']) void link.push('word', word);
    return Promise.resolve('done');
  });
  link.handle(readMessage('{"type":"request","id":1,"kind":"speak"}'));
  await expect.poll(() => taken).toEqual(['"one"', '"two"', '"done"']);
});

it('answers at length even when there is no room for temporary files', async () => {
  // Opening a file in a missing folder fails, which makes the link fall back to the pipe.
  vi.stubEnv('TMPDIR', '/nonexistent');
  const taken: unknown[] = [];
  // With its two quotes this is 400,002 characters: above the 300,000 from which a file is tried,
  // below the 30,000,000 that the pipe may carry.
  const long = 'x'.repeat(400_000);
  linkTo(taken, () => Promise.resolve(long)).handle(readMessage('{"type":"request","id":1,"kind":"speak"}'));
  await expect.poll(() => taken).toEqual([`"${long}"`]);
  vi.unstubAllEnvs();
});
