import { replaceUnquoted, unquoted } from './unquoted';
import type { ParameterValues } from './workflow';
import { isPasswordName } from './workflow';

/** Shorter passwords are removed only where they stand as whole words, or hardly a word would be left. */
const MIN_PART_OF_WORD = 4;

/** Whether the main process couldn't open a stored password yet. It goes back as it is. */
export const isLockedPassword = (value: string): boolean => /^orvend-(sealed|boxed)-1:/.test(value);

/** Steps with the passwords that were opened since, by what stood in their place; the same steps when there are none. */
export function withOpenedPasswords<Step extends { readonly parameterValues: ParameterValues }>(
  steps: readonly Step[],
  opened: ReadonlyMap<string, string>,
): readonly Step[] {
  const isOpened = ({ parameterValues }: Step) => Object.values(parameterValues).some((value) => opened.has(value));
  if (!steps.some(isOpened)) return steps;
  return steps.map((step) => {
    const values = Object.entries(step.parameterValues).map(
      ([name, value]) => [name, opened.get(value) ?? value] as const,
    );
    return isOpened(step) ? { ...step, parameterValues: Object.fromEntries(values) } : step;
  });
}

/** The values of all password settings in whatever is given, such as tool calls and the steps of workflows. */
export function findPasswords(value: unknown): Set<string> {
  const found = new Set<string>();
  JSON.stringify(value, (key, member: unknown) => {
    if (typeof member === 'string' && member.trim() && isPasswordName(key)) found.add(member);
    return member;
  });
  return found;
}

/** What takes these passwords out of a text, however it quotes them. */
export function passwordRemover(passwords: ReadonlySet<string>, standIn = ''): (text: string) => string {
  // A password may itself look like something quoted.
  const plain = [...passwords].map(unquoted);
  return (text) => {
    const said = unquoted(text);
    // A pattern for thousands takes half a second to build, and hardly a text has any of them.
    const near = plain.filter((password) => said.includes(password.slice(0, leastOf(password))));
    return near.length === 0 ? text : replaceUnquoted(text, patternOf(near), standIn);
  };
}

function patternOf(passwords: readonly string[]): RegExp {
  // A password may begin with another one.
  const longestFirst = passwords.toSorted((a, b) => b.length - a.length);
  // The cut may also have taken a letter's accent alone.
  const spellings = new Set(longestFirst.flatMap((password) => [password, password.normalize('NFD')]));
  const cut = [...spellings].flatMap(beginningsOf).map((part) => `${escape(part)}${CUT}`);
  return new RegExp([...longestFirst.map(patternOfOne), ...cut].join('|'), 'gu');
}

/** How much of a password gives something away. */
const leastOf = ({ length }: string): number => Math.max(MIN_PART_OF_WORD, Math.ceil(length / 2));

/** Where a text was shortened, perhaps within a quoted sign. */
const CUT = String.raw`(?:(?:%\w{0,2})+|&#?\w*|\\\w*)?(?=[.…]*$|…|\.{3})`;

/** A text that was shortened may end within a password, and others quote such a text. */
const beginningsOf = (password: string): string[] =>
  Array.from({ length: Math.max(0, password.length - leastOf(password)) }, (_, i) => password.slice(0, -i - 1));

function patternOfOne(password: string): string {
  const escaped = escape(password);
  return password.length < MIN_PART_OF_WORD ? `(?<![\\p{L}\\p{N}_])${escaped}(?![\\p{L}\\p{N}_])` : escaped;
}

const escape = (text: string): string => text.replace(/[$()*+./?[\\\]^{|}]/g, '\\$&');
