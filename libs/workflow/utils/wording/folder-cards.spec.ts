/*
 * Checks the cards for the documents folder and the results folder in each of their states, and
 * how a long path is shortened to the trail in their subtitles. Each table row holds a folder's
 * state followed by the parts of the card expected for it. toEqual treats an undefined property as
 * absent, so undefined in a row means that the card has no such text.
 */
import { expect, it } from 'vitest';
import { describeDocumentsFolder, describeResultsFolder, folderTrail } from './folder-cards';

/**
 * Has five folders and a slash at its end: the trail must keep the last three and gain no empty
 * one.
 */
const IN = '/Users/me/Documents/Invoices/Incoming/';
const TRAIL = 'Documents / Invoices / Incoming';
const scan = (supported: number, unsupported = 0) => ({ exists: true, supported, unsupported });

// The root has no segments, so the path itself is shown. The Arabic name is wrapped in Unicode
// isolates, which keep its direction from reordering the rest of the trail.
it.each([
  ['C:\\Users\\me\\Documents\\Invoices', 'me / Documents / Invoices'],
  ['/one', 'one'],
  ['/', '/'],
  ['/عقود/2026', '\u2068عقود\u2069 / 2026'],
])('shows %s as "%s"', (path, trail) => {
  expect(folderTrail(path)).toBe(trail);
});

it.each([
  ['', undefined, 'empty', 'The documents this workflow will process', undefined, undefined],
  [IN, undefined, 'checking', TRAIL, undefined, undefined],
  [IN, scan(30), 'ready', `${TRAIL} · 30 files`, undefined, undefined],
  [IN, scan(1, 1), 'ready', `${TRAIL} · 1 file · 1 not supported`, undefined, undefined],
  [
    IN,
    scan(0, 12),
    'no-files',
    `${TRAIL} · no supported files`,
    'Incoming has no supported files. Ostrel Orvend reads PDF, Word, Excel, PowerPoint, images, HTML, CSV and RTF.',
    'Choose another folder',
  ],
  [
    IN,
    { ...scan(0), exists: false },
    'missing',
    `${TRAIL} · not found`,
    "Can't find Incoming. It may have been moved or renamed.",
    'Choose again',
  ],
  [
    IN,
    { ...scan(0), exists: false, hindrance: 'closed' } as const,
    'missing',
    `${TRAIL} · can't be opened`,
    "Can't open Incoming. Ostrel Orvend doesn't have permission to read it.",
    'Choose again',
  ],
  [
    IN,
    { ...scan(0), exists: false, hindrance: 'away' } as const,
    'missing',
    `${TRAIL} · can't be reached`,
    "Can't reach Incoming. Its drive is disconnected or doesn't answer.",
    'Choose again',
  ],
])('a documents folder "%s" with %j is %s', (folder, found, kind, subtitle, message, actionLabel) => {
  const title = folder ? 'Folder' : 'Choose a folder';
  expect(describeDocumentsFolder(folder, found)).toEqual({ kind, title, subtitle, message, actionLabel });
});

// With `automatic` set, the same empty scan gives 'ready' instead of 'no-files', and no message or
// action.
it('has nothing against an empty folder that files are to come to', () => {
  const view = { kind: 'ready', title: 'Folder', subtitle: `${TRAIL} · no files yet · 2 not supported` };
  expect(describeDocumentsFolder(IN, scan(0, 2), true)).toEqual(view);
});

/**
 * Two booleans can't tell a moved folder from a disconnected drive, so this sentence names both.
 */
const GONE = "Can't find Incoming. It may have been moved or renamed, or its drive is disconnected.";

it.each([
  ['', true, true, 'empty', 'A folder for the processed files', undefined],
  [IN, undefined, undefined, 'checking', TRAIL, undefined],
  [IN, true, undefined, 'ready', TRAIL, undefined],
  [IN, false, false, 'missing', `${TRAIL} · not found`, GONE],
  [
    IN,
    true,
    false,
    'missing',
    `${TRAIL} · can't be opened`,
    "Can't open Incoming. Ostrel Orvend doesn't have permission to read it.",
  ],
])('a results folder "%s" that is there (%s) and readable (%s) is %s', (folder, exists, readable, ...view) => {
  // Rows may be shorter than the parameter list; a missing message is then undefined.
  const [kind, subtitle, message] = view;
  const title = folder ? 'Folder' : 'Choose where to save results';
  // Follows the message: a card without one must not offer an action either.
  const actionLabel = message && 'Choose again';
  expect(describeResultsFolder(folder, exists, readable)).toEqual({ kind, title, subtitle, message, actionLabel });
});
