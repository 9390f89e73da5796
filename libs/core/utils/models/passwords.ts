import { isPasswordName } from './workflow';

/** Shorter passwords are removed only where they stand as whole words, or hardly a word would be left. */
const MIN_PART_OF_WORD = 4;

/** The values of all password settings in whatever is given, such as tool calls and the steps of workflows. */
export function findPasswords(value: unknown): Set<string> {
  const found = new Set<string>();
  JSON.stringify(value, (key, member: unknown) => {
    if (typeof member === 'string' && member.trim() && isPasswordName(key)) found.add(member);
    return member;
  });
  return found;
}

/** What takes these passwords out of a text. */
export function passwordRemover(passwords: ReadonlySet<string>, standIn = ''): (text: string) => string {
  const spellings = new Set([...passwords].flatMap(spellingsOf));
  return (text) => {
    // A pattern for thousands takes half a second to build, and hardly a text has any of them.
    const near = [...spellings].filter((spelling) => text.includes(spelling.slice(0, leastOf(spelling))));
    return near.length === 0 ? text : text.replace(patternOf(near), () => standIn);
  };
}

function patternOf(spellings: readonly string[]): RegExp {
  // A password may begin with another one.
  const longestFirst = spellings.toSorted((a, b) => b.length - a.length);
  const cut = longestFirst.flatMap(beginningsOf).map((part) => `${escape(part)}(?=[.…]*$)`);
  return new RegExp([...longestFirst.map(patternOfOne), ...cut].join('|'), 'gu');
}

/** How much of a password gives something away. */
const leastOf = ({ length }: string): number => Math.max(MIN_PART_OF_WORD, Math.ceil(length / 2));

/** A text that was shortened may end within a password. */
const beginningsOf = (password: string): string[] =>
  Array.from({ length: Math.max(0, password.length - leastOf(password)) }, (_, i) => password.slice(0, -i - 1));

/** As itself, in JSON and in an address. */
const spellingsOf = (password: string): string[] => [
  password,
  JSON.stringify(password).slice(1, -1),
  encodeURIComponent(password.replace(/\p{Surrogate}/gu, '\uFFFD')),
];

function patternOfOne(password: string): string {
  const escaped = escape(password);
  return password.length < MIN_PART_OF_WORD ? `(?<![\\p{L}\\p{N}_])${escaped}(?![\\p{L}\\p{N}_])` : escaped;
}

const escape = (text: string): string => text.replace(/[$()*+./?[\\\]^{|}]/g, '\\$&');
