import { FINDERS, STEP_ROWS } from '../steps';
import { wordsIn } from '../reading/words';
import { curveOf } from './chances';
import { Choices } from './choices';
import type { ChoiceLearned } from './choices';
import { countWords, knowWords } from './everyday';
import type { Knowledge } from './knowledge';
import { learn } from './learner';
import { Places } from './places';
import type { Said } from './places';
import { sideOf } from './sides';
import { NAME, idsIn, slotsOf, standingIn } from './standing';
import { Vocabulary } from './vocabulary';

/** What somebody typed who had these steps, and what it came to. */
export interface Example {
  readonly said: string;
  readonly before?: string;
  /** "add rotate-pdf", "rotate-pdf amount=90", "run", or the topic of an answer; nothing for mere talk. */
  readonly means: readonly string[];
  /** Which words are the values of which settings; "not …" takes them out of a list. */
  readonly says?: Readonly<Record<string, readonly string[]>>;
}

type Lesson = Example & { readonly own: Said };

/** "Rotate-pdf amount=90": one of few values. */
const CHOICE = /^((\S+-\S+) \w+)=/;
const NAMED = ['name', 'results-folder'];

/** Whether an example wants a step to be there. What is searched for belongs to Redact. */
const isWanted = ({ means }: Example, id: string): boolean =>
  means.some((label) =>
    FINDERS.includes(id)
      ? label.startsWith('redact-pdf finder=') && label.includes(id)
      : label === `add ${id}` || label === `change ${id}`,
  );

/** Learns from all examples, which takes half a minute. */
export function teach(examples: readonly Example[]): Omit<Knowledge, 'net'> {
  const words = countWords(examples.map(({ said }) => said));
  knowWords(words);
  const lessons = examples.map((example) => ({
    ...example,
    own: { text: example.said, words: wordsIn(example.said), standing: standingIn(example.before) },
  }));
  return { words, labels: teachLabels(lessons), choices: teachChoices(lessons), places: teachPlaces(lessons) };
}

function teachLabels(lessons: readonly Lesson[]): Knowledge['labels'] {
  const rows = lessons.map(({ said, own: { standing }, means }) => ({
    said,
    standing: idsIn(standing),
    own: means.filter((label) => !CHOICE.test(label)),
  }));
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

/** For each setting that people choose in many words, which value is meant. */
function teachChoices(lessons: readonly Lesson[]): ReadonlyMap<string, ChoiceLearned> {
  const settings = new Map(
    lessons.flatMap(({ means }) =>
      means.flatMap((label) => {
        const [, setting = '', id = ''] = CHOICE.exec(label) ?? [];
        return setting ? [[setting, id] as const] : [];
      }),
    ),
  );
  return new Map(
    [...settings].map(([setting, id]) => {
      const examples = lessons.flatMap((lesson) => {
        const label = lesson.means.find((each) => each.startsWith(`${setting}=`)) ?? '';
        return isWanted(lesson, id) ? [[lesson.own, label.slice(setting.length + 1)] as const] : [];
      });
      return [setting, new Choices([...new Set(examples.map(([, value]) => value))]).learn(examples)];
    }),
  );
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
