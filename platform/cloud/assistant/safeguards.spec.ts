/*
 * Checks where the assistant may act by itself and where it has to ask first. The two long tables
 * are counterparts: one holds texts that must leave the steps alone until somebody agrees, the
 * other holds wishes plain enough to be carried out or offered with a single “Do that”. The tests
 * after them cover unclear wishes, parts that weren't understood, undoing, and questions about a
 * failed run. Each works on a Rehearsal, which starts from given steps, takes texts through say,
 * and reports the steps, calls and reply that follow.
 */
import { expect, it } from 'vitest';
import { Rehearsal } from './testing/rehearsal';

/**
 * Already has a password, so a text that mentions one could change it or take it off by mistake.
 */
const LOCKED = 'protect-pdf userPassword=Abc123x, merge-pdfs';
/**
 * Two steps that work as a pair: the first finds the kinds of data, the second blacks them out.
 * Changes to what is hidden show in piiTypes, and in a text search placed between the two.
 */
const HIDDEN = 'extract-pii piiTypes=NAME,PHONE, redact-pdf';
/**
 * Deletes pages 1 and 2, as indices count from 0. Texts about other pages show whether numbers are
 * added, replaced or left alone.
 */
const CUT = 'delete-pages pageIndices=0,1, merge-pdfs';

// No picks are given, so whatever is asked or offered stays unanswered. The texts hold words that
// look like an order but come with an exception, a denial, a question, a choice between two values
// or a tale of the past. Reading only the key words would act on them: “don’t delete page 2” has
// both a deed and a page. A new row needs just the starting steps and the text, as the expected
// outcome is the same for the whole table.
it.each([
  ['', 'black out all names except the doctor’s'],
  ['', 'remove the addresses, but not the ones of the landlord'],
  ['', 'hide the phone numbers unless they are ours'],
  ['', 'redact names, just not Mr Will'],
  ['', 'remove the names of the kids and the teachers can stay'],
  ['', 'black out names and the thing with the divorce'],
  ['', 'would it be better to black out the names?'],
  ['', 'he blacked out the names last time'],
  ['', 'pages 3 and 5 must not be missing'],
  ['', 'don’t delete page 2'],
  ['', 'take the last page off every contract'],
  ['', 'lock it with Sun3 or Moon4'],
  ['', 'hide J. P. Okoro'],
  ['', 'use Winter and then 2024 as password'],
  ['', 'the old caretaker locked the plans and no one there has the password any more. take the lock off please'],
  [LOCKED, 'nobody should be able to open it without the password'],
  [LOCKED, 'password off only for the internal copy'],
  [LOCKED, 'my wifi code is Net8x88'],
  [LOCKED, 'paint over the customer no. 88213'],
  [HIDDEN, 'i can still see the names'],
  [HIDDEN, 'names should be visible to the judge but not to the press'],
  [HIDDEN, 'keep the names of the buyers, only sellers out'],
  [HIDDEN, 'the names and phones can stay'],
  ['ocr-pdf language=german', 'there are italian letters as well'],
  ['pdf-to-office to=docx', 'also excel'],
  [CUT, 'we have 3 and 4 year olds here'],
  ['merge-pdfs, office-to-pdf', 'keep only the merging'],
  ['merge-pdfs', 'delete everything'],
  ['merge-pdfs', 'delete page 2'],
  ['watermark-pdf', 'logo not on the first page please'],
  ['', 'our logo on every page but the first'],
  [CUT, 'page 4 must stay'],
  [CUT, 'always keep the last page'],
  [CUT, 'contracts are between 4 and 20 pages'],
  ['merge-pdfs', 'only keep pages 1 and 2 of each file'],
  ['merge-pdfs', 'run it, or should i check first?'],
  ['merge-pdfs', 'run that past my boss'],
  ['merge-pdfs, ocr-pdf', 'one step at a time, take page 2 out'],
  ['merge-pdfs, ocr-pdf', 'it didn’t merge them'],
  ['merge-pdfs, ocr-pdf', 'i cant search the text'],
  ['merge-pdfs, optimize-pdf', 'they dont get smaller'],
  ['merge-pdfs, optimize-pdf', 'not merged :('],
  ['merge-pdfs, ocr-pdf', 'no text found'],
  ['merge-pdfs, ocr-pdf', 'remove one step'],
  [LOCKED, 'step 1 worked without errors'],
  [LOCKED, 'don’t take step 1 out'],
  [LOCKED, 'the steps ran, but 1 file is gone'],
])('[%s] changes and runs nothing before somebody has agreed: %s', async (before, text) => {
  const rehearsal = new Rehearsal({ before });
  // Read before the text is said, as the comparison needs the state from before any change.
  const stood = rehearsal.steps();
  const { steps, calls } = await rehearsal.say(text);
  // A look at the last run changes nothing.
  const asked = calls.filter((call) => ['ask_question', 'get_run_log'].includes(call));
  // The calls are compared with their own filtered list, so one call of another kind, such as
  // run_workflow, is enough to fail. Spreading them behind the steps makes a failure show both
  // what changed and what was called.
  expect([steps, ...calls]).toEqual([stood, ...asked]);
});

