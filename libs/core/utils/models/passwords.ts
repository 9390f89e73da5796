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
  if (passwords.size === 0) return (text) => text;
  const pattern = patternOf(passwords);
  return (text) => text.replace(pattern, () => standIn);
}

function patternOf(passwords: ReadonlySet<string>): RegExp {
  const spellings = new Set([...passwords].flatMap(spellingsOf));
  // A password may begin with another one.
  const longestFirst = [...spellings].sort((a, b) => b.length - a.length);
  const cut = longestFirst.flatMap(beginningsOf).map((part) => `${escape(part)}(?=[.…]*$)`);
  return new RegExp([...longestFirst.map(patternOfOne), ...cut].join('|'), 'gu');
}

/** A text that was shortened may end within a password; less than half of one gives nothing away. */
const beginningsOf = (password: string): string[] => {
  const shortest = Math.max(MIN_PART_OF_WORD, Math.ceil(password.length / 2));
  return Array.from({ length: Math.max(0, password.length - shortest) }, (_, i) => password.slice(0, -i - 1));
};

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
