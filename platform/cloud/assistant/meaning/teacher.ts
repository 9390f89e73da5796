import { FINDERS, STEP_ROWS } from '../steps';
import { wordsIn } from '../reading/words';
import { curveOf } from './chances';
import { countWords, knowWords } from './everyday';
import type { Knowledge } from './knowledge';
import { learn } from './learner';
import type { Net } from './net';
import { partsIn } from './parts';
import { Places } from './places';
import type { Said } from './places';
import { sideOf } from './sides';
import { NAME, signsIn, slotsOf, standingIn } from './standing';
import { Vocabulary } from './vocabulary';
import { learnToAsk } from './wishes';

/** What somebody typed who had these steps, and what it came to. */
export interface Example {
  readonly said: string;
  readonly before?: string;
  /** "add rotate-pdf", "rotate-pdf amount=90", "run", or the topic of an answer; nothing for mere talk. */
  readonly means: readonly string[];
  /** Which words are the values of which settings; "not …" takes them out of a list. */
  readonly says?: Readonly<Record<string, readonly string[]>>;
  /** Where it is known: for each part of the text 1 if it asks for something, and 0 for mere talk. */
  readonly asks?: string;
}

type Lesson = Example & { readonly own: Said };

const NAMED = ['name', 'results-folder'];

/** Whether an example wants a step to be there. What is searched for belongs to Redact. */
const isWanted = ({ means }: Example, id: string): boolean =>
  means.some((label) =>
    FINDERS.includes(id)
      ? label.startsWith('redact-pdf finder=') && label.includes(id)
      : label === `add ${id}` || label === `change ${id}`,
  );

/** What is learned apart from each other. */
const SUBJECTS = { labels: teachLabels, places: teachPlaces, wishes: teachWishes };
export type Subject = keyof typeof SUBJECTS;
export const subjects = Object.keys(SUBJECTS) as Subject[];

/** Learns a subject from all examples, which takes a minute. */
export function teach(subject: Subject, examples: readonly Example[], net: Net): Partial<Knowledge> {
  const words = countWords(examples.map(({ said }) => said));
  knowWords(words);
  const lessons = examples.map((example) => ({
    ...example,
    own: { text: example.said, words: wordsIn(example.said), standing: standingIn(example.before) },
  }));
  return { words, [subject]: SUBJECTS[subject](lessons, net) };
}

function teachLabels(lessons: readonly Lesson[]): Knowledge['labels'] {
  const rows = lessons.map(({ said, own: { standing }, means }) => ({ said, standing: signsIn(standing), own: means }));
  const vocabulary = Vocabulary.of(rows);
  const names = [...new Set(rows.flatMap(({ own }) => own))];
  const sidesOf = names.map(sideOf);
  const sides = rows.map(({ standing, own }) => Int8Array.from(sidesOf, (side) => side(own, standing)));
  const vectors = rows.map((row) => vocabulary.vectorOf(row));
  const { unlearned, ...weights } = learn(vectors, vocabulary.known.size, sides);
  const curves = names.map((_, label) =>
    curveOf(
      rows.flatMap((_row, index): [number, number][] => {
        const side = sides[index]?.[label] ?? 0;
        return side === 0 ? [] : [[unlearned[index]?.[label] ?? 0, Math.max(0, side)]];
      }),
    ),
  );
  return { names, curves, vocabulary: vocabulary.known, ...weights };
}

function teachPlaces(lessons: readonly Lesson[]): ReadonlyMap<string, number> {
  const places = new Places();
  for (const lesson of lessons) {
    const { own, says = {}, means } = lesson;
    const rows = STEP_ROWS.filter(({ id, takes }) => takes && isWanted(lesson, id));
    const all = [
      ...rows.map((row) => slotsOf(row, own.standing)),
      ...(NAMED.some((label) => means.includes(label)) ? [[NAME]] : []),
    ];
    for (const slots of all)
      places.add(
        own,
        slots,
        slots.flatMap((slot) =>
          (says[(slot.isGone ? 'not ' : '') + slot.name] ?? []).map((value) => [value, slot] as const),
        ),
      );
  }
  return places.learn();
}

function teachWishes(lessons: readonly Lesson[], net: Net): Float32Array {
  return learnToAsk(
    lessons.flatMap(({ asks, own: { text, standing } }) => {
      const parts = asks === undefined ? [] : partsIn(text, standing, net);
      if (parts.length !== (asks?.length ?? 0)) throw new Error(`“${text}” has ${parts.length} parts.`);
      return parts.map(({ sight }, index) => [sight, asks?.[index] === '1'] as const);
    }),
  );
}
