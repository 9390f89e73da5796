import { ABOUT, groupOf } from '../topics';
import EXAMPLES from './examples.json';
import { Vocabulary, learn } from './learner';
import type { Vector } from './learner';

/** Whether somebody wants it, wants it gone, wants to know something about it, or only tells how things are. */
type Stance = 'do' | 'dont' | 'ask' | 'state';

/** One of the things that a text may mean, and how likely it is: of those with 0.8, four in five are right. */
export interface Reading<T extends string = string> {
  readonly label: T;
  readonly chance: number;
}

/** The likeliest reading. */
interface Guess<T extends string = string> extends Reading<T> {
  /** The one that comes next. */
  readonly next: T;
}

/** What a few words mean, as far as the examples tell. */
export interface Meaning {
  /** A step, a command, or "impossible", "explain" and "none". */
  readonly what: Guess;
  readonly stance: Guess<Stance>;
  /** All that it may be about, the likeliest first. */
  readonly readings: readonly Reading[];
}

const SENTENCES = Object.entries(EXAMPLES).flatMap(([label, stances]) =>
  Object.entries(stances).flatMap(([stance, texts]) => texts.map((text) => ({ label, stance, text }))),
);

/**
 * How far scores tell labels apart. With these, chances come true: measured on what five people wrote, each read by what
 * all others had written.
 */
const SHARPNESS = { what: 5, stance: 2.75, topic: 6 };

/** Reads texts as one of the labels, which it learns from texts that have them. */
async function learnLabels(size: number, vectors: readonly Vector[], labels: readonly string[], sharpness: number) {
  const names = [...new Set(labels)];
  const scoresOf = await learn(vectors, size, labels, names);
  return (text: Vector, bonusOf: (label: string) => number = () => 0): Reading[] => {
    const scores = scoresOf(text);
    const weights = names.map((label, index) => Math.exp(sharpness * ((scores[index] ?? 0) + bonusOf(label))));
    const all = weights.reduce((sum, weight) => sum + weight, 0);
    return names
      .map((label, index) => ({ label, chance: (weights[index] ?? 0) / all }))
      .sort((a, b) => b.chance - a.chance);
  };
}

const guessOf = <T extends string>([best, next]: readonly Reading<T>[]): Guess<T> => {
  if (!best || !next) throw new Error('Two labels at least are learned.');
  return { ...best, next: next.label };
};

async function study() {
  const vocabulary = new Vocabulary(SENTENCES.map(({ text }) => text));
  const sentences = vocabulary.vectors.flatMap((vector, index) => {
    const sentence = SENTENCES[index];
    // What can only be told is told apart by a second look.
    return sentence ? { ...sentence, vector, group: groupOf(sentence.label) } : [];
  });
  const by = (trait: 'group' | 'label' | 'stance', sharpness: number, own = sentences) =>
    learnLabels(
      vocabulary.size,
      own.map(({ vector }) => vector),
      own.map((sentence) => sentence[trait]),
      sharpness,
    );
  // Background is always told; what counts is how people speak of steps.
  const wishes = sentences.filter(({ group }) => group !== 'none');
  return {
    vocabulary,
    what: await by('group', SHARPNESS.what),
    stance: await by('stance', SHARPNESS.stance, wishes),
    // Whoever asks about a step wants to hear of it.
    topics: await by(
      'label',
      SHARPNESS.topic,
      sentences.filter(({ label, group, stance }) => group !== label || stance === 'ask'),
    ),
  };
}

const VALUE_BONUS = 0.3;
/** Complaints speak of what the steps did that stand. */
const STEP_BONUS = 0.15;
/** A stance below this may be the next one. */
const DOUBTFUL = 0.5;

let studying: Promise<void> | undefined;
let studied: Awaited<ReturnType<typeof study>> | undefined;

/** Reads the examples, once, which takes a second or two. Everything that tells a meaning needs it. */
export const prepare = (): Promise<void> =>
  (studying ??= study().then((all) => {
    studied = all;
  }));

function learned() {
  if (!studied) throw new Error('Wait for prepare() first.');
  return studied;
}

/** "Floor plans to JPEG", "and do it all searchable too": so short a wish reads almost like a statement, or a question. */
const wished = (stance: Guess<Stance>): Guess<Stance> =>
  stance.next === 'do' && stance.label !== 'dont' && stance.chance < DOUBTFUL
    ? { ...stance, label: 'do', next: stance.label }
    : stance;

/** The values in a text speak for the steps that take them. */
export function meaningOf(text: string, takesValues: (label: string) => boolean): Meaning {
  const { vocabulary, what, stance } = learned();
  const vector = vocabulary.vectorOf(text);
  const readings = what(vector, (label) => (takesValues(label) ? VALUE_BONUS : 0));
  return {
    what: guessOf(readings),
    stance: wished(guessOf(stance(vector) as Reading<Stance>[])),
    readings,
  };
}

/** What somebody may want to know, the likeliest first: a topic, a step, or "none". */
export function topicsOf(text: string, steps: readonly string[] = []): Reading[] {
  const { vocabulary, topics } = learned();
  const near = steps.flatMap((id) => [id, ...(ABOUT[id] ?? [])]);
  return topics(vocabulary.vectorOf(text), (label) => (near.includes(label) ? STEP_BONUS : 0));
}

const everyday = new Set<string>();
/** Whether a word is no name: somebody has written it in small letters. */
export function isEveryday(word: string): boolean {
  if (everyday.size === 0) {
    const counts = new Map<string, number>();
    for (const { text } of SENTENCES)
      for (const [typed] of text.matchAll(/(?<![\p{L}\d])\p{Ll}[\p{L}'’-]*/gu))
        counts.set(typed, (counts.get(typed) ?? 0) + 1);
    for (const [typed, count] of counts) if (count > 1) everyday.add(typed.replace(/['’]/g, ''));
  }
  return everyday.has(word.toLowerCase().replace(/['’]/g, ''));
}

/** Whether most words are none that people say in English. */
export function isForeign(text: string): boolean {
  // Names are the same everywhere.
  const words = text.match(/(?<!\p{L})\p{Ll}[\p{L}'’]+/gu) ?? [];
  return words.length > 3 && words.filter(isEveryday).length < words.length / 2;
}
