import { CERTAIN } from '../certainty';
import { correctedBy } from '../reading/corrections';
import { wordsIn } from '../reading/words';
import { rowOf } from '../steps';
import { chanceBy, evidenceAt } from './chances';
import { knowWords } from './everyday';
import { loadKnowledge } from './knowledge';
import type { Knowledge } from './knowledge';
import { scoresOf } from './learner';
import { Net } from './net';
import { MOST_WORDS, partsIn } from './parts';
import { Places } from './places';
import type { Found } from './places';
import { isDeed, sideOf } from './sides';
import { NAME, signsIn, slotsOf } from './standing';
import type { Standing } from './standing';
import { Vocabulary } from './vocabulary';
import { chanceToAsk } from './wishes';

/** How likely it is that a text means each label, beside the steps that stand. */
export type Readings = ReadonlyMap<string, number>;

interface Reader {
  readonly labels: Knowledge['labels'];
  readonly vocabulary: Vocabulary;
  readonly net: Net;
  readonly places: Places;
  readonly wishes: Knowledge['wishes'];
}

let loading: Promise<void> | undefined;
let loaded: Reader | undefined;

/** Everything that tells a meaning needs this first. */
export const prepare = (): Promise<void> =>
  (loading ??= loadKnowledge().then(({ words, labels, net, places, wishes }) => {
    knowWords(words);
    loaded = {
      labels,
      vocabulary: new Vocabulary(labels.vocabulary),
      net: new Net(net),
      places: new Places(places),
      wishes,
    };
  }));

function ready(): Reader {
  if (!loaded) throw new Error('Wait for prepare() first.');
  return loaded;
}

/** The linear reader and the net make different mistakes, so both count the same. */
export function read(text: string, standing: Standing): Readings {
  const { labels, vocabulary, net } = ready();
  const signs = signsIn(standing);
  const scores = scoresOf(vocabulary.vectorOf({ said: text, standing: signs }), labels);
  const seen = net.read(wordsIn(text).slice(0, MOST_WORDS), standing).labels;
  return new Map(
    labels.names.flatMap((name, label): [string, number][] => {
      const curve = labels.curves[label];
      if (!curve || (isDeed(name) && sideOf(name)([], signs) === 0)) return [];
      const own = evidenceAt(scores[label] ?? 0, curve);
      // The net has yet to learn what only newer examples say.
      return [[name, chanceBy((own + (seen.get(name) ?? own)) / 2)]];
    }),
  );
}

/** The parts of a text, and how likely each asks for something. */
export const spokenParts = (text: string, standing: Standing) =>
  partsIn(text, standing, ready().net).map((part) => ({ ...part, asks: chanceToAsk(part.sight, ready().wishes) }));

/** The values that a text gives to a step, or takes out of it, and how likely it is that these are meant, and no others. */
export function valuesFor(
  id: string,
  text: string,
  standing: Standing,
): { readonly found: readonly Found[]; readonly chance: number } {
  const row = rowOf(id);
  if (!row?.takes) return { found: [], chance: 1 };
  const slots = slotsOf(row, standing);
  const read = ready().places.read({ text, words: wordsIn(text), standing }, slots);
  const corrected = slots.flatMap((slot) => {
    const value = slot.kind === 'phrase' && !slot.isList && correctedBy(text, standing[slot.name] ?? '');
    return value && read.found.every(({ values: [own = ''] }) => value.includes(own))
      ? { slot, values: [value], start: 0, end: text.length }
      : [];
  });
  return corrected.length === 1 ? { found: corrected, chance: CERTAIN } : read;
}

/** What the workflow shall be called. */
export const nameIn = (text: string): string | undefined =>
  ready().places.read({ text, words: wordsIn(text), standing: {} }, [NAME]).found[0]?.values[0];
