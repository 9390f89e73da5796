import { readFile } from 'node:fs/promises';
import { CERTAIN } from '../certainty';
import { correctedBy } from '../reading/corrections';
import { wordsIn } from '../reading/words';
import type { Word } from '../reading/words';
import { rowOf } from '../steps';
import { knowWords } from './everyday';
import { Net, netFrom } from './net';
import type { NetReading } from './net';
import { partsIn } from './parts';
import type { Part } from './parts';
import { isDeed, sideOf } from './sides';
import { NAME, idsIn, slotsOf } from './standing';
import type { Standing } from './standing';
import { valuesIn } from './values';
import type { Found, Slot } from './values';

/** How likely it is that a text means each label, beside the steps that stand. */
export type Readings = ReadonlyMap<string, number>;

/** Longer texts say nothing new, and take the net too long. */
const MOST_WORDS = 200;

let loading: Promise<void> | undefined;
let loaded: Net | undefined;

/** Everything that tells a meaning needs this first. */
export const prepare = (): Promise<void> =>
  (loading ??= readFile(new URL('./net.bin', import.meta.url)).then((file) => {
    const learned = netFrom(file);
    knowWords(learned.words);
    loaded = new Net(learned);
  }));

function see(text: string, standing: Standing): NetReading & { readonly words: readonly Word[] } {
  if (!loaded) throw new Error('Wait for prepare() first.');
  const words = wordsIn(text).slice(0, MOST_WORDS);
  return { ...loaded.read(words, standing), words };
}

/** The examples hold more that is hard to tell than what people ask for, so the net is surer than it seems. */
const PLAINER = 1.3;
const chanceBy = (evidence: number): number => 1 / (1 + Math.exp(-PLAINER * evidence));

export function read(text: string, standing: Standing): Readings {
  const ids = idsIn(standing);
  return new Map(
    [...see(text, standing).labels].flatMap(([label, evidence]): [string, number][] =>
      isDeed(label) && sideOf(label)([], ids) === 0 ? [] : [[label, chanceBy(evidence)]],
    ),
  );
}

export interface SpokenPart extends Part {
  /** How likely it asks for something. */
  readonly asks: number;
  /** Its share in what speaks for a label. */
  readonly shareIn: (label: string) => number;
}

export function spokenParts(text: string, standing: Standing): SpokenPart[] {
  const { words, labels, shares, asks } = see(text, standing);
  const names = [...labels.keys()];
  const sumOf = (part: Part, valueOf: (word: number) => number | undefined): number =>
    part.words.reduce((sum, word) => sum + (valueOf(word) ?? 0), 0);
  return partsIn(text, words).map((part) => ({
    ...part,
    asks: chanceBy(sumOf(part, (word) => asks[word]) / part.words.length),
    shareIn: (label) => sumOf(part, (word) => shares[word]?.[names.indexOf(label)]),
  }));
}

function valuesOf(text: string, slots: readonly Slot[], standing: Standing): ReturnType<typeof valuesIn> {
  const { words, belongings } = see(text, standing);
  return valuesIn(text, words, slots, belongings);
}

/** The values that a text gives to a step, or takes out of it, and how likely it is that these are meant, and no others. */
export function valuesFor(
  id: string,
  text: string,
  standing: Standing,
): { readonly found: readonly Found[]; readonly chance: number } {
  const row = rowOf(id);
  if (!row?.takes) return { found: [], chance: 1 };
  const slots = slotsOf(row, standing);
  const read = valuesOf(text, slots, standing);
  const corrected = slots.flatMap((slot) => {
    const value = slot.kind === 'phrase' && !slot.isList && correctedBy(text, standing[slot.name] ?? '');
    return value && read.found.every(({ values: [own = ''] }) => value.includes(own))
      ? { slot, values: [value], start: 0, end: text.length }
      : [];
  });
  return corrected.length === 1 ? { found: corrected, chance: CERTAIN } : read;
}

/** What the workflow shall be called. */
export const nameIn = (text: string): string | undefined => valuesOf(text, [NAME], {}).found[0]?.values[0];
