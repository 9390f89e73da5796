/*
 * Checks the trained net end to end, through the same `read` that takes a text and the steps that
 * stand and gives a chance for each label. The net is loaded once before all tests, since `read`
 * throws until `prepare` has finished. The tests look at the likeliest label, at which labels are
 * offered at all, and at how unfamiliar words are met.
 */
import { beforeAll, expect, it } from 'vitest';
import { isForeign } from './everyday';
import { examplesIn } from './examples';
import { prepare, read } from './reader';
import { standingIn } from './standing';

const WRITTEN = new Set(examplesIn(new URL('./examples.json.br', import.meta.url)).map(({ said }) => said));

beforeAll(prepare);

/**
 * Fails if the text is itself an example, so that a case can't pass by having been learned. Labels
 * that begin with a hyphenated step, such as "rotate-pdf amount=90", are left out, while "add
 * rotate-pdf" stays.
 */
const likeliest = (text: string, ...standing: string[]): string => {
  expect(WRITTEN).not.toContain(text);
  const readings = [...read(text, standingIn(standing.join(', ')))].filter(([label]) => !/^\S+-\S+ /.test(label));
  return readings.sort((a, b) => b[1] - a[1])[0]?.[0] ?? '';
};

it('understands most requests that no example says, beside the steps that stand', () => {
  const cases: readonly (readonly [text: string, meaning: string, ...standing: string[]])[] = [
    ['the harbour office wants all ferry timetables in a single document', 'add merge-pdfs'],
    ['our mail server rejects the flood reports because they are far too big', 'add optimize-pdf'],
    ['I would love to search for a word in these scanned logbooks', 'add ocr-pdf'],
    ['the lighthouse plans came out sideways, turn them', 'add rotate-pdf'],
    ['put the lighthouse logo on every ferry ticket', 'add watermark-pdf'],
    ['i have to rewrite the harbour rules, so word please', 'add pdf-to-office'],
    ['leave the ferry tickets as single files after all', 'remove merge-pdfs', 'merge-pdfs', 'ocr-pdf'],
    ['the logbooks are in Swedish by the way', 'change ocr-pdf', 'ocr-pdf'],
    ['translate the flood reports into norwegian', 'Can it translate?'],
    ['are my original logbooks changed by this?', 'What happens to my own files?'],
    ['how long will 90 logbooks take?', 'How long does it take?'],
    ['okay start it now', 'run', 'merge-pdfs'],
  ];
  const right = cases.filter(([text, meaning, ...standing]) => likeliest(text, ...standing) === meaning);
  // At least 10 of the 12 cases must be right, so new weights may miss two.
  expect(right.length).toBeGreaterThan(9);
});

it('changes only steps that stand, and adds only those that don’t', () => {
  // Only the keys count here: `read` drops a deed that the standing steps rule out, however high
  // its chance.
  const labels = [...read('smaller, and all in one', standingIn('merge-pdfs')).keys()];
  expect(labels).toEqual(expect.arrayContaining(['change merge-pdfs', 'remove merge-pdfs', 'add optimize-pdf']));
  for (const label of ['add merge-pdfs', 'change optimize-pdf', 'remove optimize-pdf'])
    expect(labels).not.toContain(label);
});

it('takes words that it never read for no wish, and notices other languages', () => {
  const readings = read('zeekaarten graag samenvoegen', {});
  expect([...readings].filter(([label, chance]) => !/^\S+-\S+ /.test(label) && chance > 0.7)).toEqual([]);
  expect(isForeign('kunt u de brieven samenvoegen tot één pdf?')).toBe(true);
  expect(isForeign('black out Anna Berg, Per Lindqvist and Dr Okonkwo in the letters')).toBe(false);
});
