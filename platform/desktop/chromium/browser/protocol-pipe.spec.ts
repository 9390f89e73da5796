/*
 * Plays the browser's side of a ProtocolPipe with two streams in memory. Each test sends commands,
 * writes raw bytes as answers and checks which promises settle and which listeners hear something.
 */
import { PassThrough } from 'node:stream';
import { describe, expect, it, vi } from 'vitest';
import { ProtocolPipe } from './protocol-pipe';

function open() {
  const commands = new PassThrough();
  const answers = new PassThrough();
  const pipe = new ProtocolPipe(commands, answers);
  let written = '';
  commands.on('data', (chunk) => (written += String(chunk)));
  // Every message ends with a zero byte, so the split leaves an empty last piece, which JSON.parse
  // would refuse.
  const sent = () =>
    written
      .split('\0')
      .slice(0, -1)
      .map((text) => JSON.parse(text));
  return { pipe, answers, sent };
}

describe('ProtocolPipe', () => {
  it('puts messages together whatever pieces they arrive in', async () => {
    const { pipe, answers, sent } = open();
    const heard: string[] = [];
    pipe.session('page-1').on('Page.loaded', (event) => heard.push(event.text('title')));
    // An event of a page must not reach a listener of the browser itself.
    pipe.on('Page.loaded', () => heard.push('wrong listener'));
    const first = pipe.send('First');
    const second = pipe.session('page-1').send('Second', { a: 1 });
    // The first has no sessionId, since JSON leaves out undefined members.
    expect(sent()).toEqual([
      { id: 1, method: 'First', params: {} },
      { id: 2, method: 'Second', params: { a: 1 }, sessionId: 'page-1' },
    ]);

    // The second command is answered first, so only the ids can match answers to commands.
    const bytes = Buffer.from(
      '{"id":2,"result":{"name":"Grüße €"}}\0{"method":"Page.loaded","sessionId":"page-1","params":{"title":"ö"}}\0' +
        '{"id":1,"result":{}}\0',
    );
    // Single bytes also cut ü, ö and € apart, which would garble them if each piece were decoded
    // alone.
    for (const byte of bytes) answers.write(Buffer.from([byte]));
    expect((await second).text('name')).toBe('Grüße €');
    await first;
    expect(heard).toEqual(['ö']);
  });

  it('delivers what came behind a message on which a listener failed', async () => {
    const { pipe, answers } = open();
    // The test runner's own listeners would report the expected error as a failure, so they are
    // set aside and put back at the end.
    const listeners = process.listeners('uncaughtException');
    const uncaught = vi.fn();
    process.removeAllListeners('uncaughtException').on('uncaughtException', uncaught);
    try {
      const fault = new Error('listener');
      pipe.on('Page.odd', () => {
        throw fault;
      });
      const first = pipe.send('First');
      const second = pipe.send('Second');
      // This piece holds the failing event, a whole answer and the start of another. Both answers
      // must still arrive.
      answers.write('{"method":"Page.odd"}\0{"id":1,"result":{}}\0{"id":2,');
      answers.write('"result":{}}\0');
      await Promise.all([first, second]);
      // The listener's error isn't swallowed either: it surfaces once.
      expect(uncaught.mock.calls.map(([error]) => error)).toEqual([fault]);
    } finally {
      process.removeAllListeners('uncaughtException');
      for (const listener of listeners) process.on('uncaughtException', listener);
    }
  });

  it('fails a command that the browser refuses, and every command once the browser has ended', async () => {
    const { pipe, answers } = open();
    const refused = pipe.send('Page.navigate');
    const unanswered = pipe.send('Page.reload');
    answers.write('{"id":1,"error":{"message":"Cannot navigate"}}\0');
    await expect(refused).rejects.toThrow('Page.navigate: Cannot navigate');
    // This closes the stream, which rejects the waiting command. The command after it is refused
    // without being written.
    answers.destroy();
    await expect(unanswered).rejects.toThrow('Page.reload: the browser has ended');
    await expect(pipe.send('Page.close')).rejects.toThrow('the browser has ended');
  });
});
