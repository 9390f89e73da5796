/*
 * Puts made-up conversations into the assistant's panel of a page that is already open. A scene is
 * plain data: messages, and where needed a turn in progress, a proposed fix, added blocks or the
 * titles of other chats. The small helpers build its parts, and the table of scenes is filled
 * once, when the module loads. `stage` turns a scene into a function that takes a page, hands the
 * scene to the page's own hook, waits for the panel and then runs an optional further step. The
 * two exports at the end use that step to open a list and to fill in the message box.
 */
import type { AssistantChatMessage, AssistantProblemKind, AssistantQuestion } from '@orvend/assistant-utils';
import type { Page } from 'playwright-core';
import type { AssistantScene, AssistantStage } from '../../apps/orvend-wizard/src/testing/assistant-scene';

/**
 * The hook is optional because the page's own code sets it, which may happen after loading. Code
 * that uses it with `!` has to wait for it first, as `stage` does.
 */
export type StageWindow = Window & { orvendAssistant?: AssistantStage };

/** Opens the assistant's panel with this scene beside the current page. */
export const stage =
  (scene: AssistantScene, then?: (page: Page) => Promise<unknown>) =>
  async (page: Page): Promise<void> => {
    // Waits until the value is truthy. Without this, the next line could run before the hook
    // exists and would throw inside the page.
    await page.waitForFunction(() => (window as StageWindow).orvendAssistant);
    // The function runs in the browser and can't see variables of this module, so the scene goes
    // along as an argument. It is serialized on the way, so a scene can hold data but no
    // functions.
    await page.evaluate((given) => (window as StageWindow).orvendAssistant!.show(given), scene);
    // Waits until the panel is visible, so that `then` can look for controls inside it.
    await page.getByRole('complementary', { name: 'Ostrel Assistant' }).waitFor();
    await then?.(page);
  };

/**
 * Shared by all messages made in this module, so two messages with the same text still differ in
 * id. The scene `thinking` gets "0", `working` "1", and `built` "2" and "3". Messages that a test
 * makes later go on counting from there.
 */
let count = 0;
/**
 * `more` is spread last, so it replaces fields as a whole: a message given its own `parts` loses
 * the text part made here, which is why such callers pass an empty text. The fixed time keeps
 * pictures the same from run to run.
 */
const message = (role: 'user' | 'assistant', text: string, more: Partial<AssistantChatMessage> = {}) => ({
  id: String(count++),
  role,
  parts: [{ type: 'text' as const, text }],
  createdAt: '2031-03-04T09:00:00.000Z',
  ...more,
});
export const said = (text: string) => message('user', text);
export const replied = (text: string) => message('assistant', text);
/**
 * Without a kind the key `errorKind` is left out altogether, since spreading undefined adds
 * nothing. `failed()` is thus a message that has an error text but no kind.
 */
const failed = (errorKind?: AssistantProblemKind) =>
  message('assistant', '', {
    error: 'Something seems to be wrong right now. Please try again.',
    ...(errorKind && { errorKind }),
  });

/**
 * A tool call that succeeded. The unanswered question below is written out by hand because it
 * needs `ok: false`.
 */
const done = (name: string, label: string, detail = '') => ({ type: 'tool' as const, name, label, detail, ok: true });

/**
 * `more` comes last and can override the default, so `option(0, …, { selected: true })` gives
 * "opt-0", already ticked.
 */
const option = (id: number, label: string, more: object = {}) => ({ id: `opt-${id}`, label, selected: false, ...more });
/**
 * Several answers are allowed and the first two are ticked from the start. The last option has no
 * detail, so both forms of a row are drawn.
 */
const CLEAN_UP: AssistantQuestion = {
  id: 'q',
  text: 'What should “clean up” include?',
  multiple: true,
  options: [
    option(0, 'Make text searchable', { detail: 'OCR', selected: true }),
    option(1, 'Make files smaller', { detail: 'Optimize PDF', selected: true }),
    option(2, 'Remove personal information', { detail: 'Find personal information, Redact PDF' }),
    option(3, 'Turn pages the right way up'),
  ],
};
/**
 * One answer only, with nothing chosen beforehand. One label is much longer than the others, and
 * the last option carries an action besides its label.
 */
const PAGES: AssistantQuestion = {
  id: 'q',
  text: 'On which pages?',
  multiple: false,
  options: [
    option(0, 'Every page'),
    option(1, 'Every page but the cover, which already carries our seal'),
    option(2, 'Choose another folder', { action: 'choose-folder' }),
  ],
};

/**
 * Opens several scenes and also supplies a title in `OTHER_CHATS`, which has to be changed along
 * with it.
 */
const BOTH = 'Our scans can’t be searched, and they are far too big to keep. Can you fix both?';
const BUILT = `Yes. The workflow now does two things to every scan:

1. **OCR** makes the text searchable.
2. **Optimize PDF** makes the file smaller, for keeping.

The originals stay as they are.`;
/**
 * Brings many kinds of Markdown together in one reply: headings of two levels, a link, a nested
 * list, a quote, a table, a code block and a numbered list. The backticks are escaped because the
 * text itself stands in a template literal.
 */
