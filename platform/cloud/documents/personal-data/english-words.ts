import { readFile } from 'node:fs/promises';
import { missingPackage } from '../programs';

/** Debian's “hunspell-en-us”; each line is a word, most with marks behind a slash. */
const DICTIONARY = '/usr/share/hunspell/en_US.dic';

/** What a word may begin with, by its marks: “device” stands there as “vice”. */
const PREFIXES: Readonly<Record<string, string>> = { A: 're', I: 'in', U: 'un', C: 'de', E: 'dis', F: 'con', K: 'pro' };

const ENDINGS: readonly (readonly [ending: RegExp, instead: string])[] = [
  [/(?:'s|s|es|ed|d|ing|er|ers|ly|r|rs)$/, ''],
  [/(?:ies|ied|ier|ily)$/, 'y'],
  [/(?:ing|ers|es|al|ally)$/, 'e'],
  [/(.)\1(?:ed|ing|er|ers)$/, '$1'],
];

function wordsOf(line: string): string[] {
  const [word = '', marks = ''] = line.split('/');
  return [word, ...Array.from(marks, (mark) => PREFIXES[mark]).flatMap((prefix) => (prefix ? [prefix + word] : []))];
}

/** Tells names from words. */
export class EnglishWords {
  /** As the dictionary writes them: places and well-known names with a capital letter. */
  readonly #words: ReadonlySet<string>;

  constructor(dictionary: string) {
    this.#words = new Set(dictionary.split('\n').flatMap(wordsOf));
  }

  static async load(): Promise<EnglishWords> {
    const dictionary = await readFile(DICTIONARY, 'utf8').catch(() => undefined);
    // Without it names would be missed, and stay in documents that are shared.
    if (dictionary === undefined)
      throw missingPackage('Names can’t be told from words on this machine.', 'hunspell-en-us');
    return new EnglishWords(dictionary);
  }

  /** A usual word, such as stands in a sentence in small letters. */
  has(word: string): boolean {
    const words = this.#words;
    const small = word.toLowerCase().replaceAll('’', "'");
    return (
      words.has(small) ||
      ENDINGS.some(([ending, instead]) => ending.test(small) && words.has(small.replace(ending, instead)))
    );
  }

  /** A place, a month, a company or a name that many have. */
  hasName(name: string): boolean {
    return this.#words.has(name);
  }

  knows(word: string): boolean {
    return this.has(word) || this.hasName(word);
  }

  /** Whether the dictionary knows most words of the text. */
  isEnglish(text: string): boolean {
    const words = text.match(/(?<!\p{L})\p{Ll}{3,}(?!\p{L})/gu) ?? [];
    return words.filter((word) => this.has(word)).length >= words.length * 0.8;
  }
}
