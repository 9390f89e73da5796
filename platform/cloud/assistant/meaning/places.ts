import { candidatesIn } from '../reading/candidates';
import type { Candidate, ValueKind } from '../reading/candidates';
import type { Word } from '../reading/words';
import { Chooser } from './chooser';
import type { Choice } from './chooser';

/** What a typed value may be for: a setting, or to be taken out of one that is a list. */
export interface Slot {
  /** With its step before it: "split-pdf pageIndices". */
  readonly name: string;
  readonly kind: ValueKind;
  readonly isList: boolean;
  readonly isGone: boolean;
}

/** What somebody typed, and what the steps that stood had in their settings. */
export interface Said {
  readonly text: string;
  readonly words: readonly Word[];
  readonly standing: Readonly<Record<string, string>>;
}

/** A value, as the setting has it, and what it is for. */
export interface Found {
  readonly slot: Slot;
  readonly values: readonly string[];
  /** Where it stands in the text. */
  readonly start: number;
  readonly end: number;
}

interface Option extends Candidate {
  readonly slot: Slot;
}

/** So many options are enough to learn from. */
const SAMPLE = 20;
const QUOTE = /^[“”"„«»'‘’]$/;
/** What somebody types in full: a title, a name, a password. */
const isFree = (kind: ValueKind): boolean => kind === 'phrase' || kind === 'code';
const isOver = (one: Candidate, other: Candidate): boolean => one.first <= other.last && one.last >= other.first;

/** Each feature counts for its own slot, and again for all that take the same kind of value. */
const named = ({ name, kind, isGone }: Slot, features: readonly string[]): string[] => {
  const sign = isGone ? '-' : '+';
  return features.flatMap((feature) => [`${sign}${name} ${feature}`, `${sign}${kind} ${feature}`]);
};

/** What speaks for an option: its look, and the words around it. */
function featuresOf({ words, standing, text }: Said, option: Option): string[] {
  const { first, last, values, slot } = option;
  const isQuoted = QUOTE.test(words[first - 1]?.text ?? '') && QUOTE.test(words[last + 1]?.text ?? '');
  const [left, right] = isQuoted ? [first - 2, last + 2] : [first - 1, last + 1];
  const stem = (index: number): string => words[index]?.stem ?? (index < 0 ? '^' : '$');
  const word = (index: number): string => words[index]?.text.toLowerCase() ?? (index < 0 ? '^' : '$');
  const look = (index: number): string => words[index]?.look ?? '';
  const old = standing[slot.name]?.toLowerCase().split(/[,|]/);
  const own = isFree(slot.kind)
    ? `${look(first)} ${last > first ? look(last) : ''} ${Math.min(last - first, 4)}`
    : `${values.length > 1} ${slot.kind === 'pages' ? look(first) : ''}`;
  const features = [
    `own ${own}`,
    `quoted ${isQuoted}`,
    `${word(left)} <`,
    `${word(left - 1)} ${word(left)} <`,
    `${word(left - 2)} ${word(left - 1)} ${word(left)} <`,
    `> ${word(right)}`,
    `> ${word(right)} ${word(right + 1)}`,
    `${word(left)} _ ${word(right)}`,
    `${word(left)} < ${own}`,
    `> ${word(right)} ${own}`,
    `alone ${left < 0 && right >= words.length}`,
    `old ${old ? values.some((value) => old.includes(value.toLowerCase())) : 'none'}`,
  ];
  for (let distance = 0; distance < 12; distance += 1) {
    const nearness = distance < 2 ? 'near' : distance < 5 ? 'by' : 'far';
    if (left - distance >= 0) features.push(`${nearness} ${stem(left - distance)} <`);
    if (right + distance < words.length && distance < 8) features.push(`> ${stem(right + distance)} ${nearness}`);
  }
  if (slot.kind !== 'code') features.push(`first ${word(first)}`, `last ${word(last)}`);
  if (isFree(slot.kind)) {
    const inner = words.slice(first, last + 1);
    const plain = inner.filter((each) => /^\p{Ll}/u.test(each.text)).length;
    const isName = (index: number): boolean => /^\p{Lu}/u.test(words[index]?.text ?? '');
    features.push(
      `plain ${Math.min(plain, 4)} of ${Math.min(inner.length, 6)}`,
      `goes on ${isName(left)} ${isName(first)} ${isName(right)} ${isQuoted}`,
      `beside ${look(left)} ${look(right)}`,
      `comma ${inner.some((each) => each.text === ',')}`,
      ...inner.flatMap((each) => (/^a\D*3$/.test(each.look) ? `with ${each.text}` : [])),
    );
  }
  if (slot.kind === 'code') {
    const value = text.slice(words[first]?.start, words[last]?.end);
    const signs = [/\p{L}/u, /\d/, /[^\p{L}\d\s.]/u, /\p{Ll}.*\p{Lu}/u]
      .map((sign) => Number(sign.test(value)))
      .join('');
    features.push(`signs ${signs}`, `signs ${signs} ${word(left)}`, `length ${Math.min(value.length, 14)}`);
  }
  return named(slot, features);
}

/** "Anna, Ben and Mia": how an option goes on from the value before it. */
function linkOf({ words }: Said, { first, slot }: Option, before: Option | undefined): string[] {
  const between = before && words.slice(before.last + 1, first).slice(0, 4);
  return named(slot, [`after ${before?.slot.name ?? ''} ${between?.map((each) => each.text).join(' ') ?? '^'}`]);
}

/** What speaks for there being no value, or no more. */
function featuresOfNone({ words, standing }: Said, slots: readonly Slot[], before: Option | undefined): string[] {
  const sign = before ? 'more' : 'any';
  const stems = new Set(words.slice(before ? before.last + 1 : 0).map((word) => word.stem));
  const beside = Object.keys(standing).map((name) => `beside ${name}`);
  const features = ['', ...beside, ...stems].map((feature) => `no ${sign} ${feature}`);
  const step = slots[0]?.name.split(' ')[0] ?? '';
  return features.flatMap((feature) => [`${step} ${feature}`, `${slots[0]?.kind ?? ''} ${feature}`]);
}

/** Too little hidden does more harm than too much. */
const CAUTION = 0.5;
/** Nobody types more values in one message. */
const MOST = 20;

/** Learns where in a text the values of settings stand, and what each is for. */
export class Places {
  readonly #chooser: Chooser;
  readonly #choices: Choice[] = [];
  readonly #own = new WeakMap<Option, Int32Array>();

  constructor(weights?: ReadonlyMap<string, number>) {
    this.#chooser = new Chooser(weights);
  }

  /** Adds an example: what the text gives to a step's slots. */
  add(said: Said, slots: readonly Slot[], given: readonly (readonly [value: string, slot: Slot])[]): void {
    const isIt = ({ first, last, slot }: Option): boolean =>
      given.some(
        ([value, own]) => own === slot && said.text.slice(said.words[first]?.start, said.words[last]?.end) === value,
      );
    for (const group of groupsOf(optionsIn(said, slots))) {
      const wanted = group.filter(isIt).sort((a, b) => a.first - b.first);
      let left = group;
      let before: Option | undefined;
      for (const next of [...wanted, undefined]) {
        if (left.length === 0 || (next && !left.includes(next))) break;
        const every = Math.ceil(left.length / SAMPLE);
        const isNear = (option: Option): boolean => next !== undefined && isOver(option, next);
        const options = left.filter((option, index) => index % every === 0 || isNear(option));
        this.#choices.push({
          options: this.#numbersOf(said, slots, options, before, true),
          right: next ? options.indexOf(next) : options.length,
          counts: options.map((option) => (isNear(option) ? 1 : every)),
        });
        if (next) left = leftAfter(next, left);
        before = next;
      }
    }
  }

  learn(): ReadonlyMap<string, number> {
    this.#chooser.learn(this.#choices);
    return this.#chooser.learned;
  }

  /** The values that a text gives, and how likely it is that these are meant, and no others. */
  read(said: Said, slots: readonly Slot[]): { readonly found: readonly Found[]; readonly chance: number } {
    const found: Found[] = [];
    let chance = 1;
    for (const group of groupsOf(optionsIn(said, slots))) {
      let left = group;
      let before: Option | undefined;
      while (left.length > 0 && found.length < MOST) {
        const chances = this.#chooser.chancesOf(this.#numbersOf(said, slots, left, before, false));
        const none = (chances.pop() ?? 0) * (isHidden(left) ? CAUTION : 1);
        const [next, own] = nextOf(left, chances, none);
        chance *= own;
        before = next;
        if (!before) break;
        const { slot, values, first, last } = before;
        found.push({ slot, values, start: said.words[first]?.start ?? 0, end: said.words[last]?.end ?? 0 });
        left = leftAfter(before, left);
      }
    }
    return { found, chance };
  }

  /** The last of them stands for none. */
  #numbersOf(
    said: Said,
    slots: readonly Slot[],
    options: readonly Option[],
    before: Option | undefined,
    isLearning: boolean,
  ): Int32Array[] {
    return [
      ...options.map((option) =>
        joined(
          this.#ownNumbersOf(said, option, isLearning),
          this.#chooser.numbersOf(linkOf(said, option, before), isLearning),
        ),
      ),
      this.#chooser.numbersOf(featuresOfNone(said, slots, before), isLearning),
    ];
  }

  /** Computed once for each option, since a long text has thousands. */
  #ownNumbersOf(said: Said, option: Option, isLearning: boolean): Int32Array {
    const known = this.#own.get(option);
    if (known) return known;
    const numbers = this.#chooser.numbersOf(featuresOf(said, option), isLearning);
    this.#own.set(option, numbers);
    return numbers;
  }
}

