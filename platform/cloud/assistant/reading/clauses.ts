import nlp from 'compromise';
import { readWord } from './senses';
import type { Sense } from './senses';
import { termsIn } from './terms';
import type { Term } from './terms';

export interface Word extends Sense {
  /** As it was typed. */
  readonly text: string;
  readonly start: number;
  readonly end: number;
  /** What the word, or several together, gives a step to work with. */
  readonly term?: Term;
}

/** How a clause hangs on what was said before it. */
export type Joint = 'next' | 'and' | 'or' | 'but' | 'so' | 'if' | 'before' | 'after' | 'instead' | 'except';

/** The part of a text that can hold one wish. */
export interface Clause {
  readonly joint: Joint;
  /** Whether a sentence begins with it. */
  readonly opens: boolean;
  /** Whether its sentence asks something, instead of asking for something. */
  readonly asks: boolean;
  readonly words: readonly Word[];
  /** In small letters. */
  readonly text: string;
}

const JOINTS: Readonly<Record<string, Joint>> = {
  and: 'and',
  plus: 'and',
  then: 'next',
  afterwards: 'next',
  but: 'but',
  or: 'or',
  nor: 'or',
  because: 'so',
  since: 'so',
  otherwise: 'so',
  if: 'if',
  when: 'if',
  whenever: 'if',
  while: 'if',
  unless: 'if',
  once: 'if',
  before: 'before',
  after: 'after',
  except: 'except',
  besides: 'except',
  excluding: 'except',
  'apart from': 'except',
  'other than': 'except',
  'instead of': 'instead',
  'rather than': 'instead',
  'so that': 'so',
};

