/*
 * Writes the one-line summary of a step from its stored settings. stepSummary wraps a known step
 * in a Reader, which trims values and finds option labels, and passes it to the entry of FACTS for
 * its block. Each entry returns its facts in order, with "" for one that has nothing to say; those
 * are dropped and the rest joined. Pages stored as indices count from 0 and are shown from 1,
 * while page ranges are already stored from 1.
 */
import type { ApiBlock, BlockId, WorkflowStep } from '@orvend/core-utils';
import { getFileName } from '@orvend/core-utils';
import { parseStrictInt } from '../local-engine/parse-values';
import { fromPageIndices, fromSplitRanges, tidyPageNumbers } from '../runner/pages/page-numbers';
import type { OpenedStep } from '../validation/opened-step';
import { isKnownStep } from '../validation/opened-step';
import { PDF_PROPERTIES } from '../validation/step-values';

/** What a step will do, in one line read back from its settings; "" while there is nothing to say. */
export function stepSummary(step: OpenedStep): string {
  // Has to come first: FACTS has entries for known block ids only, and the reader needs the block.
  if (!isKnownStep(step)) return '';
  // Dropping the empty facts keeps stray separators out. A rotation with the page "x" and the
  // amount "45" gives "45", not " · 45".
  return FACTS[step.block.id](readerOf(step)).filter(Boolean).join(' · ');
}

/** What people want of a profile, rather than its name. */
const OPTIMIZE_PROFILES: ReadonlyMap<string, string> = new Map([
  ['web', 'For the web'],
  ['print', 'For printing'],
  ['archive', 'For archiving'],
  ['minimal-file-size', 'Smallest file size'],
  ['mixed-raster-content', 'Scanned documents'],
]);

/** By the label of the catalogue's group. */
const PII_GROUP_WORDS: ReadonlyMap<string, string> = new Map([
  ['Personal Identity', 'names and dates'],
  ['Contact Details', 'contact details'],
  ['Financial', 'card numbers'],
  ['Government ID', 'government IDs'],
  ['UK IDs', 'UK IDs'],
  ['Canadian IDs', 'Canadian IDs'],
  ['Indian IDs', 'Indian IDs'],
  ['Vehicle & Network', 'vehicle and network IDs'],
  ['Credentials & Keys', 'credentials and keys'],
]);

/** How many kinds of thing a summary names. */
const MAX_LISTED = 2;

/** Reads one step's settings as its settings window shows them. */
interface Reader {
  /**
   * Gives access to what the settings alone don't hold, such as the groups of personal
   * information.
   */
  readonly block: ApiBlock;
  /** Without the white space around it; "" for a missing value. */
  readonly value: (name: string) => string;
  /** The entries of a list that is stored with commas. */
  readonly list: (name: string) => readonly string[];
  /** The label of a chosen option. */
  readonly option: (name: string, value?: string) => string;
}

/**
 * Trimming on every read makes a setting of nothing but spaces count as missing: a title of " "
 * beside the author "b" gives just "author".
 */
function readerOf({ block, parameterValues }: WorkflowStep): Reader {
  const value = (name: string) => parameterValues[name]?.trim() ?? '';
  return {
    block,
    value,
    // Blank entries vanish, since flatMap flattens the empty array to nothing. "print, copy,form"
    // gives three entries, and "" gives none rather than one empty one.
    list: (name) =>
      value(name)
        .split(',')
        .flatMap((entry) => entry.trim() || []),
    // The second argument is for one entry of a list, as with permissions; without it, the whole
    // stored value is looked up.
    option: (name, chosen = value(name)) => {
      const parameter = block.parameters.find((candidate) => candidate.name === name);
      // Labels stand at the same positions as their options. A value that isn't among the options
      // gets index -1, which has no label, so it is shown as stored: an amount of "45" stays "45".
      return parameter?.optionLabels?.[parameter.options?.indexOf(chosen) ?? -1] || chosen;
    },
  };
}

