import { rowOf } from '../steps';
import type { Word } from '../reading/words';
import { idsIn } from './standing';
import type { Standing } from './standing';

/** Stands for words of which nothing is known. */
export const UNKNOWN = '';

/** Its parts tell a word that is new or mistyped: "<scan", "cann", "anned". */
const partsOf = (word: string): string[] =>
  [3, 4].flatMap((length) =>
    Array.from({ length: Math.max(0, word.length - length + 1) }, (_, at) => word.slice(at, at + length)),
  );

/** "Aa" for "Mia", "A-0" for "ZK-2024": names and passwords have few letters in common. */
const looksOf = (word: string): string =>
  word
    .replace(/\p{Lu}+/gu, 'A')
    .replace(/\p{Ll}+/gu, 'a')
    .replace(/\d+/g, '0')
    .slice(0, 5);

/** What the net sees of a word: itself, its letters, and how it is written. */
export function piecesOf(word: string): string[] {
  const plain = word.toLowerCase().replace(/['’]/g, '').replace(/\d/g, '#');
  return [`=${plain}`, looksOf(word), ...(/\p{L}/u.test(plain) ? partsOf(`<${plain}>`) : [])];
}

/** What it sees of a step that stands: its kind, which settings it has, and the values that people choose. */
function piecesOfStep(id: string, standing: Standing): string[] {
  const settings = Object.entries(standing).filter(([name]) => name.startsWith(`${id} `));
  const chosen = settings.filter(([name]) => name === `${id} ${rowOf(id)?.chooses}`);
  return [id, ...settings.map(([name]) => name), ...chosen.map((setting) => setting.join('='))];
}

/** The steps that stand, and a border to the words that follow. */
export const piecesOfSteps = (standing: Standing): string[][] => [
  ...idsIn(standing).map((id) => piecesOfStep(id, standing)),
  ['no more steps'],
];

/** All that the net reads: first the steps, then the words. */
export const piecesIn = (words: readonly Word[], standing: Standing): string[][] => [
  ...piecesOfSteps(standing),
  ...words.map(({ text }) => piecesOf(text)),
];
