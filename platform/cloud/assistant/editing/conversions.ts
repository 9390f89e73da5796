import { NO_WEB_PAGES } from '../notes';
import type { Part } from '../parts';
import { FROM_WHAT } from '../questions';
import { formatsIn } from '../reading/formats';
import type { Format } from '../reading/formats';
import type { Changes } from './changes';

/** What makes PDFs of a kind of file, and what makes such files of PDFs. */
const CONVERTING: Readonly<Record<Format['kind'], readonly [from: string, into: string]>> = {
  pdf: ['', ''],
  office: ['office-to-pdf', 'pdf-to-office'],
  picture: ['image-to-pdf', 'pdf-to-image'],
  misc: ['misc-to-pdf', ''],
};

/** The formats that a message speaks of, but for those in what no step does. */
export function formatsOf(parts: readonly Part[], { used }: Changes): Format[] {
  const clauses = parts
    .filter((part) => !part.isImpossible && !part.edits.some(({ edit }) => edit === 'keep'))
    .map(({ clause }) => clause);
  return formatsIn(clauses).filter(({ kind, word }) => kind === 'pdf' || !used.has(word));
}

/** The converting steps follow from what the documents are and what they are to become. */
export function convert(all: readonly Format[], parts: readonly Part[], changes: Changes): void {
  const { draft, used } = changes;
  const isNew = draft.lengthBefore === 0;
  const turnsInto = ({ kind }: Format): boolean => changes.stands(CONVERTING[kind][1]);
  const wants = ({ clause, role }: Format): boolean =>
    role === 'source' && clause.words.some(({ meaning }) => meaning === 'want');
  // "The cash book as Excel, everything as PDF"
  const hasPdf = all.some(({ kind, role }) => kind === 'pdf' && role === 'target');
  const formats = all.map((format) =>
    format.isWeak && format.role === 'target' && format.kind !== 'pdf' && isNew && hasPdf
      ? { ...format, role: 'source' as const }
      : format,
  );
  const target =
    formats.findLast(({ role }) => role === 'target') ??
    formats.find((format) => format.role === 'unclear' && turnsInto(format)) ??
    // "I have Word files, but they want PDF"
    formats.find(
      ({ role, kind }) => role === 'unclear' && kind === 'pdf' && formats.some((other) => other.role === 'source'),
    ) ??
    // "I need the Word file, I only have the PDF"
    formats.find((format) => wants(format) && formats.some((other) => other.kind !== format.kind && !wants(other)));
  if (!target) return;
  if (target.kind === 'misc') changes.told.push(NO_WEB_PAGES);
  const [, into] = CONVERTING[target.kind];
  const values = target.value ? { to: target.value } : {};
  // "As PDF, not Word" tells that they are in Word.
  const sources = formats.filter(
    ({ kind, role }) => kind !== target.kind && role !== 'target' && (role !== 'rejected' || target.kind === 'pdf'),
  );
  if (changes.stands(into)) changes.update(draft.indexOf(into), values);
  else {
    readFrom(sources, changes);
    if (into) changes.insert(into, values);
  }
  for (const { word } of formats) used.add(word);
  const { words } = target.clause;
  const isAsked =
    words.some(({ meaning }) => meaning === 'convert') ||
    words.every(({ weight, meaning }) => weight === 'none' || meaning === 'want');
  const isOpen = isNew && target.kind === 'pdf' && sources.length === 0 && !parts.some((part) => part.isRefused);
  if (isAsked && isOpen) changes.question = FROM_WHAT;
}

/** What the documents are may be all that somebody says of their conversion: "The invitation is Word. All in one file." */
export function readImplied(formats: readonly Format[], parts: readonly Part[], changes: Changes): void {
  const { draft, touched, used } = changes;
  const isNew = draft.lengthBefore === 0;
  const isMeant = isNew
    ? touched.length > 0 && !touched.includes('watermark-pdf')
    : parts.every(({ steps }) => steps.length === 0);
  // "The pictures are bad" speaks of the results.
  const tells = ({ clause, word }: Format): boolean =>
    isNew || clause.words.at(-1) === word || /\b(?:also|too|in there|inside|missing)\b/.test(clause.text);
  const isSource = (format: Format): boolean =>
    (format.role === 'source' && !changes.stands(CONVERTING[format.kind][1]) && tells(format)) ||
    (format.role === 'unclear' && isNew && ['merge-pdfs', 'rotate-pdf'].some((id) => touched.includes(id)));
  if (isMeant)
    readFrom(
      formats.filter((format) => !used.has(format.word) && isSource(format)),
      changes,
    );
}

/** Other steps only take PDFs. */
function readFrom(sources: readonly Format[], changes: Changes): void {
  for (const { kind, word } of sources) {
    const [id] = CONVERTING[kind];
    if (id && !changes.stands(id)) changes.insert(id, {});
    changes.used.add(word);
  }
}