const TOKEN =
  /\b(?:apart from|other than|instead of|rather than|so that|black and white|no[ -]one)\b|[\p{L}\p{N}]+(?:['’.@_/-][\p{L}\p{N}]+)*|(?<!\b(?:mrs?|ms|dr|prof|nr|no|str|st|ca|etc|approx|incl))\.(?=\s|$)|[!?\n](?=\s|$)|[,;:()–—&+>→]/giu;

/** "Can you merge them?" asks for it; "can it be undone" and "should I run it now" want to know. */
const REQUEST =
  /^(?:(?:dear \w+|hi|hey|hello|ok|okay|so|and|but|also|please|pls|now|then|there|thanks|thank you|great|perfect|super|cool)\W+)*(?:(?:can|could|would|will) (?:you|u|we|i (?:have|get)|they be)\b|(?:can|could) (?:it|this|that|they|these|those|(?:the|my|our) \w+) (?:(?:all|also|please|maybe|just) )*(?:be(?! undone)|become|go|have|get)\b|(?:would|do) you mind\b|would be\b|(?:an? )?(?:pdf|word|excel|png|jpe?g)s?\W*$)/i;
const QUESTION =
  /^(?:(?:hi|hey|ok|okay|so|and|but|wait|now|then|actually|um|hm+|thanks|thank you|great|perfect|super|cool)\W+)*(?:why|what|whats|when(?=.*\?)(?! (?:an?|the|new|my|i|you|we|they|it|something)\b)|where|who|how|which|is|are|was|were|does|did|do (?:i|you|we|they|\w+s)|has|have (?:i|you|we|they)|should(?! be)|shall|would|will|can|could|may|am)\b/i;

const wordOf = (text: string, start: number): Word => ({ text, start, end: start + text.length, ...readWord(text) });

/** "I want them as PDF/A, 3b?" is only unsure of a value. */
const WISH = /\b(?:want|need|please)/i;

const WORD_FILE = /^word (?:files?|docs?|documents?|format|version)\b/i;

/** Every word and every sign that separates, values as one word each. */
function wordsOf(text: string, hasPassword: boolean): Word[] {
  const terms = termsIn(text, hasPassword);
  const isFree = ({ index }: RegExpExecArray): boolean =>
    !terms.some(({ start, end }) => index >= start && index < end);
  const words = [...text.matchAll(TOKEN)].filter(isFree).map(({ 0: token, index }): Word => {
    const word = wordOf(token, index);
    // A Word file is no text.
    return WORD_FILE.test(text.slice(index)) ? { ...word, meaning: 'word' } : word;
  });
  const values = terms.map((term): Word => {
    const { kind, start, end } = term;
    return { text: text.slice(start, end), start, end, meaning: `@${kind}`, weight: 'full', term };
  });
  return [...words, ...values].sort((a, b) => a.start - b.start);
}

const isSign = ({ text, term }: Word): boolean => !term && /^\W$/.test(text);
const STOP = /^[.!?\n]$/;
/** "I'm new here, what does it do" */
const ASKS_NEXT =
  /^,\s*(?:and |so )?(?:(?:what|why|how|where|who) (?:is|are|does|do|did|can|could|should|much|many|long)|(?:is|does|did|do|can|could|will) (?:i|it|that|this|they|you|we))\b/i;

export function clausesOf(text: string, hasPassword = false): Clause[] {
  const clauses: Clause[] = [];
  let start = 0;
  let sentence: Word[] = [];
  for (const word of [...wordsOf(text, hasPassword), wordOf('.', text.length)]) {
    if (!isSign(word) || !(STOP.test(word.text) || ASKS_NEXT.test(text.slice(word.start)))) {
      sentence.push(word);
      continue;
    }
    const whole = text.slice(start, word.end).trimStart();
    const asks = !REQUEST.test(whole) && (QUESTION.test(whole) || (/\?\W*$/.test(whole) && !WISH.test(whole)));
    clauses.push(...(asks ? [questionOf(sentence)] : clausesIn(sentence)).filter(({ words }) => words.length > 0));
    start = word.end;
    sentence = [];
  }
  return clauses;
}

const LISTED = ['data', 'name', 'text', 'words'];
const isList = (words: readonly Word[]): boolean =>
  words.some(({ term }) => term) &&
  words.every(({ term, weight }) => (term ? LISTED.includes(term.kind) : weight === 'none'));
/** "Our client (Anna Berg) must not be in it": the signs of a bracket around mere values part nothing. */
function isApposition(sentence: readonly Word[], index: number): boolean {
  const start = sentence.findLastIndex(({ text }, at) => at <= index && text === '(');
  const end = sentence.findIndex(({ text }, at) => at >= index && text === ')');
  const inner = sentence.slice(start + 1, end);
  return (
    start !== -1 &&
    end > start + 1 &&
    inner.every((word) => isSign(word) || ['name', 'pages', 'text'].includes(word.term?.kind ?? ''))
  );
}
export const textOf = (words: readonly Word[]): string => words.map(({ text }) => text.toLowerCase()).join(' ');

function questionOf(sentence: readonly Word[]): Clause {
  const words = sentence.filter((word) => !isSign(word));
  return { joint: 'next', opens: true, asks: true, words, text: textOf(words) };
}

/** "When a scan arrives make it searchable", "before they go to the bank black out the names": no comma parts them. */
const beginsMain = (joint: Joint, words: readonly Word[], { meaning }: Word, after = ''): boolean =>
  ['if', 'before', 'after'].includes(joint) &&
  words.length > 1 &&
  DEEDS.has(meaning) &&
  OBJECT.test(after) &&
  !SUBJECT.test(words.at(-1)?.text.toLowerCase() ?? '') &&
  nlp(textOf(words)).has('#Verb');
const DEEDS = new Set('add convert lock make merge redact black remove rotate shrink split unlock'.split(' '));
const OBJECT = /^(?:it|them|out|the|all|every|my|our|these|this|those|their|everything|an?)$/;
/** A verb behind them is no wish. */
const SUBJECT = /^(?:i|you|we|they|he|she|it|who|that|to|not|can|could|must|should|will|would|do|does|did|have|has)$/;

function clausesIn(sentence: readonly Word[]): Clause[] {
  const clauses: Clause[] = [];
  let joint = 'next' as Joint;
  let words: Word[] = [];
  const close = (next: Joint): void => {
    if (words.length > 0) {
      clauses.push({ joint, opens: clauses.length === 0, asks: false, words, text: textOf(words) });
    }
    // "And then", "but before that": the last joint says most, and a comma nothing.
    if (words.length > 0 || next !== 'and') joint = next;
    words = [];
  };
  for (const [index, word] of sentence.entries()) {
    if (isSign(word) && isApposition(sentence, index)) continue;
    const plain = word.term ? '' : word.text.toLowerCase();
    const [before, after] = [words.at(-1), sentence[index + 1]].map((other) => other?.text.toLowerCase() ?? '');
    // "Phone numbers and addresses have to go"
    const isJoint = isSign(word) ? word.text === ',' : plain === 'and' || plain === 'or';
    if (isJoint && joint !== 'and' && isList(words) && words.at(-1)?.term) continue;
    if (isSign(word)) close('and');
    else if (plain === 'so' && /^(?:i|we|they|it|no|nobody|people|you|that|everyone)$/.test(after ?? '')) close('so');
    else if (
      plain === 'but' &&
      sentence[index + 1]?.meaning !== 'remove' &&
      /^(?:everything|anything|all|nothing|pages?)$/.test(before ?? '')
    )
      close('except');
    // "Merge them before."
    else if (plain === 'before' && words.length > 0 && (!sentence[index + 1] || isSign(sentence[index + 1] ?? word)))
      words.push({ ...word, meaning: 'first', weight: 'full' });
    else if (beginsMain(joint, words, word, after)) {
      close('and');
      words.push(word);
    } else if (JOINTS[plain] && !/^\d/.test(after ?? '') && !/^(?:named|called|look)$/.test(before ?? ''))
      close(JOINTS[plain]);
    else words.push(word);
  }
  close('next');
  return clauses;
}