/** By block id: the facts in the order in which the settings window asks for them; empty ones are left out. */
const FACTS: Readonly<Record<BlockId, (step: Reader) => readonly string[]>> = {
  'import-data': ({ value }) => [fileName(value('dataSourcePath')), value('namingTemplate')],
  'optimize-pdf': ({ value, option }) => [OPTIMIZE_PROFILES.get(value('profile')) ?? option('profile')],
  'ocr-pdf': ({ option }) => [option('language')],
  'rotate-pdf': ({ value, option }) => [pageToRotate(value('page_index')), option('amount')],
  'delete-pages': ({ value }) => [pagesOr('', fromPageIndices(value('pageIndices')))],
  'split-pdf': ({ value }) => splitFacts(fromSplitRanges(value('pageIndices'))),
  'merge-pdfs': ({ option }) => [option('mergeOrder')],
  'set-pdf-properties': ({ value }) => [filledProperties(PDF_PROPERTIES.filter(value))],
  'protect-pdf': ({ value, list, option }) => [
    value('userPassword') ? 'Password to open' : 'Anyone can open the files',
    value('ownerPassword') && 'Password to change',
    ...list('permissions')
      .slice(0, MAX_LISTED)
      .map((permission) => option('permissions', permission)),
  ],
  'unprotect-pdf': ({ value }) => [value('password') && 'Removes the password it is given'],
  'watermark-pdf': ({ value }) => [
    fileName(value('secondFilePath')),
    opacity(value('opacity')),
    pagesOr('All pages', fromPageIndices(value('pageIndices'))),
  ],
  'pdf-to-pdfa': ({ option }) => [option('conformance')],
  'pdf-to-office': ({ option }) => [option('to')],
  'pdf-to-image': ({ value, option }) => [option('to'), pagesOr('All pages', tidyPageNumbers(value('pageRange')))],
  'extract-pii': personalInformation,
  'extract-text-bounding-boxes': ({ list }) => searchTerms(list('texts')),
  'extract-tables': ({ value }) => [pagesOr('All pages', tidyPageNumbers(value('pageRange'))), 'as a .json file'],
  // These have no settings to read back.
  'flatten-pdf': () => ['Merge form fields and comments into the page'],
  'office-to-pdf': () => ['Word, Excel and PowerPoint files become PDFs'],
  'image-to-pdf': () => ['Each image becomes a PDF page'],
  'misc-to-pdf': () => ['Web pages, data and rich text become PDFs'],
  'extract-invoice': () => ['Supplier, totals and line items, as a .json file'],
  'extract-form-fields': () => ['Field names and filled-in values, as a .json file'],
  'extract-pdf-properties': () => ['Page count, author and dates, as a .json file'],
  'redact-pdf': () => ['Blacks out what an earlier step finds'],
};

/**
 * Shows the path itself if no file name can be taken from it.
 */
const fileName = (path: string) => getFileName(path) || path;

/**
 * The first argument is the text for no pages. Deleting passes "", since no choice there doesn't
 * mean all pages; a range that can't be read, such as "two", also ends up here.
 */
const pagesOr = (all: string, pages: string) => (pages ? `Pages ${pages}` : all);

/** Says nothing of a page that the run couldn't read either. */
function pageToRotate(stored: string): string {
  // A missing value counts as -1, which stands for all pages. Text that isn't a number becomes
  // NaN, which fails both comparisons below and so gives "", as does any index under -1. "2" gives
  // "Page 3".
  const index = parseStrictInt(stored || '-1') ?? NaN;
  if (index === -1) return 'All pages';
  return index >= 0 ? `Page ${index + 1}` : '';
}

/**
 * The count covers all the files, the list just the first two: "0,1|2,3" gives "2 files" and "1–2,
 * 3–4".
 */
function splitFacts(files: readonly string[]): string[] {
  if (files.length === 0) return [];
  const shown = files.slice(0, MAX_LISTED).filter(Boolean);
  return [files.length === 1 ? '1 file' : `${files.length} files`, shown.join(', ')];
}

/**
 * Gets the names of the properties that have a value. The default for the first makes an empty
 * list come out as "". Up to three are shown, and a fourth adds the ellipsis.
 */
function filledProperties([first = '', ...others]: readonly string[]): string {
  const names = [first === 'title' ? 'Title' : first, ...others];
  return names.slice(0, 3).join(', ') + (names.length > 3 ? '…' : '');
}

/**
 * Full opacity isn't worth a mention, so 1 gives "". So do a missing value, which Number turns
 * into 0, and text, which becomes NaN. "0.125" is rounded to "13%".
 */
function opacity(value: string): string {
  const fraction = Number(value);
  return fraction > 0 && fraction < 1 ? `${Math.round(fraction * 100)}%` : '';
}

function personalInformation({ block, list }: Reader): string[] {
  const types = list('piiTypes');
  if (types.length === 0) return [];
  const groups = block.parameters.find(({ name }) => name === 'piiTypes')?.piiGroups ?? [];
  // A group is named as soon as one of its types is chosen. The names follow the order of the
  // block's groups, not that of the choice, and are cut to two.
  const words = groups
    .filter((group) => group.types.some((type) => types.includes(type)))
    .map(({ groupLabel }) => PII_GROUP_WORDS.get(groupLabel) ?? groupLabel.toLowerCase())
    .slice(0, MAX_LISTED)
    .join(', ');
  // The capital is set after joining, so only the first group gets it. The count includes types
  // that belong to no group: for one such type alone the words are "" and "1 type" remains.
  return [words.charAt(0).toUpperCase() + words.slice(1), types.length === 1 ? '1 type' : `${types.length} types`];
}

/**
 * Three terms show two and "+1 more". With two or fewer the difference isn't positive, and without
 * any both texts are empty.
 */
function searchTerms(terms: readonly string[]): string[] {
  const others = terms.length - MAX_LISTED;
  return [terms.slice(0, MAX_LISTED).join(', '), others > 0 ? `+${others} more` : ''];
}
