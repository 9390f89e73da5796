/*
 * Drives the settings window by its visible labels, then compares what Save emits and which errors
 * show. The tables hold user actions as data, which `act` replays on the window from
 * `openSettings`. The first table maps choices to stored values, the second follows values through
 * edits, a save and a second showing, and the third holds input that must keep Save from emitting.
 * The closing tests cover the summary of removed pages and the focus in the split rows.
 */
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { step } from '../../builder/testing/step';
import type { SettingsWindow } from '../testing/open-settings';
import { openSettings } from '../testing/open-settings';

/**
 * The first entry is the name of the window method to call, and the tuple's length tells how many
 * arguments follow it.
 */
type Deed = readonly ['choose' | 'press', name: string] | readonly ['type' | 'pick', label: string, what: string];

/**
 * Waits for each deed before the next, since a later one can need what an earlier one rendered:
 * "File 3" can be typed into only after "Add a range" has made its row.
 */
async function act(window: SettingsWindow, deeds: readonly Deed[]): Promise<void> {
  for (const deed of deeds) {
    if (deed.length === 2) await window[deed[0]](deed[1]);
    else await window[deed[0]](deed[1], deed[2]);
  }
}

/** A step that has these values only, without defaults. */
const holding = (id: string, parameterValues: ParameterValues): WorkflowStep => ({ ...step(id), parameterValues });
/**
 * Compared as a whole, so a default that slips into the saved values fails the test just as a
 * wrong value does.
 */
const saved = (parameterValues: ParameterValues) => [
  'saved',
  { parameterValues, pauseForReview: false, reviewMergeOrder: false },
];
/** Everything that the window shows as set: chosen options, then drop-down lists, then text boxes. */
const shown = ({ chosen, texts, dialog }: SettingsWindow) => [
  ...chosen(),
  ...texts('mat-select'),
  ...[...dialog.querySelectorAll<HTMLInputElement>('input.box')].map(({ value }) => value),
];

const card = (title: string): Deed => ['choose', title];
const button = (title: string): Deed => ['press', title];
/**
 * Takes the list first, so that `entryOf('Order')` has the same shape as `card` and `button` and
 * fits the same table column.
 */
const entryOf =
  (list: string) =>
  (title: string): Deed => ['pick', list, title];

describe('every choice stores its own value', () => {
  // Each row holds a step, its parameter, the way to choose, and the titles with the values they
  // must store.
  it.each<[string, string, (title: string) => Deed, Readonly<Record<string, string>>]>([
    ['rotate-pdf', 'amount', card, { '90° right': '90', '180°': '180', '90° left': '270' }],
    [
      'merge-pdfs',
      'mergeOrder',
      entryOf('Order'),
      {
        'By file name, A to Z': 'asc',
        'By file name, Z to A': 'desc',
        'By file name, natural (file2 before file10)': 'natural',
      },
    ],
    [
      'ocr-pdf',
      'language',
      entryOf('Document language'),
      {
        English: 'english',
        German: 'german',
        French: 'french',
        Spanish: 'spanish',
        Italian: 'italian',
        Portuguese: 'portuguese',
        'Brazilian Portuguese': 'brazilian',
        Dutch: 'dutch',
        Finnish: 'finnish',
        Swedish: 'swedish',
        Danish: 'danish',
        Norwegian: 'norwegian',
      },
    ],
    [
      'optimize-pdf',
      'profile',
      card,
      {
        'For the web': 'web',
        'For printing': 'print',
        'For archiving': 'archive',
        'Smallest file size': 'minimal-file-size',
        'Scanned documents': 'mixed-raster-content',
      },
    ],
    ['pdf-to-pdfa', 'conformance', card, { 'PDF/A-2b': '2b', 'PDF/A-1b': '1b', 'PDF/A-3b': '3b' }],
    ['pdf-to-office', 'to', card, { Word: 'docx', Excel: 'xlsx', PowerPoint: 'pptx' }],
    ['pdf-to-image', 'to', button, { PNG: 'png', JPEG: 'jpeg' }],
  ])('%s: %s', async (id, parameter, choosing, choices) => {
    // Object keys like these keep the order in which they are written, so the first title in each
    // row must be the option that shows for an empty value.
    const [first] = Object.keys(choices);
    const window = await openSettings({ step: holding(id, { [parameter]: '' }) });
    expect(shown(window), 'the default shows').toContain(first);
    await window.press('Save');
    // `pop` takes the event away, so each later check sees its own save. Showing a default must
    // not write it: the empty value comes back empty.
    expect(window.events.pop(), 'and isn’t stored').toEqual(saved({ [parameter]: '' }));

    // The same window serves all choices. The first title is now chosen on purpose, so its value
    // is stored: '90' for "90° right", where the untouched form kept ''.
    for (const [title, value] of Object.entries(choices)) {
      await act(window, [choosing(title), ['press', 'Save']]);
      expect(shown(window)).toContain(title);
      expect(window.events.pop()).toEqual(saved({ [parameter]: value }));
    }
  });
});

