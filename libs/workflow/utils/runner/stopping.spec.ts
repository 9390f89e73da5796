/*
 * Runs whole workflows over real files with a scripted cloud, stops several of them at chosen
 * moments, and compares what the events say with what lies in the folders. Each test gets a fresh
 * host from the fixture, and a replaced cloud, engine or move has to be in place before the run
 * reaches that call. A call that hangs is a promise whose resolve the test keeps, so the test
 * decides when the late answer comes. The last two tests measure instead: the files held at once,
 * and the processor time for each document.
 */
import { existsSync, readdirSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { RunEvent } from '@orvend/core-utils';
import { expect, it, vi } from 'vitest';
import { eventually } from '../../../../host/testing/eventually';
import { only, useRunFixture } from './testing/run-fixture';
import { createWorkflowRunner } from './workflow-runner.service';

const fixture = useRunFixture();
const manyNames = (count: number) => Array.from({ length: count }, (_, i) => `${i}.pdf`);

it('leaves whole results only, and counts them, whenever it is stopped', async () => {
  const names = manyNames(8);
  // Two files for each document, so that a stop between them would show as one part without its
  // partner.
  fixture.host.cloud = ({ method, history }) =>
    method === 'to-png' ? fixture.host.severalFiles(`${history} 1`, `${history} 2`) : fixture.host.oneFile(history);
  const seen = new Set<number>();
  for (let round = 0; round < 40; round++) {
    const destDir = fixture.at(`out-${round}`);
    // Stopped the next time that the run looks, so that no pace of the machine spares it a moment.
    let looks = 0;
    // The getter counts its own reads: in round 0 the second look finds the run stopped, in round
    // 1 the thirteenth (12 > 11). The count only grows, so a stop is never taken back.
    const cancelToken = {
      get cancelled() {
        return looks++ > 11 * round;
      },
    };
    const { events, counts, error } = await fixture.run(
      ['flatten-pdf', 'ocr-pdf', ['pdf-to-image', { to: 'png' }]],
      names,
      {
        destDir,
        cancelToken,
        concurrency: 3,
      },
    );
    expect(error).toBeUndefined();

    // A run that was stopped early may not have made its folder, and contentOf throws for a
    // missing one.
    const results = existsSync(destDir) ? Object.values(fixture.contentOf(`out-${round}`)).sort() : [];
    const saved = only(events, 'fileCompleted').map(({ fileName }) => fileName.replace('.pdf', ''));
    // A saved "0" stands for two contents, "to-png(ocr(flatten(0))) 1" and the same with 2.
    const parts = saved.flatMap((name) => [1, 2].map((part) => `to-png(ocr(flatten(${name}))) ${part}`));
    // A document that the stop cut off counts nowhere, neither as failed nor as skipped.
    expect([results, counts]).toEqual([parts.sort(), [saved.length, 0, 0, 0]]);
    expect(only(events, 'stepFailed')).toEqual([]);
    seen.add(saved.length);
  }
  // From before the first result to after the last, and between them.
  expect([seen.has(0), seen.has(names.length), seen.size > 3]).toEqual([true, true, true]);
  expect(Object.keys(fixture.contentOf('in'))).toHaveLength(names.length);
});

it("doesn't wait for a call that hangs, but cleans up only after it", async () => {
  const cancelToken = { cancelled: false };
  const events: [RunEvent['type'], foldersLeft: number][] = [];
  let answer: (result: object) => void = () => undefined;
  fixture.host.cloud = () => new Promise((resolve) => (answer = resolve));
  const request = fixture.request(['image-to-pdf'], ['a.png'], { cancelToken });
  const ended = new Promise<void>((complete) => {
    createWorkflowRunner(...fixture.host.capabilities)
      .run(request)
      .subscribe({ next: ({ type }) => events.push([type, readdirSync(fixture.at('temp')).length]), complete });
  });
  // The host records a step and calls cloud without a pause between them, so from here on answer
  // resolves the pending call.
  await eventually(() => expect(fixture.host.cloudSteps).toHaveLength(1));
  cancelToken.cancelled = true;
  // The run reports its end while the call still hangs, and its one folder is still there because
  // the clean-up waits for that call.
  await eventually(() => expect(events.at(-1)).toEqual(['runCompleted', 1]));
  expect(readdirSync(fixture.at('temp'))).toHaveLength(1);
  // This has to come within the three seconds that a run stays open for its clean-up; otherwise
  // the stream would complete with the folder still there.
  answer(fixture.host.oneFile('late'));
  await ended;
  expect([readdirSync(fixture.at('temp')), fixture.contentOf('out')]).toEqual([[], {}]);
});

it('gives the workflow back before a call that seems never to end, and cleans up when it does', async () => {
  // Intervals stay real, so the run still notices the stop by itself, while the limit on the
  // clean-up waits for runAllTimers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const cancelToken = { cancelled: false };
    let answer: (result: object) => void = () => undefined;
    fixture.host.cloud = () => new Promise((resolve) => (answer = resolve));
    const ended = fixture.run(['image-to-pdf'], ['a.png'], { cancelToken });
    await eventually(() => expect(fixture.host.cloudSteps).toHaveLength(1));
    cancelToken.cancelled = true;
    await eventually(() => expect(vi.getTimerCount()).toBe(1));
    vi.runAllTimers();
    expect((await ended).counts).toEqual([0, 0, 0, 0]);
    // The stream has completed, but the folder stays for as long as the call could still write
    // into it.
    expect(readdirSync(fixture.at('temp'))).toHaveLength(1);
    answer({});
    await eventually(() => expect(readdirSync(fixture.at('temp'))).toEqual([]));
  } finally {
    // Fake timers would otherwise reach into the tests that follow.
    vi.useRealTimers();
  }
});

