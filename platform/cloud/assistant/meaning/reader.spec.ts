import { beforeAll, expect, it } from 'vitest';
import EXAMPLES from './examples.json';
import { isForeign, meaningOf, prepare, topicsOf } from './reader';

const WRITTEN = new Set(Object.values(EXAMPLES).flatMap((stances) => Object.values(stances).flat()));

beforeAll(prepare);

/** The readings of sentences that no example has. */
const readAll = (texts: readonly string[], read: (text: string) => string): string[] => {
  for (const text of texts) expect(WRITTEN).not.toContain(text);
  return texts.map(read);
};

it('understands most sentences that no example says', () => {
  const cases: Readonly<Record<string, string>> = {
    'the harbour office wants all ferry timetables in a single document': 'merge-pdfs do',
    'our mail server rejects the flood reports because they are far too big': 'optimize-pdf do',
    'I would love to search for a word in these scanned logbooks': 'ocr-pdf do',
    'the ferry tickets no longer need a password': 'protect-pdf dont',
    'what does flattening the sea charts mean': 'flatten-pdf ask',
    'the lighthouse plans came out sideways, turn them': 'rotate-pdf do',
    'put the lighthouse picture on every ferry ticket': 'watermark-pdf do',
    'i have to rewrite the harbour rules, so word please': 'pdf-to-office do',
    'translate the flood reports into norwegian': 'impossible do',
    'do ferries leave my logbooks unchanged': 'explain ask',
  };
  const read = readAll(Object.keys(cases), (text) => {
    const { what, stance } = meaningOf(text, () => false);
    return `${what.label} ${stance.label}`;
  });
  expect(read.filter((each, index) => each === Object.values(cases)[index]).length).toBeGreaterThan(7);
});

it('takes words that it never read for no wish', () => {
  const { readings } = meaningOf('zeekaarten graag samenvoegen', () => false);
  expect(readings.filter(({ label, chance }) => label !== 'none' && chance > 0.5)).toEqual([]);
  expect(readings.reduce((sum, { chance }) => sum + chance, 0)).toBeCloseTo(1);
});

it('tells what a question is about', () => {
  const topics = readAll(
    [
      'are my original logbooks changed by this?',
      'how long will 90 logbooks take?',
      'does a logbook go to some server?',
    ],
    (text) => topicsOf(text)[0]?.label ?? '',
  );
  expect(topics).toEqual([
    'What happens to my own files?',
    'How long does it take?',
    'Do my files leave this computer?',
  ]);
});

it('notices other languages', () => {
  expect(isForeign('kunt u de brieven samenvoegen tot één pdf?')).toBe(true);
  expect(isForeign('black out Anna Berg, Per Lindqvist and Dr Okonkwo in the letters')).toBe(false);
});
