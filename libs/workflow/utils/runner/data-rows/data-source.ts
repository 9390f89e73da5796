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

/** Reads a data file; fails when nothing in it can be read. */
export function parseDataSource(bytes: Uint8Array, filePath: string): ParsedDataSource {
  const text = decode(bytes);
  const table = extensionOf(filePath) === '.json' ? parseJson(text) : parseCsv(text);
  return { ...table, checksum: checksumOf(bytes) };
}

/** FNV-1a: nobody gains anything by forging it. */
function checksumOf(bytes: Uint8Array): string {
  let hash = 0x811c9dc5;
  for (const byte of bytes) hash = Math.imul(hash ^ byte, 0x01000193);
  return (hash >>> 0).toString(36);
}

/**
 * Spreadsheets often save CSV as Windows-1252; read as UTF-8, a password in it would lose its umlauts. Windows' own
 * programs write UTF-16, and begin it with a mark.
 */
function decode(bytes: Uint8Array): string {
  const encoding = bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : 'utf-8';
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

const RECORD = z.record(z.string(), z.unknown());

/** The reader's own message would quote the file, which may hold passwords. */
function jsonIn(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('The data file is not valid JSON.');
  }
}

function parseJson(text: string): DataTable {
  const json = jsonIn(text);
  const { data: records } = z.array(RECORD).safeParse(Array.isArray(json) ? json : [json]);
  if (!records) throw new Error('The JSON data file has to hold an object or a list of objects.');
  const columns = Object.entries(records[0] ?? {})
    .filter(([, value]) => typeof value !== 'object')
    .map(([name]) => name);
  return tableOf(
    columns,
    records.map((record) => columns.map((name) => textOf(record[name]))),
    true,
  );
}

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : '';

function parseCsv(text: string): DataTable {
  // Where rows were cleared, spreadsheets leave lines of nothing but separators.
  const { data, errors } = Papa.parse<string[]>(text, { skipEmptyLines: 'greedy' });
  // A single column has no separator that could be recognised, and needs none.
  const problem = errors.find(({ type }) => type !== 'Delimiter');
  const [first = [], ...records] = data;
  // A cell whose quote is never closed has swallowed all rows after it.
  const fatal = errors.find(({ code }) => code === 'MissingQuotes') ?? (records.length === 0 ? problem : undefined);
  if (fatal) throw new Error(`CSV parse error: ${fatal.message}`);

  const names = first.map((name) => name.trim());
  const isData = names.includes('') || names.every((name) => Number.isFinite(Number(name)));
  if (names.length === 0 || !isData) return tableOf(names, records, true);
  return tableOf(
    names.map((_, i) => `Column${i + 1}`),
    data.map((cells) => cells.map((cell) => cell.trim())),
    false,
  );
}

function tableOf(names: readonly string[], records: readonly string[][], hasHeaders: boolean): DataTable {
  const rows = records.map((cells) => ({
    variables: Object.fromEntries(names.map((name, i) => [name, cells[i] ?? ''])),
  }));
  return { columns: [...new Set(names)], rows, hasHeaders };
}

/** The first Import data step of a workflow, with its position. */
export function findImportDataStep(
  steps: readonly WorkflowStep[],
): { readonly step: WorkflowStep; readonly index: number } | undefined {
  const index = steps.findIndex((step) => step.block.method === 'import-data');
  const step = steps[index];
  return step && { step, index };
}
