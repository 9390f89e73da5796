import type { ApiParameter } from '@orvend/core-utils';

export interface SettingsOption {
  readonly value: string;
  readonly label: string;
}

/** In the order of the catalogue; an option without a label shows its value. */
export function parameterOptions({ options = [], optionLabels = [] }: ApiParameter): readonly SettingsOption[] {
  return options.map((value, i) => ({ value, label: optionLabels[i] ?? value }));
}

/** What is chosen in a list that is stored with commas, each once and in its stored order. */
export function readCommaList(text: string): readonly string[] {
  return text.trim() ? [...new Set(text.split(',').map((entry) => entry.trim()))] : [];
}

/** Takes the entry out, or adds it at the end. Entries that no control shows stay. */
export function toggleInCommaList(text: string, entry: string): string {
  const entries = readCommaList(text);
  return (entries.includes(entry) ? entries.filter((other) => other !== entry) : [...entries, entry]).join(',');
}

/** How a text names a column of the data file. */
export const columnPlaceholder = (column: string) => `{{${column}}}`;
