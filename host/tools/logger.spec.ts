/*
 * Checks the log through the file it leaves in a fresh folder. Lines wait in memory until `flush`,
 * `flushSync`, the timer or a full buffer writes them, so each test that reads the file first
 * brings about one of these.
 */
import { existsSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Log } from './logger';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();

/**
 * Throws while the file is missing; `expect.poll` takes that as a reason to look again.
 */
const lines = (): Record<string, unknown>[] =>
  readFileSync(at('orvend.log'), 'utf8')
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line));

function openLog(environment: NodeJS.ProcessEnv = {}): Log {
  const log = new Log(environment);
  log.open(at());
  return log;
}

it('buffers lines, from before it knows its folder too, and appends them in order', async () => {
  const log = new Log({});
  log.info('early');
  log.open(at());
  // Null counts as data and is written; only `undefined` leaves the field out.
  log.warn('später', null);
  expect(existsSync(at('orvend.log'))).toBe(false);
  await log.flush();
  log.error('failed', { error: 'why' });
  log.flushSync();
  expect(lines()).toEqual([
    { timestamp: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/), level: 'info', message: 'early' },
    { timestamp: expect.any(String), level: 'warn', message: 'später', data: null },
    { timestamp: expect.any(String), level: 'error', message: 'failed', data: { error: 'why' } },
  ]);
});

it('creates no file for nothing', async () => {
  const log = openLog();
  await log.flush();
  log.flushSync();
  log.debug('below the level');
  log.flushSync();
  expect(existsSync(at('orvend.log'))).toBe(false);
});

// `toString` exists on the level table's prototype, so only a check of own keys turns it down.
it.each([
  [{}, 'info'],
  [{ NODE_ENV: 'development' }, 'debug'],
  [{ OSTREL_LOG_LEVEL: 'WARN' }, 'warn'],
  [{ OSTREL_LOG_LEVEL: 'loud' }, 'info'],
  [{ OSTREL_LOG_LEVEL: 'toString' }, 'info'],
])('with %j the lowest level is %s', (environment, level) => {
  expect(new Log(environment).getMinLevel()).toBe(level);
});

it('drops lines below the level that was set', () => {
  const log = openLog();
  log.setMinLevel('warn');
  for (const level of ['info', 'debug', 'warn', 'error'] as const) log[level](level);
  log.flushSync();
  expect(lines().map(({ message }) => message)).toEqual(['warn', 'error']);
});

it('writes by itself: after a second, and at once when much is waiting', async () => {
  // With `setTimeout` standing still, the first line can only arrive through the size limit:
  // 70,000 bytes are more than 64 KiB (65,536).
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const log = openLog();
  log.info('x'.repeat(70_000));
  await expect.poll(() => lines().length).toBe(1);
  log.info('small');
  // Moves the clock on at each look. A timer that fires while the earlier flush is still finishing
  // writes nothing, and that flush then arms another.
  const aSecondLater = () => {
    vi.advanceTimersByTime(1000);
    return lines().length;
  };
  await expect.poll(aSecondLater).toBe(2);
});

it('writes each line once when a quit comes during a flush', async () => {
  const log = openLog();
  for (let n = 0; n < 300; n++) {
    log.info(String(n));
    void log.flush();
    // Uneven pauses let `flushSync` meet a flush at different points, such as while it opens the
    // file or appends.
    if (n % 3 === 0) await wait(0);
    if (n % 5 === 0) log.flushSync();
  }
  log.flushSync();
  await wait(50);
  // Sorted, because `flushSync` may write newer lines before a running flush has appended its
  // older chunk. A lost or doubled line would still show.
  expect(
    lines()
      .map(({ message }) => Number(message))
      .sort((a, b) => a - b),
  ).toEqual(Array.from({ length: 300 }, (_, n) => n));
});

it('survives data that can’t be serialised, and a folder that is gone', async () => {
  const log = openLog();
  const circular: Record<string, unknown> = {};
  circular['self'] = circular;
  log.info('circular', circular);
  // `JSON.stringify` throws on a BigInt just as on a cycle; the line is kept with a note in place
  // of the data.
  log.info('big', { size: 1n });
  log.flushSync();
  expect(lines()).toHaveLength(2);
  log.open(at('gone'));
  log.info('lost');
  await log.flush();
  log.flushSync();
});

it('loses to a full disk what it was writing, and nothing that came meanwhile', async () => {
  const log = openLog();
  // Opening this device works but writing to it fails with ENOSPC, so the flush has already
  // emptied the buffer when the error comes.
  symlinkSync('/dev/full', at('orvend.log'));
  let last = 0;
  log.info('lost');
  const flush = { running: true };
  void log.flush().then(() => (flush.running = false));
  while (flush.running) {
    log.info(String(++last));
    await nextTurn();
  }
  rmSync(at('orvend.log'));
  await log.flush();
  // Only the last line is certain: earlier ones may have been logged before the failing flush took
  // the buffer, and are lost with it.
  expect(lines().at(-1)).toMatchObject({ message: String(last) });
});

it('starts a fresh file once the old one is over 5 MiB', async () => {
  // One byte over the limit, since a file of exactly 5 MiB is not yet moved.
  writeFileSync(at('orvend.log'), 'x'.repeat(5 * 1024 * 1024 + 1));
  writeFileSync(at('orvend.log.old'), 'older');
  const log = openLog();
  log.info('fresh');
  await log.flush();
  expect(lines()).toHaveLength(1);
  expect(statSync(at('orvend.log.old')).size).toBe(5 * 1024 * 1024 + 1);
});
