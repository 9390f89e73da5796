import type { ApiBlock } from '@orvend/core-utils';
import { DATA_STEPS_ENABLED, ToolCategory, getBlocksByCategory, isStepOffered } from '@orvend/core-utils';
import type { StepPair } from '@orvend/workflow-utils';
import { PAIRED_STEP_IDS, STEP_PAIRS } from '@orvend/workflow-utils';

/** What a row of the library adds: a single step or a pair of steps. */
export type LibraryOffer =
  { readonly kind: 'block'; readonly block: ApiBlock } | { readonly kind: 'pair'; readonly pair: StepPair };

export interface LibraryGroup {
  readonly category: ToolCategory;
  readonly label: string;
  readonly offers: readonly LibraryOffer[];
}

/** The categories and their labels, in the order of the library. Custom steps are never offered. */
export const LIBRARY_CATEGORIES: readonly (readonly [ToolCategory, string])[] = [
  [ToolCategory.CONVERT, 'Convert'],
  [ToolCategory.ORGANIZE, 'Organize pages'],
  [ToolCategory.OPTIMIZE, 'Optimize'],
  [ToolCategory.PROTECT, 'Secure'],
  [ToolCategory.REDACT, 'Find and redact'],
  [ToolCategory.EXTRACT, 'Extract data'],
  [ToolCategory.DATA, 'Import data'],
];

/** A hint that the library shows while only this category is listed. */
export const CATEGORY_NOTES: Readonly<Partial<Record<ToolCategory, string>>> = {
  [ToolCategory.REDACT]:
    'Redacting needs something to find first, so each option adds a pair: a Find step followed by Redact PDF.',
  [ToolCategory.EXTRACT]:
    'These steps save data (a .json file per document), not a PDF. They always go at the end of the workflow.',
};

/** Everything that can be added, once each; a category without anything is left out. */
export function allOffers(dataStepsEnabled = DATA_STEPS_ENABLED): readonly LibraryGroup[] {
  return LIBRARY_CATEGORIES.map(([category, label]) => {
    const pairs = category === ToolCategory.REDACT ? STEP_PAIRS : [];
    const blocks = getBlocksByCategory(category).filter(
      ({ id }) => !PAIRED_STEP_IDS.has(id) && isStepOffered(id, dataStepsEnabled),
    );
    const offers: readonly LibraryOffer[] = [
      ...pairs.map((pair) => ({ kind: 'pair' as const, pair })),
      ...blocks.map((block) => ({ kind: 'block' as const, block })),
    ];
    return { category, label, offers };
  }).filter(({ offers }) => offers.length > 0);
}

/** Searches the offer's own name and description, not those of a pair's steps nor the library's shorter texts. */
export function matches(offer: LibraryOffer, term: string): boolean {
  const { name, description } = offer.kind === 'pair' ? offer.pair : offer.block;
  return [name, description].some((text) => text.toLowerCase().includes(term));
}