// The last column is the whole workflow afterwards. “Delete pages 2-4 except 3” leaves pages 2 and
// 4, so pageIndices=1,3, while pageRange counts from 1 and the cover is pageRange=1. Position
// matters as well: deleting page 2 “of every file” comes before merge-pdfs, and “of the merged
// file” after it. A correction replaces earlier values (“no, page 4” turns 0,1 into 3), whereas an
// addition extends them (“and 5” turns 2,3 into 2,3,4).
it.each([
  ['', 'no need to hide the names, just compress it', 'optimize-pdf profile=minimal-file-size'],
  ['pdf-to-image pageRange=30-34', 'only the cover actually', 'pdf-to-image pageRange=1'],
  ['', 'neither names nor phone numbers may stay', 'extract-pii piiTypes=NAME,PHONE, redact-pdf'],
  ['', 'delete pages 2-4 except 3', 'delete-pages pageIndices=1,3'],
  ['', 'phone and e-mail off, people need to see the names', 'extract-pii piiTypes=PHONE,EMAIL, redact-pdf'],
  ['', 'pages 3 and 4 are always blank. drop them', 'delete-pages pageIndices=2,3'],
  [
    '',
    'no one may read what went to Ida de Kat, black her out',
    'extract-text-bounding-boxes texts=Ida de Kat, redact-pdf',
  ],
  ['', 'Redact Mrs. Ellen Grace Field', 'extract-text-bounding-boxes texts=Ellen Grace Field, redact-pdf'],
  ['', 'the slides (ppt) as pdf', 'office-to-pdf'],
  [
    '',
    'the wills are all in one pdf. pages 1 to 3 are johns, 4 and 5 marthas. want them seperate',
    'split-pdf pageIndices=0,1,2|3,4',
  ],
  ['', 'our logo is a png, put it on the letters', 'watermark-pdf'],
  ['', 'i have a pdf of the slides and want to change them in powerpoint', 'pdf-to-office to=pptx'],
  ['', 'the bank protects its papers with the password Elm#4x, remove it', 'unprotect-pdf password=Elm#4x'],
  ['merge-pdfs', 'make them smaller, it is only the letterhead', 'merge-pdfs, optimize-pdf profile=minimal-file-size'],
  [HIDDEN, 'not just the names, the emails too', 'extract-pii piiTypes=NAME,PHONE,EMAIL, redact-pdf'],
  ['ocr-pdf, merge-pdfs', 'delete page 2 of every file', 'ocr-pdf, delete-pages pageIndices=1, merge-pdfs'],
  ['merge-pdfs', 'rotate page 3 of each letter', 'rotate-pdf page_index=2, merge-pdfs'],
  [CUT, 'rotate page 3', 'delete-pages pageIndices=0,1, rotate-pdf page_index=2, merge-pdfs'],
  ['merge-pdfs', 'delete page 2 of the merged file', 'merge-pdfs, delete-pages pageIndices=1'],
  [CUT, 'buying prices are on p. 4 and 5 now, 1 and 2 can stay', 'delete-pages pageIndices=3,4, merge-pdfs'],
  ['watermark-pdf pageIndices=0,1,2', 'not on the first page please', 'watermark-pdf pageIndices=1,2'],
  ['split-pdf pageIndices=0|1|2', '1 and 2 belong together', 'split-pdf pageIndices=0,1|2'],
  [
    '',
    'everyone can open and print but nobody fiddles with the figures',
    'protect-pdf permissions=print,copy,print-hq',
  ],
  ['', 'need pics of each page as png 4 insta', 'pdf-to-image'],
  ['', 'lock them, password=Rose77', 'protect-pdf userPassword=Rose77'],
  [
    '',
    'password for opening: Tulip22, for editing: Rose77',
    'protect-pdf permissions=print,copy,print-hq userPassword=Tulip22 ownerPassword=Rose77',
  ],
  ['', 'delete page 2, sorry I mean page 3', 'delete-pages pageIndices=2'],
  ['', 'delete page 2, sorry, 3 too', 'delete-pages pageIndices=1,2'],
  [
    '',
    'Black out Falcon and all names',
    'extract-pii piiTypes=NAME, extract-text-bounding-boxes texts=Falcon, redact-pdf',
  ],
  ['', 'hide social security numbers and birthdays', 'extract-pii piiTypes=DATE_OF_BIRTH,SSN, redact-pdf'],
  ['', 'black out emails and phones but not names', 'extract-pii piiTypes=EMAIL,PHONE, redact-pdf'],
  ['', 'hide personal data. only phone numbers', 'extract-pii piiTypes=PHONE, redact-pdf'],
  [CUT, 'no, page 4', 'delete-pages pageIndices=3, merge-pdfs'],
  ['ocr-pdf, merge-pdfs, optimize-pdf', 'take out the last two steps', 'ocr-pdf'],
  ['ocr-pdf, merge-pdfs', 'they dont need to be merged', 'ocr-pdf'],
  ['ocr-pdf, merge-pdfs', 'they arent scans, drop the ocr', 'merge-pdfs'],
  ['', 'set author to Rosa Lind thats me', 'set-pdf-properties author=Rosa Lind'],
  [HIDDEN, 'phone numbers can stay', 'extract-pii piiTypes=NAME, redact-pdf'],
  [HIDDEN, 'only the phone numbers', 'extract-pii piiTypes=PHONE, redact-pdf'],
  [HIDDEN, 'only Ida Kat', 'extract-pii piiTypes=PHONE, extract-text-bounding-boxes texts=Ida Kat, redact-pdf'],
  ['split-pdf pageIndices=2,3', 'and 5', 'split-pdf pageIndices=2,3,4'],
  ['ocr-pdf, merge-pdfs, optimize-pdf', 'take steps 2 and 3 out', 'ocr-pdf'],
  [CUT, 'page 1 has the map on it, keep that', 'delete-pages pageIndices=1, merge-pdfs'],
  ['merge-pdfs, optimize-pdf', 'the other way round: make them smaller, then join', 'optimize-pdf, merge-pdfs'],
  [
    'ocr-pdf, merge-pdfs',
    'before it does anything else, turn all pages upside down',
    'rotate-pdf amount=180, ocr-pdf, merge-pdfs',
  ],
  [
    'extract-pii piiTypes=NAME, redact-pdf, merge-pdfs',
    'please merge first and black out after that',
    'merge-pdfs, extract-pii piiTypes=NAME, redact-pdf',
  ],
  ['', 'first ocr, then black out the names', 'ocr-pdf, extract-pii piiTypes=NAME, redact-pdf'],
  ['', 'merge first, then take out the first page', 'merge-pdfs mergeOrder=natural, delete-pages pageIndices=0'],
  ['', 'merge them after deleting page 2', 'delete-pages pageIndices=1, merge-pdfs mergeOrder=natural'],
  ['merge-pdfs', 'first turn them upside down', 'rotate-pdf amount=180, merge-pdfs'],
  ['ocr-pdf, merge-pdfs, watermark-pdf', 'swap 1 and 3', 'watermark-pdf, merge-pdfs, ocr-pdf'],
  ['merge-pdfs, ocr-pdf', 'put the merge at the end', 'ocr-pdf, merge-pdfs'],
  [LOCKED, 'sorry typo, Abc124x', 'protect-pdf userPassword=Abc124x, merge-pdfs'],
])('[%s] does what is said plainly, or offers it: %s', async (before, text, steps) => {
  // “Do that” is there for an offer, so a row passes whether the wish was carried out at once or
  // after agreement. Comparing the full string also catches steps that were added, lost or moved
  // besides the wished change.
  expect((await new Rehearsal({ before, picks: ['Do that'] }).say(text)).steps).toBe(steps);
});

