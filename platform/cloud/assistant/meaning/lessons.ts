import { writeFileSync } from 'node:fs';
import { wordsIn } from '../reading/words';
import type { Word } from '../reading/words';
import { everydayWordsIn } from './everyday';
import { examplesIn } from './examples';
import type { Example } from './examples';
import { partsIn } from './parts';
import { UNKNOWN, piecesOf, piecesOfSteps } from './pieces';
import { sideOf } from './sides';
import { idsIn, standingIn } from './standing';
import { NOTHING, restOf } from './values';

/** Neighbours among the examples are mostly one writer's. One block of twenty is kept apart, to see what new writers get. */
const BLOCK = 100;
const EVERY = 20;
/** How many words must have a piece, since it says nothing about others otherwise. */
const OFTEN = 3;
const OFTEN_IN_PARTS = 5;

/** Words and steps by their number. */
class Tokens {
  readonly #numbers = new Map<string, number>();
  readonly #pieces: (readonly string[])[] = [];
  readonly #counts: number[] = [];

  numberOf(name: string, pieces: readonly string[], count = 1): number {
    const number = this.#numbers.get(name) ?? this.#numbers.size;
    this.#numbers.set(name, number);
    this.#pieces[number] = pieces;
    this.#counts[number] = (this.#counts[number] ?? 0) + count;
    return number;
  }

  get names(): string[] {
    return [...this.#numbers.keys()];
  }

  get known(): string[] {
    const wholes = new Map<string, number>();
    const others = new Map<string, number>();
    for (const [number, [whole = '', ...parts]] of this.#pieces.entries()) {
      const count = this.#counts[number] ?? 0;
      wholes.set(whole, (wholes.get(whole) ?? 0) + count);
      if (count > 0) for (const part of parts) others.set(part, (others.get(part) ?? 0) + 1);
    }
    const often = (counts: ReadonlyMap<string, number>, least: number): string[] =>
      [...counts].flatMap(([piece, count]) => (count >= least ? piece : []));
    return [...new Set([UNKNOWN, ...often(wholes, OFTEN), ...often(others, OFTEN_IN_PARTS)])];
  }

  /** The pieces of each, by their place among those that are known. */
  piecesBy(known: readonly string[]): number[][] {
    const places = new Map(known.map((piece, at) => [piece, at]));
    return this.#pieces.map(([whole = UNKNOWN, ...parts]) => [
      places.get(whole) ?? 0,
      ...parts.flatMap((part) => places.get(part) ?? []),
    ]);
  }
}

/** As people mistype a word: a letter left out, two swapped, one doubled. */
function mistyped(word: string): string[] {
  if (!/^\p{L}{4,}$/u.test(word)) return [];
  const at = 1 + ((word.length * 7) % (word.length - 2));
  const start = word.slice(0, at);
  const one = word[at] ?? '';
  const other = word[at + 1] ?? '';
  const end = word.slice(at + 2);
  return [start + other + end, start + other + one + end, start + one + one + other + end];
}

/** For each word the setting whose value it begins or continues. */
function settingsOf(words: readonly Word[], { said, says = {} }: Example): string[] {
  const all = words.map(() => NOTHING);
  for (const [setting, values] of Object.entries(says))
    for (const value of values) {
      const first = words.findIndex(({ start }, index) => all[index] === NOTHING && said.startsWith(value, start));
      const end = (words[first]?.start ?? 0) + value.length;
      for (let index = first; index !== -1 && (words[index]?.start ?? end) < end; index += 1)
        all[index] = index === first ? setting : restOf(setting);
    }
  return all;
}

/** For each word whether it asks for something: 1, 0, or -1 where nobody has said so. */
function asksOf(words: readonly Word[], { said, asks }: Example): number[] {
  const all = words.map(() => -1);
  if (asks === undefined) return all;
  const parts = partsIn(said, words);
  if (parts.length !== asks.length) throw new Error(`“${said}” has ${parts.length} parts.`);
  for (const [part, { words: own }] of parts.entries()) for (const index of own) all[index] = Number(asks[part]);
  return all;
}

/** The examples in numbers, for `train.py`: nothing there knows how a text is cut into words. */
function lessonsFrom(examples: readonly Example[]): object {
  const tokens = new Tokens();
  tokens.numberOf(UNKNOWN, [], 0);
  const labels = [...new Set(examples.flatMap(({ means }) => means))].sort();
  const beginnings = [...new Set(examples.flatMap(({ says = {} }) => Object.keys(says)))].sort();
  const settings = [NOTHING, ...beginnings.flatMap((name) => [name, restOf(name)])];
  const sidesOf = labels.map(sideOf);
  const lessons = examples.map((example, index) => {
    const standing = standingIn(example.before);
    const words = wordsIn(example.said);
    return {
      steps: piecesOfSteps(standing).map((pieces) => tokens.numberOf(`step ${pieces.join()}`, pieces)),
      words: words.map(({ text }) => tokens.numberOf(text, piecesOf(text))),
      sides: sidesOf.map((side) => '-0+'.charAt(side(example.means, idsIn(standing)) + 1)).join(''),
      settings: settingsOf(words, example).map((setting) => settings.indexOf(setting)),
      asks: asksOf(words, example),
      isKept: Math.floor(index / BLOCK) % EVERY === 0,
    };
  });
  const typos = tokens.names.map((name) => mistyped(name).map((typo) => tokens.numberOf(typo, piecesOf(typo), 0)));
  const pieces = tokens.known;
  const words = everydayWordsIn(examples.map(({ said }) => said));
  return { names: { words, labels, settings, pieces }, tokens: tokens.piecesBy(pieces), typos, lessons };
}

const [, , examples = '', file = ''] = process.argv;
writeFileSync(file, JSON.stringify(lessonsFrom(examplesIn(examples))));