function joined(one: Int32Array, other: Int32Array): Int32Array {
  const all = new Int32Array(one.length + other.length);
  all.set(one);
  all.set(other, one.length);
  return all;
}

const optionsIn = ({ text, words }: Said, slots: readonly Slot[]): Option[] =>
  slots.flatMap((slot) => candidatesIn(text, words, slot.kind).map((candidate) => ({ ...candidate, slot })));

/** Kinds of information are named to be hidden. */
const isHidden = (options: readonly Option[]): boolean => options[0]?.slot.kind === 'data';

/** One word can mean some kinds, such as all that lead to an account. */
const MOST_KINDS = 6;
/** "Names, birthdays and phone numbers": whether each is meant has little to do with the others. */
function groupsOf(options: readonly Option[]): readonly (readonly Option[])[] {
  if (!isHidden(options)) return [options];
  // "Everything personal" names no kind.
  const kinds = options.filter(({ values }) => values.length < MOST_KINDS);
  const places = [...new Set(kinds.map(({ first }) => first))];
  return places.map((place) => kinds.filter(({ first }) => first === place));
}

/** Values stand one after the other, and a setting that is no list takes one. */
const leftAfter = (next: Option, options: readonly Option[]): Option[] =>
  options.filter(({ first, slot }) => first > next.last && (slot.isList || slot !== next.slot));

/** So likely beside a clearer value that follows it, a value is meant as well. */
const SOONER = 0.4;
/** The value that comes next, or none, and how likely that is. */
function nextOf(options: readonly Option[], chances: readonly number[], none: number): [Option | undefined, number] {
  const most = Math.max(...chances);
  const clearest = options[chances.indexOf(most)];
  if (!clearest || none > most) return [undefined, none];
  // "Title Report, author Tim": the title would be lost behind the author.
  const isSooner = ({ last, slot }: Option): boolean => isFree(slot.kind) && last < clearest.first;
  const sooner = options.map((option, at) => (isSooner(option) ? (chances[at] ?? 0) : 0));
  const soonest = Math.max(...sooner);
  return soonest > SOONER * most ? [options[sooner.indexOf(soonest)], soonest + most] : [clearest, most];
}
