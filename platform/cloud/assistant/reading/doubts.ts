import nlp from 'compromise';
import type { Part } from '../parts';
import type { Clause, Word } from './clauses';
import { FORMAT_NAMES } from './vocabulary';

export interface Doubt {
  /** As it was typed. */
  readonly said: string;
  /** It asks for something to be done. */
  readonly isDeed: boolean;
}

/** Words that narrow down what is meant: beside them, everything matters. */
const NARROWING = /^(?:only|just|against|except|but|not|without|unless|until)$/i;
/** These say little about what should happen, and others beside them say it all. */
const GENERIC =
  /^(?:want|need|make|get|create|add|take|use|put|keep|let|give|have|first|last|only|just|happen|start|change|result|show|see|find|look|read|readable|appear|visible|say|try|must|wait|move|stay|sort|call|name|rename|save|word)s?$/i;
/** Such words speak of destinations and reasons as often as of settings. */
const OFTEN_ASIDE = ['name', 'size', 'limit', 'file', 'quality', 'conformance', 'level', 'place', 'whole'];
/** Values that say what is meant, but not what should happen to it. */
const NAMING = ['data', 'name', 'text', 'words', 'pages'];
/** What a step could take, if only there were a value. */
const UNFINISHED = /^(?:subject|title|author|keywords?|language|margins?)$/i;
const SECRET = /pass|\bpw\b|code|\bpin\b|lock|protect|encrypt/i;

/** Whether a word says what else somebody means, "called" but neither "add" nor "yes". */
export const says = ({ text, term, weight }: Word): boolean =>
  weight === 'full' &&
  !term &&
  !GENERIC.test(text) &&
  !/^(?:yes|no|not|also|forgot|forgotten|missing|missed)$/i.test(text);

/** "But the cover" excepts it, "but the cover is blue" tells something. */
export const isExcepting = ({ clause, understood }: Part): boolean =>
  clause.joint === 'except' || (clause.joint === 'but' && understood.length === 0 && !VERB.test(clause.text));
export const VERB =
  /\b(?:is|are|was|were|has|have|had|must|should|can|may|will|do|does|did|needs?|wants?|goes|gets?|comes?|please|(?:that|it|they|there|he|she)['’]?(?:s|re))\b/;

/**
 * The part of a clause that matters and that nothing was made of, as it was typed. `isListed` tells that the clause
 * names what shall go, where every word counts.
 */
export function doubtIn(part: Part, isListed: boolean, used: ReadonlySet<Word>, text: string): Doubt | undefined {
  const { clause, edits, steps } = part;
  const { joint, words } = clause;
  const { verbs, things } = sortedOut(clause);
  const isExcept = isExcepting(part);
  const isKeeping = edits.some(({ edit }) => edit === 'keep');
  // "Turn the photos into a PDF": what became of the photos explains the verb.
  const isDone =
    steps.length > 0 ||
    words.some((word) => used.has(word) && word.weight === 'full' && !NAMING.includes(word.term?.kind ?? ''));
  const isAbout = steps.length > 0 || words.some((word) => used.has(word) && word.term);
  // "The floor plan, that's page 6"
  const told = words.findLastIndex(({ meaning }, at) => meaning === 'be' && words[at + 1]?.term?.kind === 'pages');
  const matters = (word: Word, position: number): boolean => {
    if (used.has(word) || position < told || word.weight === 'none' || word.term?.kind === 'aside' || joint === 'so')
      return false;
    const before = words.slice(0, position).findLast((other) => other.weight !== 'none' || NARROWING.test(other.text));
    const isNarrowed =
      isExcept ||
      ((isAbout || /^(?:only|not) (?:for|in|on|from)\b/.test(clause.text)) &&
        before !== undefined &&
        NARROWING.test(before.text));
    if (word.term) return isNarrowed || !OFTEN_ASIDE.includes(word.term.kind);
    if (joint === 'before' || joint === 'after' || GENERIC.test(word.text)) return false;
    if (word.weight === 'some') return isNarrowed || (isKeeping && isAbout);
    return (
      (UNFINISHED.test(word.text) &&
        !isAbout &&
        ![...used].some(({ term }) => word.text.toLowerCase() === term?.kind)) ||
      (verbs.has(word) && !isDone) ||
      isNarrowed ||
      isKeeping ||
      (isListed &&
        position > (steps[0]?.at[0] ?? -1) &&
        things.has(word) &&
        // "The owner's address"
        !words[position + 1]?.term &&
        !isPlace(words, position))
    );
  };
  const open = words.filter(matters);
  const [first, last] = [open[0], open.at(-1)];
  if (!first || !last) return undefined;
  // A verb says little without what follows it.
  const said = text.slice(first.start, verbs.has(last) ? words.at(-1)?.end : last.end);
  // Such a part may be a password, which an answer must not repeat.
  const isSecret = SECRET.test(clause.text) && /[^\p{L}\s'’]/u.test(said);
  return {
    said: isSecret ? 'what stands beside the password' : `“${said}”`,
    isDeed: !isSecret && !clause.asks && verbs.has(first),
  };
}

/** "In the witness statements", "for the summer fair". */
const isPlace = (words: readonly Word[], position: number): boolean =>
  words
    .slice(Math.max(0, position - 4), position)
    .some(({ text }) => /^(?:in|on|from|for|at|to|by|of|with)$/i.test(text));

const FORMATS = new Set(FORMAT_NAMES.split(' '));
const ASKING = /^(?:can|could|will|would|should|shall|may|do|does|did|if)$/i;

/** "Redact the judgment" names a document, "hide the salary" what has to go. */
const ON_DOCUMENTS = /\b(?:anonymi|redact|censor)/;

/** Verbs that ask for something, as in "please sort them" but not in "my son scanned them", and what may be things. */
function sortedOut({ joint, words }: Clause): { verbs: ReadonlySet<Word>; things: ReadonlySet<Word> } {
  const said = words.map(({ text }) => text.replace(/[.!?]/g, '')).join(' ');
  const sentences = nlp(said).json({ terms: { tags: true } }) as { terms: { tags: string[] }[] }[];
  const tags = sentences.flatMap(({ terms }) => terms.map((term) => term.tags));
  const [verbs, things] = [new Set<Word>(), new Set<Word>()];
  let position = 0;
  let hasSubject = false;
  for (const [index, word] of words.entries()) {
    const own = tags[position] ?? [];
    position += word.text.split(/\s+/).length;
    // "They go to the printer" asks for nothing.
    const isTold =
      /^(?:i|we|they|he|she|it|who|that|have|has|had)$/i.test(words[index - 1]?.text ?? '') &&
      !ASKING.test(words[index - 2]?.text ?? '');
    // "The menu, the map"
    if (
      own.includes('Infinitive') &&
      !FORMATS.has(word.text.toLowerCase()) &&
      !hasSubject &&
      !isTold &&
      (joint !== 'and' || words.length > 1)
    )
      verbs.add(word);
    if (word.text.length > 2 && own.includes(ON_DOCUMENTS.test(said) ? 'Plural' : 'Noun')) things.add(word);
    hasSubject ||= word.weight !== 'none' && !GENERIC.test(word.text);
  }
  return { verbs, things };
}
