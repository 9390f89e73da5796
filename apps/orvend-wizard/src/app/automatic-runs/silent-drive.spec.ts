/*
 * Checks what becomes of an arrived file when the folder check finds a folder out of reach. A
 * missing drive leaves a waiting row that starts later by itself, whereas missing rights end the
 * attempt with a line that says what to fix. Neither may remove the watch.
 */
import { expect, it } from 'vitest';
import { FOLDERS_ARE_THERE, TestWindow, watchOf, workflow } from './testing/test-window';

const unseen = { exists: false, supported: 0, unsupported: 0 } as const;

it.each([
  ['documents', { source: { ...unseen, hindrance: 'away' }, isAway: true }],
  ['results', { destExists: false, isAway: true }],
])('files wait for a drive with the %s that answers late, and the watch stays', async (_, late: object) => {
  const window = await TestWindow.open({ savedWorkflows: [workflow('a')], watchFolders: [watchOf('a')] });
  window.main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, ...late });
  await window.arrive('a', '/in-a/1.pdf');
  expect(window.attempts).toEqual([['waiting', 'drive-away', ['/in-a/1.pdf']]]);
  expect([window.runs, window.main.sent('watch:remove')]).toEqual([[], []]);

  window.main.answer('folder:check-run', FOLDERS_ARE_THERE);
  // The new answer alone starts nothing: this event has the waiting rows looked at again, long
  // before the regular sweep would.
  window.main.push('watch:statuses-changed', []);
  await window.settle();
  expect(window.ran).toEqual([['/in-a/1.pdf']]);
});

it('a documents folder without rights is something to fix, and doesn’t end the watch', async () => {
  const window = await TestWindow.open({ savedWorkflows: [workflow('a')], watchFolders: [watchOf('a')] });
  // Unlike the cases above, nothing is marked as away here, so the row doesn't wait.
  window.main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, source: { ...unseen, hindrance: 'closed' } });
  await window.arrive('a', '/in-a/1.pdf');
  const blockerLine = "Can't open in-a: Ostrel Orvend doesn't have permission to read it.";
  expect(window.rows).toMatchObject([{ attempt: { status: 'didnt-run', reason: 'needs-setup', blockerLine } }]);
  expect(window.main.sent('watch:remove')).toEqual([]);
});
