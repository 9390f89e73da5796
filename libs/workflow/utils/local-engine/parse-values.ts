// Stored step values are text. Each reader gives undefined for a text that is not what it should be.

export function parseStrictInt(text: string): number | undefined {
  const trimmed = text.trim();
  return /^-?[0-9]+$/.test(trimmed) ? Number.parseInt(trimmed, 10) : undefined;
}

/** The number at the start of a text; what follows it is ignored, as in the cloud. */
export function parseDecimal(text: string): number | undefined {
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : undefined;
}

/** Page indices from 0, joined by ","; blank entries don't count. */
export function parsePageIndexCsv(text: string): number[] | undefined {
  return readParts(text, ',', (part) => {
    const index = parseStrictInt(part);
    return index !== undefined && index >= 0 ? index : undefined;
  });
}

/** Lists of page indices joined by "|", one for each output file. */
export function parseSplitGroups(text: string): number[][] | undefined {
  const groups = readParts(text, '|', (part) => {
    const group = parsePageIndexCsv(part);
    return group?.length ? group : undefined;
  });
  return groups?.length ? groups : undefined;
}

export function parseDecimals(text: string): number[] | undefined {
  return readParts(text, ',', parseDecimal);
}

export function parseBoundingBox(text: string): [number, number, number, number] | undefined {
  const [x0, y0, x1, y1, ...more] = parseDecimals(text) ?? [];
  if (x0 === undefined || y0 === undefined || x1 === undefined || y1 === undefined || more.length > 0) return undefined;
  return x1 > x0 && y1 > y0 ? [x0, y0, x1, y1] : undefined;
}

/** One region to redact, as the cloud takes it: x, y, width and height in points. */
export interface RedactionEntry {
  readonly pageIndex: number;
  readonly boundingBox: readonly [x: number, y: number, width: number, height: number];
}

/** "page,x,y,width,height", one region on a line or between semicolons; further numbers of a region don't count. */
export function parseRedactions(text: string): RedactionEntry[] | undefined {
  return readParts(text, /[;\r\n]/, (entry) => {
    const [page = NaN, x = NaN, y = NaN, width = NaN, height = NaN] = readParts(entry, ',', Number) ?? [];
    const isReadable = Number.isInteger(page) && page >= 0 && [x, y, width, height].every(Number.isFinite);
    return isReadable ? { pageIndex: page, boundingBox: [x, y, width, height] as const } : undefined;
  });
}

/** Every part that isn't blank, read; one that can't be read spoils the whole. */
function readParts<T>(
  text: string,
  separator: string | RegExp,
  read: (part: string) => T | undefined,
): T[] | undefined {
  const values: T[] = [];
  for (const part of text.split(separator)) {
    if (part.trim() === '') continue;
    const value = read(part);
    if (value === undefined) return undefined;
    values.push(value);
  }
  return values;
}
