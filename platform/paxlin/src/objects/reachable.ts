/*
 * Walks from the trailer's `Root` and `Info` entries through the references of each object and
 * lists the objects met, sorted by number. One visitor collects the numbers still to be handled,
 * whether the references come from raw text in `measure` or from built values in `visitValue`. Raw
 * text is tried first, and a whole object is built only when its text can't be copied as it
 * stands.
 */
import { Parser } from './parser';
import type { PdfFile } from './pdf-file';
import { scanValue, streamKeywordAfter } from './scan';
import { streamExtent } from './stream-extent';
import { Dict, Ref, Stream } from './types';
import type { PdfValue, Source } from './types';

/** An object that is in use; with `copy`, its text can be copied unchanged. */
export interface Item {
  readonly num: number;
  readonly gen: number;
  readonly isStream: boolean;
  readonly copy?: Source;
}

interface RefVisitor {
  ref(num: number): void;
}

export function reachableObjects(file: PdfFile): Item[] {
  const items: Item[] = [];
  const seen = new Set<number>();
  const pending: number[] = [];
  let missing = 0;
  const visitor = {
    ref(num: number): void {
      if (!file.has(num)) missing++;
      else if (!seen.has(num)) {
        seen.add(num);
        pending.push(num);
      }
    },
  };
  visitValue(file.trailer.get('Root') ?? null, visitor);
  visitValue(file.trailer.get('Info') ?? null, visitor);
  for (let num = pending.pop(); num !== undefined; num = pending.pop()) {
    const gen = file.generation(num);
    // Counts anew for this object, since a single reference to a removed object is enough to rule
    // out a copy.
    missing = 0;
    const source = file.source(num);
    const found = source && measure(file, source, visitor);
    if (found && missing === 0) {
      items.push({ num, gen, copy: found.copy, isStream: found.isStream });
      continue;
    }
    // The object was changed or refers to a removed one, so its text must be written anew.
    const value = file.object(num);
    // References that `measure` already reported are in `seen`, so this second visit queues only
    // what is new.
    visitValue(value, visitor);
    items.push({ num, gen, isStream: value instanceof Stream });
  }
  return items.sort((a, b) => a.num - b.num);
}

/** The position of an object's text, with its stream; undefined when the text can't be copied unchanged. */
function measure(file: PdfFile, source: Source, visitor: RefVisitor): { copy: Source; isStream: boolean } | undefined {
  const { bytes, start, refs } = source;
  if (refs) {
    for (const ref of refs) visitor.ref(ref);
    return { copy: source, isStream: false };
  }
  const end = scanValue(bytes, start, source.end, visitor);
  const keyword = streamKeywordAfter(bytes, end, source.end);
  if (keyword === undefined) return { copy: { bytes, start, end }, isStream: false };
  const dict = new Parser(bytes, start, end).value();
  if (!(dict instanceof Dict)) return undefined;
  const extent = streamExtent(bytes, keyword + 6, file.number(dict.get('Length')), source.end);
  if (!extent.lengthIsRight) return undefined;
  // The copy runs through `endstream`, which has 9 letters: found at 501, it makes the end 510.
  const afterStream = bytes.indexOf('endstream', extent.end, 'latin1') + 9;
  return { copy: { bytes, start, end: afterStream }, isStream: true };
}

function visitValue(value: PdfValue, visitor: RefVisitor): void {
  if (value === null || typeof value !== 'object') return;
  // A reference is reported but not followed here, so objects that refer to each other cause no
  // endless recursion.
  if (value instanceof Ref) visitor.ref(value.num);
  else if (Array.isArray(value)) for (const item of value) visitValue(item, visitor);
  else if (value instanceof Dict) value.forEach((item) => visitValue(item, visitor));
  else if (value instanceof Stream) visitValue(value.dict, visitor);
}
