import type { Found, Slot } from '../meaning/values';
import { slotsOf } from '../meaning/standing';
import { OTHER_PAGES_GO, SAME_LENGTH } from '../notes';
import { howManyPages } from '../questions';
import { keepsRest, letsOthersGo, onlyIn } from '../reading/manner';
import { cutsIn, endIn, exceptedIn, lengthIn, sizeIn } from '../reading/page-numbers';
import type { StepRow, Values } from '../steps';
import type { Editing } from './editing';

const isPage = ({ slot }: Found): boolean => slot.kind === 'pages' && !slot.isGone;
const isLast = ({ slot, values }: Found): boolean => slot.kind === 'pages' && Number(values[0]) < 0;
/** Steps know pages by their numbers alone: the last one, or all but the first, follow from how many there are. */
export function withNumbers(
  editing: Editing,
  row: StepRow,
  read: readonly Found[],
  standing: Values,
): readonly Found[] {
  const { text } = editing.message;
  const slot = slotsOf(row, {}).find(({ kind }) => kind === 'pages');
  if (!slot) return read;
  const stands = Boolean(standing[slot.name.slice(row.id.length + 1)]);
  const found = read.flatMap((each) => {
    if (!isLast(each)) return each;
    if (each.slot.isGone && !stands) return [];
    // "The last 2 pages" are more than the last.
    const several = endIn(text.slice(each.start)).map(String);
    return several.length > 0 ? { ...each, values: several } : each;
  });
  const isOpen = !found.some(isPage);
  const excepted = isOpen ? exceptedIn(text) : [];
  const end = isOpen ? endIn(text).filter((page) => !excepted.includes(page)) : [];
  const isAllBut = excepted.length > 0 && end.length === 0 && !stands;
  // "Delete the photos, but keep the first page" means no others.
  if (isAllBut && row.id === 'delete-pages') editing.mustShow = true;
  const last = [...excepted, ...end, ...found.filter(isLast).flatMap(({ values }) => values.map(Number))].filter(
    (page) => page < 0,
  );
  const length = last.length > 0 || isAllBut ? lengthIn(text) : Infinity;
  if (length !== Infinity) useWords(editing, slot);
  if (!length || length <= last.length) {
    askForLength(editing, row, Math.max(1, last.length), length);
    return found.filter((each) => !isLast(each));
  }
  const numbersOf = (pages: readonly number[]): string[] =>
    pages
      .map((page) => (page < 0 ? length + page : page))
      .filter((page) => page >= 0)
      .map(String);
  const gone = numbersOf(excepted);
  const given = isAllBut ? numbersOf([...Array(length).keys()]).filter((page) => !gone.includes(page)) : numbersOf(end);
  const place = { start: 0, end: 0 };
  return [
    ...found.map((each) => (isLast(each) ? { ...each, values: numbersOf(each.values.map(Number)) } : each)),
    ...(given.length > 0 ? [{ slot, values: given, ...place }] : []),
    ...(gone.length > 0 && !isAllBut ? [{ slot: { ...slot, isGone: true }, values: gone, ...place }] : []),
  ];
}

/** Where documents are cut into parts that leave no page out. */
export function cutsFor(editing: Editing, row: StepRow, found: readonly Found[]): string | undefined {
  const { text, settled } = editing.message;
  const size = sizeIn(text);
  // "One file per letter" names no page.
  const isOne = ({ start, end }: Found): boolean =>
    /^(?:1|one)$/i.test(text.slice(start, end)) && !/\bpage 1$/i.test(text.slice(0, end));
  // "Every scan has 3 pages, the invoice is on page 1" says where to cut.
  const isBySize = size !== undefined && found.every(isOne);
  const named = [...new Set(found.filter(isPage).flatMap(({ values }) => values.map(Number)))];
  if (!isBySize && (named.length === 0 || !keepsRest(text))) return undefined;
  for (const slot of slotsOf(row, {})) useWords(editing, slot);
  const least = isBySize ? size : Math.max(...named) + 1;
  // "Each letter is 2 pages" says nothing yet of the file that they are in.
  const isAnswered = settled.includes(howManyPages(1).question);
  const length = isBySize && !isAnswered ? undefined : lengthIn(text);
  const cuts = isBySize ? cutsIn(text, size) : length ? [named.join(), restOf(named, length).join()] : [];
  if (cuts.length < 2 || cuts.includes('')) askForLength(editing, row, least, length, isBySize);
  // Pages beyond these would come into none of the new files.
  editing.mustShow = true;
  return cuts.join('|');
}

/** Whoever has named some pages sees first that the others go, unless that was said. */
export function tellOfOthers(editing: Editing, files: string): void {
  const { text, settled } = editing.message;
  const pages = files.split(/[,|]/);
  const isAll = files.includes('|') && pages.every((page, index) => Number(page) === index);
  editing.told.push(OTHER_PAGES_GO);
  if ((!isAll || settled.length > 0) && onlyIn(text) === undefined && !letsOthersGo(text)) editing.mustShow = true;
}

const restOf = (pages: readonly number[], length: number): number[] =>
  [...Array(length).keys()].filter((page) => !pages.includes(page));

/** Whoever can't say it has files of different lengths. */
function askForLength(editing: Editing, { id }: StepRow, size: number, length?: number, isCut = false): void {
  const { settled } = editing.message;
  const question = [false, true]
    .map((isAgain) => howManyPages(size, isCut, isAgain))
    .find((each) => !settled.includes(each.question));
  if (length !== 0 && question) {
    editing.ask(question);
    return;
  }
  editing.leftOut.add(id);
  editing.told.push(SAME_LENGTH);
  editing.mustShow = true;
}

/** All that says which pages are meant, and how many there are, is heard. */
function useWords({ message: { text }, used }: Editing, slot: Slot): void {
  for (const { 0: words, index } of text.matchAll(
    /\b(?:pages?|first|last|cover|between \d+|(?:one|an?) (?:file|pdf|document)|\d+ \p{L}+s)\b/giu,
  ))
    used.push({ slot, values: [], start: index, end: index + words.length });
}
