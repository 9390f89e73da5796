/** A piece of a text. */
export interface Span {
  from: number;
  to: number;
}

/** Everything that has this form. */
export const spansOf = (text: string, form: RegExp): Span[] =>
  Array.from(text.matchAll(form), ({ 0: hit, index }) => ({ from: index, to: index + hit.length }));

/** Without those that lie in another one. */
export function withoutInner<T extends Span>(spans: readonly T[]): T[] {
  const result: T[] = [];
  for (const span of spans.toSorted((a, b) => a.from - b.from || b.to - a.to)) {
    if ((result.at(-1)?.to ?? -1) < span.to) result.push(span);
  }
  return result;
}
