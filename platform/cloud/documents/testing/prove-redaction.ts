import type { ServiceCaller } from './service-caller';
import { canBeSeen, fileTexts, openBoxes, patternOf, readableText, seenText } from './traces';
import type { Region } from './traces';

export interface Wanted {
  text: string;
  /** From 1. */
  page: number;
}

export interface Proof {
  text: string;
  /** At how many places the search for words has found it. */
  places: number;
  /** Where it can still be found. */
  left: string[];
}

interface Answers {
  textBoxes: { matches: { boxes: Region[] }[] }[];
  PIIBoxes: Region[];
}

/** Finds these words and all personal data, redacts both, and looks for what is left; `between` are steps in between. */
export async function proveRedaction(
  service: ServiceCaller,
  pdf: Buffer,
  wanted: readonly Wanted[],
  between: readonly string[] = [],
): Promise<Proof[]> {
  const queries = wanted.map(({ text }) => ({ text }));
  const { textBoxes } = (await service.find('text-bounding-boxes', { queries }, pdf)) as unknown as Answers;
  const { PIIBoxes } = (await service.find('pii-bounding-boxes', {}, pdf)) as unknown as Answers;
  const places = textBoxes.map(({ matches }) => matches.flatMap(({ boxes }) => boxes));
  const redactions = [...places.flat(), ...PIIBoxes].map(({ pageIndex, boundingBox }) => ({ pageIndex, boundingBox }));
  if (redactions.length === 0) return wanted.map(({ text }) => ({ text, places: 0, left: [] }));

  let changed = pdf;
  for (const method of between) changed = await service.change(method, {}, changed);
  const redacted = await service.change('redact', { redactions }, changed);
  const readable = await readableText(redacted);
  const open = await openBoxes(redacted, redactions);
  const seen = new Map<number, string>();
  for (const { text, page } of wanted) {
    if (canBeSeen(text) && !seen.has(page)) seen.set(page, await seenText(redacted, page));
  }
  const patterns = wanted.map(({ text }) => patternOf(text));
  const written = new Set<number>();
  for (const part of fileTexts(redacted)) {
    patterns.forEach((pattern, index) => pattern.test(part) && written.add(index));
  }
  return wanted.map(({ text, page }, index) => {
    const pattern = patterns[index] ?? /$^/;
    const found = places[index] ?? [];
    const isOpen = found.some((region) => open.some((box) => box.boundingBox === region.boundingBox));
    const left = {
      text: pattern.test(readable),
      picture: isOpen || pattern.test(seen.get(page) ?? ''),
      file: written.has(index),
    };
    return {
      text,
      places: found.length,
      left: Object.entries(left).flatMap(([place, isLeft]) => (isLeft ? place : [])),
    };
  });
}