it('asks what is meant where it could be two things, and goes on from there', async () => {
  // “Page 3” names a page but no deed. The pick supplies the deed, and the page from the first
  // text has to survive the question, as index 2.
  const { steps } = await new Rehearsal({ picks: ['Leave pages out'] }).say('page 3');
  expect(steps).toBe('delete-pages pageIndices=2');
});

// The last column is the exact part that the reply has to quote. It is '' for the greeting and the
// remark about the sister, which need no mention because they ask for nothing.
it.each([
  ['', 'make a pdf of the excel list, sideways please', 'sideways please'],
  ['', 'all the photos in one pdf, with a ribbon around it', 'with a ribbon around it'],
  ['merge-pdfs, ocr-pdf', 'no merging after all. and without the kitchen pictures', 'without the kitchen pictures'],
  ['', 'hello, I am Ida and new here. please join all my letters into one file, they are for my sister', ''],
])('[%s] names what it made nothing of, and no mere talk: %s', async (before, text, part) => {
  const { said } = await new Rehearsal({ before }).say(text);
  // A reply without that sentence gives '', so the same comparison also proves that nothing was
  // named.
  expect(/made nothing of “(.*?)”/.exec(said)?.[1] ?? '').toBe(part);
});

it('takes back what it did itself, after a change by hand too', async () => {
  // One Rehearsal serves the whole test, since “undo” refers to what was done earlier in the same
  // conversation.
  const rehearsal = new Rehearsal({ before: 'ocr-pdf', picks: ['Do that'] });
  await rehearsal.say('make them smaller');
  // A step added by hand comes between the change and its undoing. Going back to the state before
  // the change would lose merge-pdfs too; only the assistant's own step may go.
  rehearsal.byHand('add_step', { blockId: 'merge-pdfs' });
  expect((await rehearsal.say('undo')).steps).toBe('ocr-pdf, merge-pdfs');
});

