import type { Clause } from './clauses';
import { formatsIn } from './formats';
import type { Format, FormatKind } from './formats';
import { isStatement } from './telling';

export interface Conversion {
  /** The converting step; undefined when files of an unknown kind are to become PDFs. */
  readonly id: string | undefined;
  readonly clause: Clause;
  readonly position: number;
  /** The step's word for what the documents are to become. */
  readonly to?: string | undefined;
  /** Nobody asked for it, but no other step takes such files. */
  readonly implied?: true;
}

const INTO_PDF: Readonly<Record<Exclude<FormatKind, 'pdf'>, string>> = {
  office: 'office-to-pdf',
  picture: 'image-to-pdf',
  misc: 'misc-to-pdf',
};
const OUT_OF_PDF = { office: 'pdf-to-office', picture: 'pdf-to-image' };

/**
 * The conversions that a request needs, told by what the files are and what they are to become. The one can stand in
 * another sentence than the other: "I have photos of receipts. I need them as one PDF."
 */
export function conversionsIn(clauses: readonly Clause[]): Conversion[] {
  let conversions: Conversion[] = [];
  let given: { format: Format; clause: Clause }[] = [];
  for (const clause of clauses) {
    // "OCR, then Word."
    const isNext = clause.joint === 'next' && !clause.opensSentence;
    const named = formatsIn(clause, clauses.length === 1 || isNext).filter(
      ({ position }) => position >= clause.carried,
    );
    // Who wants PDFs and not Word has Word files; who wants Word and not Excel has neither.
    const formats = named.filter(
      ({ rejected }) => !rejected || named.some(({ kind, wanted }) => wanted && kind === 'pdf'),
    );
    // "Only the PDFs matter."
    if (/\bonly (?:the |my )?pdfs?\b/.test(clause.text)) given = [];
    given.push(...formats.filter(({ wanted }) => !wanted).map((format) => ({ format, clause })));
    for (const { kind, value, position } of formats.filter(({ wanted }) => wanted)) {
      if (kind === 'misc') continue;
      // "The slides were saved as PDF, I need PowerPoint" tells of the PDF.
      if (kind !== 'pdf') conversions = conversions.filter((other) => !isStatement(other.clause));
      // Word files that become Excel files go through PDF.
      const others = given.filter(({ format }) => format.kind !== kind || format.value !== value);
      const sources = new Set(others.map(({ format }) => format.kind));
      given = [];
      for (const source of sources) {
        if (source !== 'pdf') conversions.push({ id: INTO_PDF[source], clause, position });
      }
      const isKnown = [...sources].some((source) => source !== 'pdf') || conversions.length > 0;
      if (kind !== 'pdf') conversions.push({ id: OUT_OF_PDF[kind], clause, position, to: value });
      else if (!isKnown) conversions.push({ id: undefined, clause, position });
    }
  }
  // Files that no step can take as they are. "Before it makes the pictures" names none.
  for (const { format, clause } of given) {
    if (format.kind === 'pdf' || !['next', 'and'].includes(clause.joint)) continue;
    // "But the photos should still look good."
    if (/\b(?:should|must|still|quality)\b/.test(clause.text)) continue;
    // "I need PDFs, they are in Word" tells it afterwards.
    const open = conversions.findIndex(({ id }) => id === undefined);
    const place = { id: INTO_PDF[format.kind], clause, position: format.position };
    // "Everything to PDF, some are Word, some are photos" wants both.
    const isWished = conversions.some(({ id }) => Object.values(INTO_PDF).includes(id ?? ''));
    if (open === -1) conversions.push({ ...place, ...(!isWished && { implied: true }) });
    else conversions.splice(open, 1, place);
  }
  return conversions;
}
