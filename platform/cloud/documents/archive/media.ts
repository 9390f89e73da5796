import { PDFDict } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { DocumentError } from '../method';
import { dictIn, names } from './copier';

const [SUBTYPE, SCREEN] = names('Subtype', 'Screen') as [PDFName, PDFName];
const MEDIA = names('Movie', 'Sound', '3D', 'RichMedia');

/** No archive file holds what plays or turns; who only needs what the pages show of it can say so. */
export function checkMedia(document: PDFDocument): void {
  const isPlayed = document.getPages().some(({ node }) =>
    node
      .Annots()
      ?.asArray()
      .some((entry) => isMedia(document.context.lookup(entry))),
  );
  if (!isPlayed) return;
  const problem = 'The document holds a film, a sound or a 3D model, which no PDF/A file can hold.';
  throw new DocumentError('MediaNotAllowed', `${problem} Put “Flatten PDF” before this step to keep a picture of it.`);
}

/** Some programs use screens without anything to play, to learn which page is shown. */
function isMedia(annotation: unknown): boolean {
  if (!(annotation instanceof PDFDict)) return false;
  const kind = annotation.lookup(SUBTYPE);
  if (kind !== SCREEN) return MEDIA.some((each) => each === kind);
  const events = dictIn(annotation, 'AA');
  const actions = [dictIn(annotation, 'A'), ...(events?.keys().map((key) => dictIn(events, key.decodeText())) ?? [])];
  return actions.some((action) => action && dictIn(action, 'R') !== undefined);
}