/**
 * Stored pages count from 0 and a bar separates the files, so this is pages 1–2 in one file and
 * 3–4 in the other.
 */
const TWO_FILES = { pageIndices: '0,1|2,3' };

// The columns are the step, its values before, the deeds, the values stored, and what shows when
// those are loaded again. For '5, 1–2' the stored pages keep the typed order as '4,0,1', yet show
// as '1–2, 5'. For ' 03 ' the spaces and the zero go, page 3 is stored as '2', and the box shows
// '3'.
it.each<[string, ParameterValues, readonly Deed[], ParameterValues, readonly string[]]>([
  ['delete-pages', {}, [['type', 'Pages to delete', '1, 3–5']], { pageIndices: '0,2,3,4' }, ['1, 3–5']],
  ['delete-pages', {}, [['type', 'Pages to delete', '5, 1–2']], { pageIndices: '4,0,1' }, ['1–2, 5']],
  [
    'rotate-pdf',
    { page_index: '-1', amount: '90' },
    [
      ['choose', 'One page'],
      ['type', 'Page number', ' 03 '],
      ['choose', '90° left'],
    ],
    { page_index: '2', amount: '270' },
    ['One page', '90° left', '3'],
  ],
  [
    'rotate-pdf',
    { page_index: '4', amount: '180' },
    [['choose', 'All pages']],
    { page_index: '-1', amount: '180' },
    ['All pages', '180°'],
  ],
  ['rotate-pdf', {}, [['choose', '180°']], { amount: '180' }, ['All pages', '180°']],
  [
    'split-pdf',
    TWO_FILES,
    [
      ['type', 'File 1', '1–3'],
      ['press', 'Add a range'],
      ['type', 'File 3', '9'],
    ],
    { pageIndices: '0,1,2|2,3|8' },
    ['1–3', '3–4', '9'],
  ],
  // Removing a row removes its error as well.
  [
    'split-pdf',
    TWO_FILES,
    [
      ['type', 'File 1', 'x'],
      ['press', 'Remove file 1'],
    ],
    { pageIndices: '2,3' },
    ['3–4'],
  ],
  [
    'extract-tables',
    {},
    [
      ['choose', 'Specific pages'],
      ['type', 'Pages', ' 2-4 '],
    ],
    { pageRange: '2-4' },
    ['Specific pages', '2-4'],
  ],
  ['extract-tables', { pageRange: '2-4' }, [['choose', 'All pages']], { pageRange: '' }, ['All pages']],
  [
    'pdf-to-image',
    { to: 'jpeg' },
    [
      ['choose', 'Specific pages'],
      ['type', 'Pages', '1–4'],
    ],
    { to: 'jpeg', pageRange: '1–4' },
    ['JPEG', 'Specific pages', '1–4'],
  ],
  [
    'set-pdf-properties',
    {},
    [
      ['type', 'Title', ' Invoice {{no}}'],
      ['type', 'Author', 'Nørgaard & Søn'],
      ['type', 'Subject', 'Q3'],
      ['type', 'Keywords', 'invoice, paid'],
    ],
    { title: ' Invoice {{no}}', author: 'Nørgaard & Søn', subject: 'Q3', keywords: 'invoice, paid' },
    [' Invoice {{no}}', 'Nørgaard & Søn', 'Q3', 'invoice, paid'],
  ],
])('%s with %j, after %j, stores %j and shows %j again', async (id, before, deeds, stored, again) => {
  const window = await openSettings({ step: holding(id, before) });
  await act(window, [...deeds, ['press', 'Save']]);
  // The whole list is compared, so this also proves that the edits emit nothing before Save.
  expect(window.events).toEqual([saved(stored)]);
  // Giving the window a step again drops the typed text, so what shows now must come from the
  // stored values alone.
  await window.set({ step: holding(id, stored) });
  expect(shown(window)).toEqual(again);
  // Opening and saving without an edit must not rewrite a value, such as sorting '4,0,1'.
  await window.press('Save');
  expect(window.events.at(-1), 'unchanged').toEqual(saved(stored));
});

