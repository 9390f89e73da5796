/** Rows of a data file that have no document yet. */
export interface DataRowsLeft {
  /** Their places in the file, from 0. */
  readonly rows: readonly number[];
  /** The checksum of the file: in another one, other rows may stand at these places. */
  readonly file: string;
}

export function readDataRows(stored: unknown): DataRowsLeft | undefined {
  if (typeof stored !== 'object' || stored === null) return undefined;
  // Earlier versions stored the places alone.
  const places = 'rows' in stored ? stored.rows : stored;
  if (!Array.isArray(places)) return undefined;
  const rows = places.filter((row: unknown): row is number => Number.isInteger(row));
  return { rows, file: 'file' in stored && typeof stored.file === 'string' ? stored.file : '' };
}
