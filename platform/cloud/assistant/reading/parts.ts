/** A part of a text that can ask for something by itself. */
export interface Part {
  readonly start: number;
  readonly end: number;
}

/** Between sentences and clauses, and before words that begin a manner, an exception or a reason. */
const BORDER =
  /[.!?;:…]+(?=\s|$)|,(?=\s)|\n|\s[-–—]+\s|[()]|\s(?=(?:and|but|so|because|cause|otherwise|except|unless|without|with|or|one (?:for|per)|for (?:each|every))\s)/gi;

export function partsOf(text: string): Part[] {
  const borders = [...text.matchAll(BORDER)].map(({ 0: sign, index }) => [index, index + sign.length] as const);
  return [...borders, [text.length, text.length] as const].flatMap(([end], index) => {
    const start = borders[index - 1]?.[1] ?? 0;
    return /[\p{L}\d]/u.test(text.slice(start, end)) ? { start, end } : [];
  });
}
