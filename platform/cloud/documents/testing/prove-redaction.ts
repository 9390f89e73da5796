import { isSpelled } from '../redaction/spelled-words';
import type { ServiceCaller } from './service-caller';
import { canBeSeen, fileTexts, finderOf, openBoxes, readableText, seenText, silentPages } from './traces';
import type { Region } from './traces';

export interface Wanted {
  text: string;
  /** From 1. */
  page: number;
}

export interface Proofs {
  words: Proof[];
  /** Pages without any text that had some before. */
  silentPages: number[];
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

interface ProofOptions {
  /** Steps between the search and the redaction. */
  between?: readonly string[] | undefined;
  /** A word that nobody searches for, to see whether it is missed afterwards. */
  forgotten?: string;
}

/** Finds these words and all personal data, redacts both, and looks for what is left. */
export async function proveRedaction(
  service: ServiceCaller,
  pdf: Buffer,
  wanted: readonly Wanted[],
  { between = [], forgotten }: ProofOptions = {},
): Promise<Proofs> {
  const queries = wanted.map(({ text }) => ({ text }));
  const { textBoxes } = (await service.find('text-bounding-boxes', { queries }, pdf)) as unknown as Answers;
  const { PIIBoxes } = forgotten
    ? { PIIBoxes: [] }
    : ((await service.find('pii-bounding-boxes', {}, pdf)) as unknown as Answers);
  const found = textBoxes.map(({ matches }, index) =>
    wanted[index]?.text === forgotten ? [] : matches.flatMap(({ boxes }) => boxes),
  );
  const places = found.map((boxes) => boxes.filter((box) => !isSpelled(box)));
  const redactions = [...found.flat(), ...PIIBoxes].map(({ pageIndex, boundingBox }) => ({ pageIndex, boundingBox }));
  if (redactions.length === 0) {
    return { words: wanted.map(({ text }) => ({ text, places: 0, left: [] })), silentPages: [] };
  }

  let changed = pdf;
  for (const method of between) changed = await service.change(method, {}, changed);
  const redacted = await service.change('redact', { redactions }, changed);
  const readable = await readableText(redacted);
  const open = await openBoxes(
    redacted,
    redactions.filter((box) => !isSpelled(box)),
  );
  const seen = new Map<number, string>();
  for (const { text, page } of wanted) {
    if (canBeSeen(text) && !seen.has(page)) seen.set(page, await seenText(redacted, page));
  }
  const finders = wanted.map(({ text }) => finderOf(text));
  const written = new Set<number>();
  for (const part of fileTexts(redacted)) {
    finders.forEach((isIn, index) => isIn(part) && written.add(index));
  }
  const words = wanted.map(({ text, page }, index) => {
    const isIn = finders[index] ?? (() => true);
    const shown = places[index] ?? [];
    const isOpen = shown.some((region) => open.some((box) => box.boundingBox === region.boundingBox));
    const left = {
      text: isIn(readable),
      picture: isOpen || isIn(seen.get(page) ?? ''),
      file: written.has(index),
    };
    return {
      text,
      places: found[index]?.length ?? 0,
      left: Object.entries(left).flatMap(([place, isLeft]) => (isLeft ? place : [])),
    };
  });
  return { words, silentPages: silentPages(changed, redacted) };
}