const NOT_A_PAGE = (part: string) => `“${part}” isn’t a page number. Use page numbers and ranges, like 1, 3–5.`;

// The fourth column holds the errors that show at once, the fifth those after Save. A blank field
// waits for Save, while unusable text is reported as it is typed. The stored ' | ' names no pages
// at all, so it gives one empty row and one error. With "Add a range", the 'x' in row 1 shows at
// once, and the empty row 3 joins it on Save.
it.each<[string, ParameterValues, readonly Deed[], readonly string[], readonly string[]]>([
  ['delete-pages', {}, [], [], ['Type at least one page number.']],
  ['delete-pages', {}, [['type', 'Pages to delete', '1, three']], [NOT_A_PAGE('three')], [NOT_A_PAGE('three')]],
  ['rotate-pdf', {}, [['choose', 'One page']], [], ['Type one page number, like 1.']],
  [
    'rotate-pdf',
    { page_index: '2' },
    [['type', 'Page number', '2–4']],
    ['Type one page number, like 1.'],
    ['Type one page number, like 1.'],
  ],
  ['split-pdf', { pageIndices: ' | ' }, [], [], ['Type a range, like 1–3.']],
  // The stored text holds a page that a row can't show.
  ['split-pdf', { pageIndices: '0|1,x' }, [], [], [NOT_A_PAGE('x')]],
  [
    'split-pdf',
    TWO_FILES,
    [
      ['press', 'Add a range'],
      ['type', 'File 1', 'x'],
    ],
    [NOT_A_PAGE('x')],
    [NOT_A_PAGE('x'), 'Type a range, like 1–3.'],
  ],
  ['extract-tables', {}, [['choose', 'Specific pages']], [], ['Type the pages, or choose All pages.']],
  [
    'pdf-to-image',
    { pageRange: '2' },
    [['type', 'Pages', '0']],
    ['Pages start at 1. Use page numbers and ranges, like 1, 3–5.'],
    ['Pages start at 1. Use page numbers and ranges, like 1, 3–5.'],
  ],
])('%s with %j, after %j, shows %j, and %j once Save is pressed', async (id, before, deeds, live, all) => {
  const window = await openSettings({ step: holding(id, before) });
  await act(window, deeds);
  expect(window.errors()).toEqual(live);
  await window.press('Save');
  expect(window.errors()).toEqual(all);
  // While an error remains, Save must emit nothing, not even the last good value.
  expect(window.events).toEqual([]);
});

it('tells what will be removed from each document', async () => {
  const { set, texts, type } = await openSettings({ step: step('delete-pages', { pageIndices: '0' }) });
  expect(texts('.result')).toEqual(['Removes page 1 from each document']);
  await set({ step: step('delete-pages', { pageIndices: '0,2,3,4' }) });
  expect(texts('.result')).toEqual(['Removes pages 1, 3, 4 and 5 from each document']);
  // One unreadable part empties the whole sentence, instead of leaving a promise about page 1
  // alone.
  await type('Pages to delete', '1, x');
  expect(texts('.result')).toEqual(['']);
});

it('keeps one file to split off, and the focus where the next one is typed', async () => {
  const { box, button, press } = await openSettings({ step: step('split-pdf', { pageIndices: '0' }) });
  // A split needs at least one row, so the only one can't be removed.
  expect(button('Remove file 1').disabled).toBe(true);
  await press('Add a range');
  expect([button('Remove file 1').disabled, document.activeElement]).toEqual([false, box('File 2')]);
  await press('Remove file 2');
  // Row 2 was the last one, so the focus falls back to the row that is now last.
  expect(document.activeElement).toBe(box('File 1'));
});
