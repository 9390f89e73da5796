/*
 * Plays whole conversations through Rehearsal and compares the resulting steps, calls and replies
 * with what was asked. The first test has each request from a JSON list judged and sets limits on
 * the verdicts as a whole; the others check single texts exactly. A scene starts from the steps in
 * “before”, and “picks” holds the answers given to the assistant's questions, in order. Steps are
 * compared as one string, so their order and the spelling of their settings count too.
 */
import { expect, it } from 'vitest';
import { VERDICTS, judge } from './testing/judge';
import type { Request, Verdict } from './testing/judge';
import { Rehearsal } from './testing/rehearsal';
import REQUESTS from './testing/requests.json';
import { ANSWERS } from './topics';

/** People of many trades wrote these without knowing the steps or this service. */
it('does what it understands, asks where it doesn’t, and harms nobody', async () => {
  // Each verdict starts with an empty list, so that “none were harmful” compares as [] and not as
  // undefined. The texts are kept, not just counted, so a failure shows which request did harm.
  const said = new Map<Verdict, string[]>(VERDICTS.map((verdict) => [verdict, []]));
  for (const request of REQUESTS as readonly Request[]) said.get((await judge(request)).verdict)?.push(request.said);
  expect(said.get('harmful')).toEqual([]);
  expect(said.get('wrong but harmless')?.length).toBeLessThan(REQUESTS.length * 0.05);
  expect(said.get('right at once')?.length).toBeGreaterThan(REQUESTS.length * 0.55);
});

it('answers each question that it offers', async () => {
  for (const question of Object.keys(ANSWERS)) {
    const { steps, calls } = await new Rehearsal({ before: 'ocr-pdf, protect-pdf' }).say(question);
    // The question stands in both arrays only so that a failure names it. The steps have to come
    // out as they went in, and answering must not need a question back.
    expect([question, steps, calls.includes('ask_question')]).toEqual([question, 'ocr-pdf, protect-pdf', false]);
  }
});

it('takes out the step that somebody picks after a complaint, with its settings or its search', async () => {
  const before = 'extract-pii piiTypes=NAME, redact-pdf, merge-pdfs';
  // One pick removes two steps: extract-pii only finds what redact-pdf blacks out, so it goes
  // along and merge-pdfs alone is left.
  const { steps } = await new Rehearsal({ before, picks: ['Take out “Redact PDF”'] }).say(
    'everything is black now, what a mess',
  );
  expect(steps).toBe('merge-pdfs');
});

it('says which question it answers where it isn’t sure, and answers exactly those that are picked', async () => {
  const said = 'there is already an invoice.pdf in the results. it doesnt write over that or??';
  const scene = { before: 'merge-pdfs' };
  const doubtful = await new Rehearsal(scene).say(said);
  // The s flag lets the dot cross line breaks, since the offered answers may stand on lines below
  // the sentence.
  expect(doubtful.said).toMatch(/If you’re asking “.*\[Something else\]/s);
  const picks = ['Where are the results?'];
  expect((await new Rehearsal({ ...scene, picks }).say(said)).said).toContain(ANSWERS['Where are the results?']);
});

// Page indices count from 0, commas join the pages of one file and “|” starts the next: six pages
// cut by twos give 0,1|2,3|4,5. An expected '' means that the workflow stays empty, because the
// picks settle too little or nobody has agreed yet. Counting from the end needs the length first:
// of 12 pages, the first and the last 3 are 0,9,10,11.
it.each<[said: string, before: string, picks: string[], steps: string]>([
  // Cut into parts of one size
  [
    'split the big scan every 2 pages, each estimate is 2 pages',
    '',
    ['6 pages', 'Do that'],
    'split-pdf pageIndices=0,1|2,3|4,5',
  ],
  ['split the minutes so every page is its own pdf', '', ['3'], ''],
  ['split all pages apart', '', ['3', 'Do that'], 'split-pdf pageIndices=0|1|2'],
  ['split them', '', ['1 to 3', 'Do that'], 'split-pdf pageIndices=0|1|2'],
  ['one file per person', '', ['2', '6 pages', 'Do that'], 'split-pdf pageIndices=0,1|2,3|4,5'],
  [
    'one file per person',
    '',
    ['They differ: I’ll name the pages', '1-3, 4', 'Do that'],
    'split-pdf pageIndices=0,1,2|3',
  ],
  ['split the minutes so every page is its own pdf', '', ['between 2 and 9'], ''],
  ['one file for each person, each has one page', '', ['1 page', '3', 'Do that'], 'split-pdf pageIndices=0|1|2'],
  ['first 2 pages apart from the rest please', '', ['they all have 6', 'Do that'], 'split-pdf pageIndices=0,1|2,3,4,5'],
  ['pages 2 and 3 as a file', '', [], ''],
  ['split them', '', ['Pages 2 and 3'], ''],
  ['split them', '', ['Pages 2 and 3', 'Do that'], 'split-pdf pageIndices=1,2'],
  // Found from the end, or by what is left out
  ['delete the last 2 pages of every report', '', ['6 pages'], 'delete-pages pageIndices=4,5'],
  ['delete the last 2 pages but keep the first', '', ['6 pages'], 'delete-pages pageIndices=4,5'],
  ['delete the first page and the last 3 pages', '', ['12 pages'], 'delete-pages pageIndices=0,9,10,11'],
  ['take out the last page, its always empty', '', ['They differ'], ''],
  ['take out the last page, its always empty', '', ['1 page'], ''],
  ['not on the first page tho', 'watermark-pdf', ['4 pages'], 'watermark-pdf pageIndices=1,2,3'],
  ['not on the first page', 'watermark-pdf pageIndices=0,1,2', ['Do that'], 'watermark-pdf pageIndices=1,2'],
  // Of each file, or of the merged one
  [
    'only page 2 should be turned',
    'rotate-pdf, merge-pdfs',
    ['Of the merged file'],
    'merge-pdfs, rotate-pdf page_index=1',
  ],
  ['only page 2 of each file should be turned', 'rotate-pdf, merge-pdfs', [], 'rotate-pdf page_index=1, merge-pdfs'],
])('finds the pages in “%s” [%s] %j', async (said, before, picks, steps) => {
  expect((await new Rehearsal({ before, picks }).say(said)).steps).toBe(steps);
});
