import type { ApiParameter } from '@orvend/core-utils';

export interface SettingsOption {
  readonly value: string;
  readonly label: string;
}

/** In the order of the catalogue; an option without a label shows its value. */
export function parameterOptions({ options = [], optionLabels = [] }: ApiParameter): readonly SettingsOption[] {
  return options.map((value, i) => ({ value, label: optionLabels[i] ?? value }));
}

/** The entries of a comma-separated list in their stored order, without duplicates. */
export function readCommaList(text: string): readonly string[] {
  return text.trim() ? [...new Set(text.split(',').map((entry) => entry.trim()))] : [];
}

/** Removes the entry, or adds it at the end. Entries that no control offers are kept. */
export function toggleInCommaList(text: string, entry: string): string {
  const entries = readCommaList(text);
  return (entries.includes(entry) ? entries.filter((other) => other !== entry) : [...entries, entry]).join(',');
}

/** The placeholder for a column of the data file within a text. */
export const columnPlaceholder = (column: string) => `{{${column}}}`;
