import type { Found } from '../meaning/values';
import { isException, pagesIn, rangesOf } from '../reading/page-numbers';
import type { StepRow, Values } from '../steps';

/** Between the parts of a list; several pages make one file. */
const jointOf = ({ id }: StepRow): string => (id === 'split-pdf' ? '|' : ',');

/** What is known of a change beside the values themselves. */
export interface Manner {
  /** The old values of a list go, unless they were named. */
  readonly isInstead: boolean;
  /** "1 and 2 belong together", or "page 4 as well" for the only file: all pages make one. */
  readonly isTogether: boolean;
}

/** What the words around page numbers make of them. */
export function withPhrases(found: readonly Found[], text: string): Found[] {
  /** "First turn them upside down" */
  const isOrder = ({ start, end }: Found): boolean =>
    /^first$/i.test(text.slice(start, end)) &&
    !/\b(?:the|every|each) $/i.test(text.slice(0, start)) &&
    !/^ (?:\w+ )?(?:pages?|ones?|sheets?|sides?)\b/i.test(text.slice(end));
  /** "Each page as PNG 4 insta" */
  const isWord = ({ start, end }: Found): boolean =>
    /^\d$/.test(text.slice(start, end)) &&
    /\b(?:each|every|all) (?:\w+ )?pages?\b/i.test(text) &&
    !/\bp(?:ages?|\.)? ?$/i.test(text.slice(0, start));
  return found.flatMap((each) => {
    if (each.slot.kind !== 'pages') return each;
    const before = text.slice(0, each.start);
    const isGone = each.slot.isGone || isException(before, text.slice(each.end));
    return isOrder(each) || (isWord(each) && !isGone) ? [] : { ...each, slot: { ...each.slot, isGone } };
  });
}

/** "Duna can stay" means "Duna Kft". */
const hasWords = (value: string, part: string): boolean =>
  ` ${value.toLowerCase()} `.includes(` ${part.toLowerCase()} `);

/** A step's settings after a text has given them values, or taken some away. */
export function settingsFrom(row: StepRow, found: readonly Found[], standing: Values, manner: Manner): Values {
  const names = [...new Set(found.map(({ slot }) => slot.name))];
  return Object.fromEntries(
    names.map((name) => {
      const setting = name.slice(row.id.length + 1);
      const own = found.filter(({ slot }) => slot.name === name);
      const [given, gone] = [false, true].map((isGone) => own.filter(({ slot }) => slot.isGone === isGone));
      const parts = given?.map(({ values }) => values) ?? [];
      if (!row.lists?.includes(setting)) return [setting, parts[0]?.[0] ?? ''];
      const taken = gone?.flatMap(({ values }) => values) ?? [];
      return [setting, listFrom(row, setting, parts, taken, standing[setting] ?? '', manner)];
    }),
  );
}

function listFrom(
  row: StepRow,
  setting: string,
  parts: readonly (readonly string[])[],
  taken: readonly string[],
  standing: string,
  { isInstead, isTogether }: Manner,
): string {
  if (setting === 'pageRange') {
    const old = standing && !isInstead ? pagesIn(standing) : [];
    const pages = [...new Set([...old, ...parts.flat()])].filter((page) => !taken.includes(page));
    return rangesOf(pages.sort((a, b) => Number(a) - Number(b)));
  }
  const joint = jointOf(row);
  const old = standing && !isInstead ? standing.split(joint) : [];
  if (row.id !== 'split-pdf')
    return [...new Set([...old, ...parts.flat()])]
      .filter((value) => !taken.some((each) => hasWords(value, each)))
      .join(joint);
  const [first = '', second] = old;
  const only = second === undefined && first ? first.split(',') : [];
  // "Pages 2 and 3" aren't also page 2.
  const isWhole = (part: readonly string[]): boolean =>
    !parts.some((other) => other.length > part.length && part.every((page) => other.includes(page)));
  const files = isTogether && parts.length > 0 ? [[...new Set([...only, ...parts.flat()])]] : parts.filter(isWhole);
  // Pages leave the files that they were in.
  const moved = [...taken, ...files.flat()];
  const left = old.map((file) => file.split(',').filter((page) => !moved.includes(page)));
  const all = [...left, ...files].filter((file) => file.length > 0);
  return (old.length > 0 ? all.sort(([a], [b]) => Number(a) - Number(b)) : all)
    .map((file) => file.join(','))
    .join(joint);
}