const LONG_REPLY = `## What happens to a scan

Each file goes through **all steps** before it is saved. Nothing is replaced: see [the guide](https://example.com/).

- The text is recognised
  - in German
  - in English
- The file gets smaller

> Damaged files are left out.

| Step | Takes | Result |
| --- | --- | --- |
| OCR | 4 s a page | \`scan_0093.pdf\` |
| Optimize PDF | 1 s a page | \`scan_0093 (2).pdf\` |

\`\`\`
Documents/Office/Scans/Processed/2031-03-04/scan_0093.pdf
\`\`\`

### Afterwards

1. Look into the results folder.
2. Turn on automatic runs, and new scans are taken care of as they arrive.
`;
/**
 * Repeated without a space, so there is no gap at which a line could wrap. The scene `long-words`
 * shows it as plain text, in bold and as code.
 */
const LONG_WORD = 'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft'.repeat(2);

/** The assistant's scenes, drawn beside the builder. The names of their pictures begin with "assistant-". */
export const ASSISTANT_SCENES: Readonly<Record<string, AssistantScene>> = {
  thinking: { messages: [said(BOTH)], turn: {} },
  working: { messages: [said(BOTH)], turn: { reply: ['I’ll start with the text.'], tool: 'add_step' } },
  built: { messages: [said(BOTH), replied(BUILT)], addedBlocks: ['ocr-pdf', 'optimize-pdf'], otherChats: ['Merge'] },
  changed: {
    messages: [
      said('Black out the ages instead, lock them with Elm-4, and drop the merging'),
      message('assistant', '', {
        parts: [
          done('update_step_parameters', 'Updated step: Find personal information', 'Name, Email Address → Age'),
          done('update_step_parameters', 'Updated step: Protect PDF', 'new password'),
          done('remove_step', 'Removed step: Merge PDFs'),
          { type: 'text', text: 'All **done**, and your names stay readable.\n\n> Updated step: none' },
        ],
      }),
    ],
  },
  several: {
    messages: [said('clean up my scans')],
    turn: { reply: ['What should “clean up” include? Pick any.'], question: CLEAN_UP },
  },
  single: { messages: [said('Put a watermark on them')], turn: { reply: ['On which pages?'], question: PAGES } },
  'question-elsewhere': {
    messages: [said('Put a watermark on them'), replied('On which pages?')],
    turn: { question: PAGES, isElsewhere: true },
  },
  'question-let-go': {
    messages: [
      said('Put a watermark on them'),
      message('assistant', '', {
        parts: [
          { type: 'text', text: 'On which pages?' },
          { type: 'tool', name: 'ask_question', label: 'Question not answered', ok: false },
        ],
      }),
    ],
  },
  fix: {
    messages: [
      said('My workflow "Monthly invoices" had files that didn\'t go through:\n- 3 files failed at step 1 (OCR)'),
      replied('Three invoices arrived locked, so **OCR** couldn’t read them. `scan_0093.pdf` is damaged.'),
    ],
    fix: {
      id: 'f',
      heading: 'FIX AND RETRY',
      title: 'Add Unprotect PDF before step 1',
      detail: "You'll need their password",
      blockName: 'Unprotect PDF',
      workflowId: 'w',
    },
  },
  'problems-service': { messages: [said('Merge them'), failed('unavailable'), said('Merge them'), failed('stalled')] },
  'problems-account': {
    messages: [said('Merge them'), failed('signed-out'), said('Merge them'), failed('app-too-old')],
  },
  'problems-other': {
    messages: [said('Merge'), failed('generic'), failed('declined'), failed('cancelled'), failed()],
  },
  stopped: { messages: [said(BOTH), replied('I’ll start with the text, then take care of the')] },
  'long-reply': { messages: [said('What happens to a scan?'), replied(LONG_REPLY)] },
  'long-words': { messages: [said(LONG_WORD), replied(`**${LONG_WORD}** \`${LONG_WORD}\``)] },
  scripts: {
    messages: [
      said('スキャンした書類を検索できるようにして、小さくしてください'),
      replied('はい。**OCR** と **Optimize PDF** を追加しました。\n\n- 文字を認識します\n- ファイルを小さくします'),
      said('הוסף סימן מים לכל העמודים'),
      replied('أضفت **علامة مائية** إلى كل صفحة.\n\n- الصفحة الأولى\n- الصفحة الأخيرة'),
      said('Сделай файлы меньше 🙏'),
    ],
  },
};
/**
 * Titles that are hard to fit in a list: a question, a text cut off inside a word, a script
 * without spaces and a title with a line break. The second is the first 60 characters of `BOTH`,
 * which end within "keep".
 */
const OTHER_CHATS = [
  'Can the results be one file instead of 46?',
  'Our scans can’t be searched, and they are far too big to kee',
  'スキャンした書類を検索できるようにして、小さくしてください',
  'clean up\nmy scans',
];

/**
 * The click comes after the panel is visible, because `stage` runs this step last.
 */
export const openPreviousChats = stage({ messages: [said(BOTH)], otherChats: OTHER_CHATS }, (page) =>
  page.getByRole('button', { name: 'Previous chats' }).click(),
);
/**
 * `fill` sets the whole text at once and presses no Enter key, so the line breaks stay in the box
 * and the message is not sent. The text mixes list lines, empty lines and an item that runs on.
 */
export const write = stage({ messages: [said(BOTH), replied(BUILT)] }, (page) =>
  page
    .getByRole('textbox', { name: 'Message' })
    .fill(
      'A few more things:\n- the signed copies as one file\n- the others stay single\n\n\n- nothing older\n- than March',
    ),
);
