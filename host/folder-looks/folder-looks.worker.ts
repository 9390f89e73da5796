import { errorCode, errorMessage } from '../tools/error-message';
import { inSlices } from '../tools/in-slices';
import { looksFromHere } from './looks';
import { ALIVE, ALIVE_EVERY_MS, THREADS } from './messages';
import type { Answer, Question } from './messages';
import { callsGivenUp } from './patience';

/** When silent drives hold more threads than this, the process ends, so that other drives aren't kept waiting. */
const MAX_CALLS_GIVEN_UP = THREADS / 2;

let open = 0;

process.on('message', (message) => {
  if (isQuestion(message)) void answer(message);
});
process.on('disconnect', leave);
setInterval(() => open > 0 && process.send?.(ALIVE), ALIVE_EVERY_MS).unref();

async function answer(question: Question): Promise<void> {
  const { id } = question;
  open++;
  try {
    const found = await look(question);
    if (Array.isArray(found)) {
      for await (const part of inSlices(found)) await say({ id, part });
      await say({ id });
    } else {
      await say({ id, found });
    }
  } catch (error) {
    await say({ id, problem: errorMessage(error), code: errorCode(error) });
  }
  open--;
  if (callsGivenUp() > MAX_CALLS_GIVEN_UP) leave();
}

async function look({ look, path, names }: Question): Promise<unknown> {
  // Asked first for every question: on a silent drive all then wait for one shared call, which holds one thread.
  const place = await looksFromHere.place(path);
  return look === 'place' ? place : looksFromHere[look](path, names);
}

const say = (answer: Answer): Promise<unknown> => new Promise((resolve) => process.send?.(answer, resolve));

/** An orderly end would wait for the threads that a silent drive holds. */
function leave(): void {
  process.kill(process.pid, 'SIGKILL');
}

const isQuestion = (message: unknown): message is Question =>
  typeof message === 'object' && message !== null && 'look' in message;
