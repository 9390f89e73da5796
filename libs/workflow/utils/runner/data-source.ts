import type { WorkflowStep, WorkflowVariables } from '@orvend/core-utils';
import { extensionOf } from '@orvend/core-utils';
import Papa from 'papaparse';
import * as z from 'zod';

export interface DataRow {
  /** A text for every column. */
  readonly variables: WorkflowVariables;
}

interface DataTable {
  readonly columns: readonly string[];
  readonly rows: readonly DataRow[];
  /** False when the columns got generated names. */
  readonly hasHeaders: boolean;
}

export interface ParsedDataSource extends DataTable {
  /** Tells whether the file is still the same. */
  readonly checksum: string;
}

/** A data file as the builder shows it. */
export interface DataSourcePreview {
  readonly columns: readonly string[];
  readonly rows: readonly WorkflowVariables[];
  readonly totalRowCount: number;
  readonly hasHeaders?: boolean;
  readonly fileName?: string;
}

/** Reads a data file, from its text or as UTF-8; fails when nothing in it can be read. */
export function parseDataSource(content: Uint8Array | string, filePath: string): ParsedDataSource {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content;
  const text = new TextDecoder().decode(bytes);
  const table = extensionOf(filePath) === '.json' ? parseJson(text) : parseCsv(text);
  return { ...table, checksum: checksumOf(bytes) };
}

/** FNV-1a: nobody gains anything by forging it. */
function checksumOf(bytes: Uint8Array): string {
  let hash = 0x811c9dc5;
  for (const byte of bytes) hash = Math.imul(hash ^ byte, 0x01000193);
  return (hash >>> 0).toString(36);
}

const RECORD = z.record(z.string(), z.unknown());

const QUOTE_OR_LONG_NUMBER = /\\.|"|(?<![\d.eE+-])-?[1-9]\d{15,}(?![\d.eE])/g;

/** Puts long numbers in quotes: that of an account would lose its last digits. */
function withLongNumbers(json: string): string {
  let isInText = false;
  return json.replace(QUOTE_OR_LONG_NUMBER, (part) => {
    if (part === '"') isInText = !isInText;
    return isInText || !/\d$/.test(part) ? part : `"${part}"`;
  });
}

/** The reader's own message would quote the file, which may hold passwords. */
function jsonIn(text: string): unknown {
  try {
    return JSON.parse(withLongNumbers(text));
  } catch {
    throw new Error('The data file is not valid JSON.');
  }
}

function parseJson(text: string): DataTable {
  const json = jsonIn(text);
  const { data: records } = z.array(RECORD).safeParse(Array.isArray(json) ? json : [json]);
  if (!records) throw new Error('The JSON data file has to hold an object or a list of objects.');
  const members = Object.entries(records[0] ?? {})
    .filter(([, value]) => typeof value !== 'object')
    .map(([name]) => name);
  const names = withoutRepeats(members.map(columnName));
  return tableOf(names, records, true, (record, column) => textOf(record[members[column] ?? '']));
}

/** The first of several that part a file evenly: commas stand in names and amounts as well. */
const SEPARATORS = ['\t', ';', '|', ','];

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : '';

function parseCsv(text: string): DataTable {
  // Where rows were cleared, spreadsheets leave lines of nothing but separators.
  const { data, errors } = Papa.parse<string[]>(text, { skipEmptyLines: 'greedy', delimitersToGuess: SEPARATORS });
  // A single column has no separator that could be recognised, and needs none.
  const problem = errors.find(({ type }) => type !== 'Delimiter');
  const [first = [], ...records] = data;
  // A cell whose quote is never closed has swallowed all rows after it.
  const fatal = errors.find(({ code }) => code === 'MissingQuotes') ?? (records.length === 0 ? problem : undefined);
  if (fatal) throw new Error(`CSV parse error: ${fatal.message}`);

  const names = first.map(columnName);
  const isData = names.includes('') || names.every((name) => Number.isFinite(Number(name)));
  if (names.length === 0 || !isData)
    return tableOf(withoutRepeats(names), records, true, (cells, column) => cells[column] ?? '');
  const numbered = names.map((_, i) => `Column${i + 1}`);
  return tableOf(numbered, data, false, (cells, column) => cells[column]?.trim() ?? '');
}

/** As it can stand in "{{Name}}", where braces would end it and spaces around it don't count. */
const columnName = (name: string) => name.replace(/[{}]/g, '').trim();

/** Bank statements have a "Currency" behind each amount: the second is "Currency (2)". */
function withoutRepeats(names: readonly string[]): string[] {
  const taken = new Set<string>();
  // So that a thousand equal names don't each count from 2 again.
  const lastNumbers = new Map<string, number>();
  for (const name of names) {
    let unique = name;
    let number = lastNumbers.get(name) ?? 1;
    while (taken.has(unique)) unique = `${name} (${++number})`;
    lastNumbers.set(name, number);
    taken.add(unique);
  }
  return [...taken];
}

/** Beyond it the page runs out of memory. A small file has as many where each short row gets a text for every column. */
const MAX_CELLS = 10_000_000;

function tableOf<R>(
  names: readonly string[],
  records: readonly R[],
  hasHeaders: boolean,
  textAt: (record: R, column: number) => string,
): DataTable {
  if (names.length * records.length > MAX_CELLS) {
    throw new Error(`The data file has ${names.length} columns and ${records.length} rows, which is too large.`);
  }
  const rows = records.map((record) => ({
    variables: Object.fromEntries(names.map((name, column) => [name, textAt(record, column)])),
  }));
  return { columns: names, rows, hasHeaders };
}

/** The first Import data step of a workflow, with its position. */
export function findImportDataStep(
  steps: readonly WorkflowStep[],
): { readonly step: WorkflowStep; readonly index: number } | undefined {
  const index = steps.findIndex((step) => step.block.method === 'import-data');
  const step = steps[index];
  return step && { step, index };
}