it('ends without a move that hangs, and keeps no result that it said nothing of', async () => {
  vi.useFakeTimers();
  try {
    const { files } = fixture.host;
    const { move } = files;
    const cancelToken = { cancelled: false };
    let letGo: () => void = () => undefined;
    const held = new Promise<void>((resolve) => (letGo = resolve));
    // The real move happens only after letGo, so a result can arrive when the run has long
    // reported its end.
    files.move = vi.fn((source, target) => held.then(() => move(source, target)));
    const ended = fixture.run(['flatten-pdf'], ['a.pdf'], { cancelToken });
    await eventually(() => expect(files.move).toHaveBeenCalled());
    cancelToken.cancelled = true;
    // The stop is noticed within 100 ms, the unwinding waits 2,000 more and the clean-up 3,000,
    // which makes 5,100 at most.
    await vi.advanceTimersByTimeAsync(5_200);
    const { events, counts } = await ended;
    expect([counts, only(events, 'fileCompleted')]).toEqual([[0, 0, 0, 0], []]);
    letGo();
    await eventually(() => expect(readdirSync(fixture.at('temp'))).toEqual([]));
    expect(fixture.contentOf('out')).toEqual({});
  } finally {
    vi.useRealTimers();
  }
});

it('starts with a subscription, and stops without one', async () => {
  const run = createWorkflowRunner(...fixture.host.capabilities).run(fixture.request(['ocr-pdf'], manyNames(50)));
  await wait(20);
  expect(fixture.host.requests).toEqual([]);
  const subscription = run.subscribe(() => {
    // The variable is touched only after two cloud steps, when subscribe has long returned and
    // assigned it.
    if (fixture.host.cloudSteps.length > 1) subscription.unsubscribe();
  });
  await eventually(() => expect(subscription.closed).toBe(true));
  // Unsubscribing only marks the run as stopped; it goes on unheard until its folders are gone.
  await eventually(() => expect(readdirSync(fixture.at('temp'))).toEqual([]));
  expect(fixture.host.cloudSteps.length).toBeLessThan(50);
});

it('shares a results folder with other runs', async () => {
  const names = manyNames(20);
  fixture.sources(...names);
  await Promise.all([1, 2, 3, 4].map(() => fixture.run(['flatten-pdf'], names, { concurrency: 3 })));
  const results = Object.values(fixture.contentOf('out')).sort();
  // Four runs with the same 20 names must leave 80 files: each content four times, none replaced
  // by another run's.
  expect(results).toEqual(
    names.flatMap((name) => Array<string>(4).fill(`flatten(${name.replace('.pdf', '')})`)).sort(),
  );
});

it('needs no more room for five steps than for one', async () => {
  const names = manyNames(20);
  let most = 0;
  const { move } = fixture.host.files;
  const { engine } = fixture.host;
  const count = () => {
    try {
      const entries = readdirSync(fixture.at('temp'), { recursive: true, withFileTypes: true });
      most = Math.max(most, entries.filter((entry) => entry.isFile()).length);
    } catch {
      // What is no longer needed goes while this looks; the next look counts.
    }
  };
  // Looks before each engine call and each move, the moments when finished files lie in the
  // temporary folders.
  fixture.host.engine = (request, history) => (count(), engine(request, history));
  fixture.host.files.move = (source, target) => (count(), move(source, target));
  await fixture.run(['flatten-pdf', 'flatten-pdf', 'ocr-pdf', 'ocr-pdf', 'flatten-pdf'], names);
  expect(Object.keys(fixture.contentOf('out'))).toHaveLength(names.length);
  expect(most).toBeGreaterThanOrEqual(names.length);
  // Fewer than 30 files for 20 documents; keeping the output of all five steps would come to as
  // many as 100.
  expect(most).toBeLessThan(names.length * 1.5);
});

it('costs the same for each of many documents', async () => {
  const answer = { status: 200, headers: {}, ok: true, body: '{"result":{"file":{"URL":"https://cloud.test/1"}}}' };
  const done = () => Promise.resolve();
  // What the runner itself takes: a host that answers at once.
  const runner = createWorkflowRunner(
    ...([
      () => Promise.resolve(answer),
      () => Promise.resolve(new Uint8Array()),
      done,
      () => Promise.resolve('/tmp/x'),
    ] as const),
    ...([
      done,
      done,
      () => Promise.resolve(1),
      undefined,
      () => Promise.resolve([]),
      undefined,
      { moveFile: done },
    ] as const),
  );
  const costOf = async (count: number) => {
    const request = { ...fixture.request(['flatten-pdf', 'ocr-pdf'], []), concurrency: 3 };
    // Equal names from different folders make all results compete for one name, so a search that
    // starts over for each would show in the cost.
    const sourceFiles = manyNames(count).map((_, i) => `/folder-${i}/same name.pdf`);
    // Processor time, in microseconds, leaves out waiting and much of what else the machine does.
    const before = process.cpuUsage();
    const events = await new Promise<number>((resolve) => {
      let seen = 0;
      runner.run({ ...request, sourceFiles }).subscribe({ next: () => seen++, complete: () => resolve(seen) });
    });
    expect(events).toBe(6 * count + 6);
    const { user, system } = process.cpuUsage(before);
    return (user + system) / count;
  };
  // Warms up the code; its result is dropped, since first calls cost more.
  await costOf(500);
  const few = await costOf(500);
  // With 20 times the documents, work that grows with the square would cost about 20 times as much
  // for each; a factor of 3 leaves room for noise.
  expect(await costOf(10_000)).toBeLessThan(3 * few);
});
