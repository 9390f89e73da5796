/*
 * Stamps an image onto chosen pages of a document, at one place or several. The request's type,
 * opacity and rotation are checked first, then the image is loaded once, a placement is worked out
 * for each stamp, and only then is the document opened, stamped and saved. The loaded image is
 * shared by all stamps and closed at the end, whether or not the work succeeded.
 */
import { basename, extname } from 'node:path';
import type { SdkCustomContent, SdkWatermarkPlacement } from '../paxlin';
import { allPages, closeQuietly, readInputBytes, toSdkPages, withDocument, writeDocument } from './documents';
import { toNumber, unsupported } from './executor';
import type { Executor, ReceivedRequest } from './executor';
import { resolveOutputPath } from './outputs';
import { reportDone } from './progress-reporter';

/**
 * Keys are in lower case with the dot, as the lookup lowers the extension first: `LOGO.PNG` is
 * found as `.png`.
 */
const FILE_TYPE_HINT_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ['.png', 'png'],
  ['.jpg', 'jpg'],
  ['.jpeg', 'jpeg'],
  ['.gif', 'gif'],
  ['.tif', 'tiff'],
  ['.tiff', 'tiff'],
  ['.bmp', 'bmp'],
  ['.svg', 'svg'],
]);

/** The first input is the document, the second the image. */
export const executeWatermark: Executor<'watermark'> = ({ sdk, module, raw }, request, onProgress) => {
  const [pdf, image, ...others] = request.inputPaths;
  if (pdf === undefined || image === undefined || others.length > 0) {
    throw unsupported('watermark requires exactly two inputs: the PDF and the watermark image');
  }
  const outputPath = resolveOutputPath(request, pdf);
  const fileType = raw.FileTypeHint[FILE_TYPE_HINT_BY_EXTENSION.get(extname(image).toLowerCase()) ?? ''];
  if (!fileType) throw unsupported(`watermark image type not supported locally: ${basename(image)}`);

  const { params } = request;
  const opacity = params.opacity === undefined ? 1 : toNumber(params.opacity);
  // Written as a negation so that NaN, which fails both comparisons, is refused too.
  if (!(opacity >= 0 && opacity <= 1)) {
    throw unsupported(`watermark opacity must be between 0 and 1 (got ${String(params.opacity)})`);
  }
  const rotation = params.rotation === undefined ? 0 : toNumber(params.rotation);
  if (!Number.isFinite(rotation)) throw unsupported('watermark rotation must be a number');
  const { AboveExisting, BelowExisting } = raw.ContentDepth;
  // Any value but `below_existing`, including none, puts the image on top.
  const depth = params.contentDepth === 'below_existing' ? BelowExisting : AboveExisting;

  const content = new module.CustomContent(readInputBytes(image), fileType, basename(image));
  try {
    // The largest comes first: the document then holds the image once, and sharp enough for all places.
    const stamps = stampsOf(params)
      .map((stamp) => ({
        pages: stamp.pageIndices,
        placement: resolveWatermarkPlacement(stamp, rotation, content),
      }))
      .sort(({ placement: one }, { placement: other }) => other.width * other.height - one.width * one.height);
    const output = withDocument(sdk.openDocument(readInputBytes(pdf)), (document) => {
      for (const { pages, placement } of stamps) {
        // A missing or empty list means every page. Anything else goes to `toSdkPages` with the
        // page count, where an index such as 3 in a document of three pages is refused.
        const isEveryPage = pages === undefined || (Array.isArray(pages) && pages.length === 0);
        document.addWatermark(
          content,
          isEveryPage ? allPages(document) : toSdkPages(pages, document.getPageCount(), 'watermark'),
          placement,
          { opacity, flip: raw.FlipMode.None, depth },
          {
            centerOnPage: params.centerOnPage === true,
            fitToPageWidth: params.fitToPageWidth === true,
            fitToPageHeight: false,
            rotateWithPage: false,
          },
        );
      }
      return writeDocument(document, outputPath);
    });
    reportDone(request.requestId, onProgress);
    return [output];
  } finally {
    // This has to wait until the document is written, since each `addWatermark` call uses the same
    // content.
    closeQuietly(content);
  }
};

type ReceivedParams = ReceivedRequest<'watermark'>['params'];

/** The parameters once for each place that the image gets. */
function stampsOf({ stamps, ...params }: ReceivedParams): ReceivedParams[] {
  // A stamp's own fields replace the shared ones, and those it lacks are taken over. Without a
  // `stamps` array, the parameters themselves are the only stamp.
  return Array.isArray(stamps) ? stamps.map((stamp: object) => ({ ...params, ...stamp })) : [params];
}

function resolveWatermarkPlacement(
  { boundingBox, centerOnPage, fitToPageWidth }: ReceivedParams,
  rotation: number,
  content: SdkCustomContent,
): SdkWatermarkPlacement {
  // A given box is used for the placement even when centring or fitting is requested as well.
  if (boundingBox === undefined) {
    if (centerOnPage !== true && fitToPageWidth !== true) {
      throw unsupported('watermark requires a boundingBox unless centerOnPage or fitToPageWidth is set');
    }
    // The library centres and scales the image itself, starting from its natural size.
    const { width, height } = content.getSize();
    return { center: { x: width / 2, y: height / 2 }, width, height, rotation };
  }
  // Missing numbers become NaN and a fifth one lands in `others`, so a list that is too short, one
  // that is too long and a value that is no array all fail the same check.
  const [x0 = NaN, y0 = NaN, x1 = NaN, y1 = NaN, ...others] = Array.isArray(boundingBox)
    ? boundingBox.map(toNumber)
    : [];
  if (others.length > 0 || ![x0, y0, x1, y1].every(Number.isFinite)) {
    throw unsupported('watermark boundingBox must be [x0, y0, x1, y1] in PDF points');
  }
  const width = x1 - x0;
  const height = y1 - y0;
  if (width <= 0 || height <= 0) {
    throw unsupported('watermark boundingBox must have positive width and height (x1 > x0, y1 > y0)');
  }
  // The library wants the centre, not a corner: [50, 100, 150, 200] gives the centre (100, 150)
  // with width and height 100.
  return { center: { x: x0 + width / 2, y: y0 + height / 2 }, width, height, rotation };
}