it('takes back a name, and says that it can’t give back a password', async () => {
  const rehearsal = new Rehearsal({ before: 'protect-pdf userPassword=Abc123x', picks: ['Do that'] });
  await rehearsal.say('call it Monthly');
  // The calls are those of this text alone: the earlier renaming isn't among them, and undoing it
  // takes exactly one call that sets the former name again.
  expect((await rehearsal.say('undo that')).calls).toEqual(['set_workflow_meta name=Scans']);
  await rehearsal.say('the password is Abc124x now');
  // Only the reply is checked here, as the old password can't be restored.
  expect((await rehearsal.say('undo that')).said).toContain('If it was a password');
});

it('tells of a run that failed only whoever asks about it', async () => {
  // lastRun gives the message that each file failed with. The failure is there for every text
  // below, so only the wording decides whether the log is looked at.
  const scene = { before: 'ocr-pdf, merge-pdfs', lastRun: { 'a.pdf': 'The document is encrypted.' } };
  expect((await new Rehearsal(scene).say('where is the a.pdf?')).calls).toContain('get_run_log');
  // Wishes for a change, not questions about the run. Each gets a Rehearsal of its own, so that no
  // text is read in the light of the one before.
  for (const text of ['make it shorter', 'take the merge out', 'i want them smaller', 'turn it off'])
    expect([text, (await new Rehearsal(scene).say(text)).calls]).toEqual([
      text,
      expect.not.arrayContaining(['get_run_log']),
    ]);
});

it('tells that a locked file needs to be opened first', async () => {
  // unprotect-pdf is in the workflow but comes after ocr-pdf, so the file is still locked when the
  // first step gets it.
  const scene = { before: 'ocr-pdf, unprotect-pdf', lastRun: { 'a.pdf': 'The document is encrypted.' } };
  const { said } = await new Rehearsal(scene).say('why did the run fail?');
  // These words come from the row for locked files in the PROBLEMS table of run-problems.ts, so
  // rewording that row breaks this test.
  expect(said).toContain('“Unprotect PDF” has to open it first');
});

it('moves the step that locks the files to the end, where it has kept the others from working', async () => {
  const scene = { before: 'protect-pdf, ocr-pdf', lastRun: { 'a.pdf': 'The document is encrypted.' } };
  const { steps, calls } = await new Rehearsal({ ...scene, picks: ['Move it and run again'] }).say(
    'why did the run fail?',
  );
  // The order is part of the check: the log is read first, then the question is asked, and the run
  // starts only after the pick that agrees to it. The move itself shows in the steps and not among
  // the calls.
  expect([steps, ...calls]).toEqual(['ocr-pdf, protect-pdf', 'get_run_log', 'ask_question', 'run_workflow']);
});
