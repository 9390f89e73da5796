import { curveOf } from './chances';
import EXAMPLES from './examples.json';
import { Vocabulary, learn } from './learner';
import { mapPatiently } from './patience';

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

type Side = (own: readonly string[], standing: readonly string[]) => -1 | 0 | 1;

/** Tells of a label: 1 where an example has it, -1 where it hasn't, and 0 where it says nothing about it. */
function sideOf(label: string): Side {
  const [, deed, step = ''] = DEED.exec(label) ?? [];
  // Only a step that stands can be changed, and only one that doesn’t can be added.
  if (deed) return (own, standing) => (own.includes(label) ? 1 : standing.includes(step) === (deed !== 'add') ? -1 : 0);
  // "Rotate-pdf amount=90" is chosen or not only where that step is wanted.
  const [, subject] = /^(\S+-\S+) \S/.exec(label) ?? [];
  return (own) => (own.includes(label) ? 1 : !subject || own.some((other) => other.endsWith(` ${subject}`)) ? -1 : 0);
}

/** How likely it is that a text means each label, beside the steps that stand. */
export type Readings = ReadonlyMap<string, number>;

async function study(examples: readonly Example[]): Promise<(text: string, standing: readonly string[]) => Readings> {
  const rows = examples.map(({ said, before, means }) => {
    const standing = before?.split(', ') ?? [];
    return { said, standing, own: means.flatMap((meaning) => labelsOf(meaning, standing)) };
  });
  const vocabulary = new Vocabulary();
  const vectors = await vocabulary.learn(rows);
  const labels = [...new Set(rows.flatMap(({ own }) => own))];
  const sidesOf = labels.map(sideOf);
  const sides = await mapPatiently(rows, ({ standing, own }) => Int8Array.from(sidesOf, (side) => side(own, standing)));
  const { scoresOf, unlearned } = await learn(vectors, vocabulary.size, sides);
  const curves = await mapPatiently(labels, (_, label) =>
    curveOf(
      examples.flatMap((_example, index): [number, number][] => {
        const side = sides[index]?.[label] ?? 0;
        return side === 0 ? [] : [[unlearned[index]?.[label] ?? 0, Math.max(0, side)]];
      }),
    ),
  );
  return (text, standing) => {
    const scores = scoresOf(vocabulary.vectorOf({ said: text, standing }));
    return new Map(
      labels.flatMap((label, index): [string, number][] =>
        isDeed(label) && sidesOf[index]?.([], standing) === 0
          ? []
          : [[label, curves[index]?.(scores[index] ?? 0) ?? 0]],
      ),
    );
  };
}

let studying: Promise<void> | undefined;
let studied: Awaited<ReturnType<typeof study>> | undefined;

/** Reads the examples, once, which takes some ten seconds. Everything that tells a meaning needs it. */
export const prepare = (): Promise<void> =>
  (studying ??= study(EXAMPLES).then((read) => {
    studied = read;
  }));

export function read(text: string, standing: readonly string[]): Readings {
  if (!studied) throw new Error('Wait for prepare() first.');
  return studied(text, standing);
}
