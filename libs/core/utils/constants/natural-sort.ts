/**
 * The order of file names in which "file2" comes before "file10", whatever the letter case. Numbers of any length
 * compare exactly; "file007" and "file7" are equal.
 */
export function naturalSortCompare(left: string, right: string): number {
  const a = left.toLowerCase();
  const b = right.toLowerCase();
  let i = 0;
  let j = 0;
  while (i < a.length && j < b.length) {
    const endOfA = endOfRun(a, i);
    const endOfB = endOfRun(b, j);
    const order = compareRuns(a.slice(i, endOfA), b.slice(j, endOfB));
    if (order !== 0) return order;
    i = endOfA;
    j = endOfB;
  }
  return Number(i < a.length) - Number(j < b.length);
}

function isDigitAt(text: string, index: number): boolean {
  const code = text.charCodeAt(index);
  return code >= 48 && code <= 57;
}

/** A run is as many digits, or as many other characters, as stand together. */
function endOfRun(text: string, start: number): number {
  const digits = isDigitAt(text, start);
  let end = start + 1;
  while (end < text.length && isDigitAt(text, end) === digits) end++;
  return end;
}

function compareRuns(a: string, b: string): number {
  if (a === b) return 0;
  if (!isDigitAt(a, 0) || !isDigitAt(b, 0)) return compareTexts(a, b);
  const x = withoutLeadingZeros(a);
  const y = withoutLeadingZeros(b);
  return x.length - y.length || compareTexts(x, y);
}

function withoutLeadingZeros(digits: string): string {
  return digits.startsWith('0') ? digits.replace(/^0+(?=\d)/, '') : digits;
}

/** By code point; the text that is the beginning of the other comes first. */
function compareTexts(a: string, b: string): number {
  if (a === b) return 0;
  let i = 0;
  while (i < a.length && a.charCodeAt(i) === b.charCodeAt(i)) i++;
  return (a.codePointAt(i) ?? -1) - (b.codePointAt(i) ?? -1);
}
