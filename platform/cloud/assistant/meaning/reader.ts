import EXAMPLES from './examples.json';
import { Vocabulary, learn } from './learner';

/** What somebody typed who had these steps, and what it came to. */
interface Example {
  readonly said: string;
  readonly before?: string;
  /** "add rotate-pdf amount=90", "run", or the topic of an answer; nothing for mere talk. */
  readonly means: readonly string[];
}

const REDACT = 'redact-pdf';
const DEED = /^(add|change|remove) (\S+)/;
/** Steps find their places by themselves. */
const MOVE = /^move /;
/** Settings with few values, which people say in so many ways that they have to be learned as well. */
const CHOICE = / (?:amount|to|profile|mergeOrder)=\S+/g;
const KINDS = /piiTypes=(\S+)/;

/** Whether a label is about a step, rather than a topic or the workflow. */
export const isDeed = (label: string): boolean => DEED.test(label);

/** What is learned of a meaning: "add rotate-pdf", "rotate-pdf amount=90". What is searched for belongs to Redact. */
function labelsOf(meaning: string, standing: readonly string[]): string[] {
  const [, deed = '', step = ''] = DEED.exec(meaning) ?? [];
  if (!deed) return MOVE.test(meaning) ? [] : [meaning.replace(/=.*/, '')];
  if (!step.startsWith('extract-')) {
    const isMore = deed === 'add' && step === REDACT && standing.includes(REDACT);
    return [`${isMore ? 'change' : deed} ${step}`, ...(meaning.match(CHOICE) ?? []).map((choice) => step + choice)];
  }
  // "The names and birthdays": each kind by itself.
  const kinds = KINDS.exec(meaning)?.[1]?.split(',') ?? [];
  return [
    `${standing.includes(REDACT) ? 'change' : 'add'} ${REDACT}`,
    ...[step, ...kinds].map((each) => `${REDACT} ${each}`),
  ];
}

/** 1 where an example has a label, -1 where it hasn't, and 0 where it says nothing about it. */
function sideOf(label: string, own: readonly string[], standing: readonly string[]): number {
  if (own.includes(label)) return 1;
  const [, deed, step] = DEED.exec(label) ?? [];
  // Only a step that stands can be changed, and only one that doesn’t can be added.
  if (deed) return standing.includes(step ?? '') === (deed !== 'add') ? -1 : 0;
  // "Rotate-pdf amount=90" is chosen or not only where that step is wanted.
  const [, subject] = /^(\S+-\S+) \S/.exec(label) ?? [];
  return !subject || own.some((other) => other.endsWith(` ${subject}`)) ? -1 : 0;
}

const SHORT = 8;
/** Short wishes are often said together: each with one that stands far from it in the list. */
function together(examples: readonly Example[]): Example[] {
  const wishes = examples.filter(
    ({ said, before, means }) =>
      !before && DEED.test(means[0] ?? '') && !/[?]/.test(said) && said.split(' ').length < SHORT,
  );
  return wishes.flatMap(({ said, means }, index) => {
    const other = wishes[(index * 37 + 500) % wishes.length];
    if (!other || other.means[0] === means[0]) return [];
    return { said: `${said.replace(/[.!]+$/, '')} and ${other.said}`, means: [...means, ...other.means] };
  });
}

/** How far scores tell yes from no, and where the two meet: with these, chances come true for people who wrote no example. */
const [SHARPNESS, MIDDLE] = [5, -0.25];

/** How likely it is that a text means each label, beside the steps that stand. */
export type Readings = ReadonlyMap<string, number>;

async function study(written: readonly Example[]): Promise<(text: string, standing: readonly string[]) => Readings> {
  const examples = [...written, ...together(written)];
  const vocabulary = new Vocabulary(examples.map(({ said }) => said));
  const rows = examples.map(({ before = '', means }) => {
    const standing = before.split(', ');
    return { standing, own: means.flatMap((meaning) => labelsOf(meaning, standing)) };
  });
  const labels = [...new Set(rows.flatMap(({ own }) => own))];
  const sides = rows.map(({ standing, own }) => Int8Array.from(labels, (label) => sideOf(label, own, standing)));
  const scoresOf = await learn(vocabulary.vectors, vocabulary.size, sides);
  return (text, standing) => {
    const scores = scoresOf(vocabulary.vectorOf(text));
    const chanceOf = (index: number): number => 1 / (1 + Math.exp(SHARPNESS * (MIDDLE - (scores[index] ?? 0))));
    return new Map(
      labels.flatMap((label, index): [string, number][] =>
        DEED.test(label) && sideOf(label, [], standing) === 0 ? [] : [[label, chanceOf(index)]],
      ),
    );
  };
}

let studying: Promise<void> | undefined;
let studied: Awaited<ReturnType<typeof study>> | undefined;

/** Reads the examples, once, which takes a few seconds. Everything that tells a meaning needs it. */
export const prepare = (): Promise<void> =>
  (studying ??= study(EXAMPLES).then((read) => {
    studied = read;
  }));

export function read(text: string, standing: readonly string[]): Readings {
  if (!studied) throw new Error('Wait for prepare() first.');
  return studied(text, standing);
}
