import { createHash } from 'node:crypto';
import { availableParallelism } from 'node:os';
import { PDFName } from '@cantoo/pdf-lib';
import { mapAtOnce } from '../at-once';
import { openForEditing, saveEdited } from '../editing';
import { layBeneath, turnContent } from '../layers';
import { DocumentError } from '../method';
import { PdfDocument } from '../pdfium';
import type { Box } from '../pdfium';
import { installedModel } from './languages';
import { pageImage } from './page-image';
import type { PageImage } from './page-image';
import { readWords } from './read-words';
import type { WordLayer } from './read-words';
import { placesNear, readableLetters, unreadPlaces } from './scan';

/** More readers than this need more memory than they save time. */
const MAX_AT_ONCE = 3;
/** After so many pages it is known how long the rest will take. */
const TRIAL_PAGES = 8;
/** In radians: what lies straighter is straight. */
const LEAST_ANGLE = 0.0005;
/** What switches layers off. */
const SWITCHES = PDFName.of('OCProperties');

interface RecognitionOptions {
  /** As the request names it; those with Latin letters are all read alike. */
  language?: string;
  /** Indices from 0; every page when left out. */
  pages?: readonly number[] | undefined;
  /**
   * For searches: also pictures on pages with text, and text that no program can read. Otherwise a question mark follows
   * the numbers that two readings don't agree on, since people work with the result.
   */
  everything?: boolean;
  /** For conversions: scans that were laid down askew become straight, and their lines are drawn beneath them once more. */
  straightens?: boolean;
  /** Pages whose texts are written anew: each word tells whether it is certain, and pages that mostly aren't say nothing. */
  anew?: ReadonlySet<number> | undefined;
  /** Only around these places of each page, where they are given. */
  near?: ReadonlyMap<number, readonly Box[]> | undefined;
  limitMs: number;
  progress?: (fraction: number) => void;
}

/**
 * The document with its scanned pages readable: invisible words lie where the pictures show them, so that everything
 * that reads text finds them. Without scanned pages it comes back as it is.
 */
export async function recogniseText(bytes: Buffer, options: RecognitionOptions): Promise<Buffer> {
  const {
    language = 'english',
    pages,
    everything = false,
    straightens = false,
    anew,
    near,
    limitMs,
    progress = () => undefined,
  } = options;
  const source = PdfDocument.open(bytes);
  let drawn = source;
  try {
    const scans = Array.from({ length: source.pageCount }, (_, index) => index)
      .filter((index) => pages?.includes(index) ?? true)
      .filter((index) => near?.has(index) ?? true)
      .map((index) => {
        const places = source.page(index, (page) => (anew?.has(index) ? [page.box] : unreadPlaces(page, everything)));
        return { index, places: near ? placesNear(places, near.get(index) ?? []) : places };
      })
      .filter(({ places }) => places.length > 0);
    if (scans.length === 0) return bytes;

    const model = await installedModel(language);
    const document = await openForEditing(bytes);
    if (everything && document.catalog.delete(SWITCHES)) drawn = PdfDocument.open(await saveEdited(document));
    const started = performance.now();
    let done = 0;
    // The same picture on several pages, such as a letterhead, is only read once.
    const known = new Map<string, Promise<WordLayer[]>>();
    const readOnce = ({ picture, dpi }: PageImage): Promise<WordLayer[]> => {
      const size = `${picture.width} ${picture.height}`;
      const key = createHash('sha256').update(size).update(picture.data).digest('base64');
      const words =
        known.get(key) ??
        readWords(picture, { dpi, model, marksDoubt: !everything, isConverted: straightens, isAnew: !!anew });
      known.set(key, words);
      return words;
    };
    await mapAtOnce(scans, Math.min(MAX_AT_ONCE, availableParallelism()), async ({ index, places }) => {
      const image = await pageImage((use) => drawn.page(index, use), places, everything || !!anew?.has(index));
      const layers = image ? await readOnce(image) : [];
      for (const { document: words, toPicture } of layers) {
        const [layer] = await document.embedPdf(words);
        if (image && layer) layBeneath(document, index, layer.ref, [...image.toPage, toPicture]);
      }
      const [upright] = layers;
      if (image && upright) {
        const angle = image.angle - Math.atan(upright.slope);
        const [place] = places;
        // A page with letters of its own is a drawn one: only its photograph seems to lie askew.
        const isPaper = source.page(index, (page) => readableLetters(page, true).length === 0);
        if (straightens && place && isPaper && Math.abs(angle) > LEAST_ANGLE)
          turnContent(document, index, place, angle);
      }
      done += 1;
      progress(done / scans.length);
      refuseHopeless(scans.length, done, performance.now() - started, limitMs);
    });
    return await saveEdited(document);
  } finally {
    if (drawn !== source) drawn.close();
    source.close();
  }
}

/** Nobody has to wait for the whole limit to learn that it is too short. */
function refuseHopeless(pages: number, done: number, elapsedMs: number, limitMs: number): void {
  if (done !== TRIAL_PAGES || (elapsedMs / done) * pages < limitMs) return;
  const possible = Math.floor(limitMs / (elapsedMs / done) / 10) * 10;
  const detail = `The document has ${pages} pages with scans or pictures, and about ${possible} can be read at a time. Split it first.`;
  throw new DocumentError('TooManyPages', detail);
}
