/*
 * Checks that the drawn run is throttled while files start, yet catches up with the last event and
 * shows the end without delay.
 */
import { expect, it } from 'vitest';
import { OpenWorkflow } from './open-workflow';
import { RunControl } from './run-control';
import { settle } from './testing/builder-desk';
import { RunDesk, readyEntry } from './testing/run-desk';

it('draws a run a few times a second, however much happens, and its end at once', async () => {
  const desk = new RunDesk();
  await desk.load(readyEntry('a'));
  desk.open('a');
  await settle();
  desk.get(RunControl).run();
  await settle();
  const [run] = desk.runs;
  const { drawnRun } = desk.get(OpenWorkflow);
  const drawn = new Set<unknown>();
  for (let fileIndex = 0; fileIndex < 100; fileIndex++) {
    run!.events.next({ type: 'fileStarted', timestampUtc: '', fileIndex, fileName: `${fileIndex}.pdf` });
    await settle();
    drawn.add(drawnRun());
  }
  // One drawing for each event would give 100 different states.
  expect(drawn.size).toBeLessThan(50);
  // The last events fall inside a throttle interval, so they show only when it ends.
  await expect.poll(() => drawnRun().fileStates.length).toBe(100);
  await desk.finish(run!);
  expect(drawnRun().status).toBe('completed');
});
