/*
 * Plays whole conversations through a Rehearsal: a scene gives the wish and the steps already
 * there, the picks answer the questions that come up, and the steps, calls and words at the end
 * are compared. One test runs a list of refusals against open questions and demands that the steps
 * stay as they were. A table then pins which replies act at once, which need a further yes and
 * which leave all as it was. The last test checks that words nothing was made of are named.
 */
import { expect, it } from 'vitest';
import DECLINES from './testing/declines.json';
import { Rehearsal } from './testing/rehearsal';
import type { Scene } from './testing/rehearsal';

const HIDDEN = 'extract-pii piiTypes=NAME,PHONE, redact-pdf, protect-pdf userPassword=Abc123x';
const NEW = { said: 'tidy up my scans' };
const OFFER = { said: 'black out the names and lock them with Moon4x' };
/**
 * The failed run is what the offer rests on: a yes puts unprotect-pdf in front of ocr-pdf.
 */
const LOCKED = { said: 'why did it fail?', before: 'ocr-pdf', lastRun: { 'a.pdf': 'The document is encrypted.' } };
const PLEASE = { said: 'no merging and no password', before: 'ocr-pdf, merge-pdfs, protect-pdf userPassword=Abc123x' };

/**
 * Expected results below are built from this `before`, so its order counts: searching goes in
 * front of it, shrinking behind.
 */
const FULL = {
  said: 'the merge isnt needed, the rest is good',
  before: 'extract-pii piiTypes=NAME, redact-pdf, merge-pdfs',
};

/** Questions of every kind, beside steps that nobody may lose. */
const OPEN: readonly (Scene & { said: string })[] = [
  ...[
    NEW,
    OFFER,
    LOCKED,
    PLEASE,
    { said: 'too much', before: HIDDEN },
    { said: 'the password is annoying', before: HIDDEN },
  ],
  ...[{ said: 'convert everything to pdf and merge it' }, { said: 'delete page 2', before: `merge-pdfs, ${HIDDEN}` }],
];

it('changes nothing for whoever says no in words of their own', async () => {
  const changed: string[] = [];
  let isHeard = 0;
  for (const [index, reply] of DECLINES.entries()) {
    // The remainder deals the scenes out in turn: with eight of them, replies 0 and 8 meet the
    // same one.
    const { said: wish, ...scene } = OPEN[index % OPEN.length] ?? NEW;
    const rehearsal = new Rehearsal({ ...scene, picks: [reply] });
    // Taken before anything is said, or the comparison would have nothing to hold against.
    const stood = rehearsal.steps();
    const { steps, calls, said } = await rehearsal.say(wish);
    expect(calls).toContain('ask_question');
    // A call other than these two counts as a change even if the steps come out equal. Replies are
    // collected, so that a failure lists them all.
    if (steps !== stood || calls.some((call) => !['ask_question', 'get_run_log'].includes(call))) changed.push(reply);
    if (calls.filter((call) => call === 'ask_question').length === 1 && said.includes('nothing has changed'))
      isHeard += 1;
  }
  expect(changed).toEqual([]);
  // Being understood at once may fail for some: of 100 replies, 81 must do it without a second
  // question.
  expect(isHeard).toBeGreaterThan(DECLINES.length * 0.8);
});

it.each<[scene: Scene & { said: string }, picks: string[], steps: string]>([
  // Plain answers are done at once.
  [NEW, ['OCR'], 'ocr-pdf'],
  [NEW, ['ocr and the password'], 'ocr-pdf, protect-pdf'],
  [NEW, ['yes, the first one please'], 'ocr-pdf'],
  [NEW, ['1 and 3'], 'ocr-pdf, merge-pdfs mergeOrder=natural'],
  [{ said: 'turn the pages' }, ['to the left'], 'rotate-pdf amount=270'],
  [LOCKED, ['yes pls'], 'unprotect-pdf, ocr-pdf'],
  [PLEASE, ['ok, thank you'], 'ocr-pdf'],
  // The second option, or the second page?
  [{ ...LOCKED, said: 'remove pages' }, ['2'], LOCKED.before],
  // A message beside the question is shown first.
  [NEW, ['merge them in one pdf'], ''],
  [NEW, ['merge them in one pdf', 'yes'], 'merge-pdfs mergeOrder=natural'],
  [{ said: 'convert everything to pdf' }, ['they are photos', 'Do that'], 'image-to-pdf'],
  [LOCKED, ['i want them smaller', 'yes'], 'ocr-pdf, optimize-pdf profile=minimal-file-size'],
  [
    OFFER,
    ['the phone numbers too', 'yes'],
    'extract-pii piiTypes=NAME,PHONE, redact-pdf, protect-pdf userPassword=Moon4x',
  ],
  // What is done is what was offered last, and nothing of what was said before.
  [FULL, ['just make them smaller', 'Do that'], `${FULL.before}, optimize-pdf profile=minimal-file-size`],
  [
    FULL,
    ['just make them smaller', 'and searchable', 'yes'],
    `ocr-pdf, ${FULL.before}, optimize-pdf profile=minimal-file-size`,
  ],
  // Words mean what they say, whatever step an option takes out.
  [FULL, ['just merge them'], FULL.before],
  // Nobody knows which of them “yes” picks, nor what a “but” leaves.
  [NEW, ['yes'], ''],
  [PLEASE, ['yes but keep the password'], PLEASE.before],
])('%j ← %j', async ({ said, ...scene }, picks, steps) => {
  expect((await new Rehearsal({ ...scene, picks }).say(said)).steps).toBe(steps);
});

it('names what it leaves out', async () => {
  const offer = await new Rehearsal({ ...PLEASE, picks: ['yes but keep the password'] }).say(PLEASE.said);
  expect(offer.said).toContain('I made nothing of “keep the password”');
  const before = 'extract-text-bounding-boxes texts=secret, redact-pdf';
  expect((await new Rehearsal({ before }).say('draft and internal too')).said).toMatch(
    /“draft”|secret, draft, internal/,
  );
  // The closing quotation mark is left out because the quoted words may go on after “split”.
  expect((await new Rehearsal({}).say('rotate, split, password')).said).toContain('made nothing of “split');
});
