import { readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { openForEditing, saveEdited } from '../editing';
import { DocumentError } from '../method';
import { ProgramError, runProgram } from '../programs';
import { OBJECT, objectsOf } from '../page-objects';
import { lib, withDocument } from '../pdfium';
import { dictIn, names } from './copier';
import { INVISIBLE, drawBarredFonts } from './missing-fonts';
import { replacePlaceholders } from './placeholders';
import { archivePartOf } from './properties';
import { PROGRAMS } from './usual-fonts';

const PROFILE = '/usr/share/color/icc/ghostscript/srgb.icc';
/** Resolution of pages that have to become a picture. */
const DPI = 300;

/** Says which colors "RGB" means, and keeps pictures that have to be converted as good as they were. */
const SETTINGS = `%!
/kept << /QFactor 0.15 /Blend 1 /HSamples [1 1 1 1] /VSamples [1 1 1 1] >> def
<< /ColorACSImageDict kept /GrayACSImageDict kept /ColorImageDict kept /GrayImageDict kept >> setdistillerparams
[/_objdef {icc} /type /stream /OBJ pdfmark
[{icc} << /N 3 >> /PUT pdfmark
[{icc} (${PROFILE}) (r) file /PUT pdfmark
[/_objdef {intent} /type /dict /OBJ pdfmark
[{intent} << /Type /OutputIntent /S /GTS_PDFA1 /DestOutputProfile {icc} /OutputConditionIdentifier (sRGB) /Info (sRGB) >> /PUT pdfmark
[{Catalog} << /OutputIntents [ {intent} ] >> /PUT pdfmark
`;

/** How most letters are painted. */
const FILLED = 0;

/** These bring no font of their own: one consists of others, one of drawings. */
const WITHOUT_PROGRAM = names('Type0', 'Type3');

interface Conversion {
  result: Buffer;
  isArchive: boolean;
  /** Those that their makers don't allow to hand on, which it leaves out. */
  barredFonts: Set<string>;
}

/** The document as an archive file; `conformance` is such as "2b". */
export async function toArchive(document: Buffer, conformance: string): Promise<Buffer> {
  let source = document;
  let conversion = await convert(document, conformance);
  if (conversion.barredFonts.size > 0) {
    source = await drawBarredFonts(source, conversion.barredFonts);
    conversion = await convert(source, conformance);
  }
  if (!conversion.isArchive) conversion = await convert(await replacePlaceholders(source), conformance);
  if (conversion.isArchive && conversion.barredFonts.size === 0) return conversion.result;
  throw new DocumentError('DocumentFailed', 'The document holds something that no archive file may hold.');
}

/** Ghostscript breaks off on some documents, but not on parts of them. */
async function convert(document: Buffer, conformance: string): Promise<Conversion> {
  try {
    return await convertAtOnce(document, conformance);
  } catch (error) {
    const source = await openForEditing(document);
    const count = source.getPageCount();
    if (!(error instanceof ProgramError) || count < 2) throw error;
    const middle = Math.ceil(count / 2);
    const first = await convert(await pagesOf(source, 0, middle), conformance);
    const second = await convert(await pagesOf(source, middle, count), conformance);
    const whole = await openForEditing(first.result);
    const rest = await openForEditing(second.result);
    for (const page of await whole.copyPages(rest, rest.getPageIndices())) whole.addPage(page);
    return {
      result: await saveEdited(whole),
      isArchive: first.isArchive && second.isArchive,
      barredFonts: new Set([...first.barredFonts, ...second.barredFonts]),
    };
  }
}

async function pagesOf(source: PDFDocument, from: number, to: number): Promise<Buffer> {
  const part = await PDFDocument.create({ updateMetadata: false });
  for (const page of await part.copyPages(source, source.getPageIndices().slice(from, to))) part.addPage(page);
  return saveEdited(part);
}

async function convertAtOnce(document: Buffer, conformance: string): Promise<Conversion> {
  const [settings, input, output] = ['settings.ps', 'prepared.pdf', 'converted.pdf'].map((name) =>
    join(tmpdir(), name),
  ) as [string, string, string];
  const paintings = paintingsOf(document);
  await writeFile(settings, SETTINGS);
  await writeFile(input, document);
  await runProgram('gs', [
    ...['-q', '-dSAFER', '-dBATCH', '-dNOPAUSE', `--permit-file-read=${PROFILE}`, '-sDEVICE=pdfwrite'],
    // 1: what an archive file can't hold is left out; 0 would write an ordinary one instead.
    ...[`-dPDFA=${conformance.charAt(0)}`, '-dPDFACompatibilityPolicy=1', '-sColorConversionStrategy=RGB'],
    ...['-dDownsampleColorImages=false', '-dDownsampleGrayImages=false', '-dDownsampleMonoImages=false'],
    // It writes a font for each word of a scan; without any, the words come back later. Beside others, it forgets how
    // close their letters stand, unless it may draw outlined ones.
    ...(paintings.join() === String(INVISIBLE) ? ['-dFILTERTEXT'] : []),
    `-dPreserveTrMode=${paintings.some((mode) => mode !== INVISIBLE && mode !== FILLED)}`,
    ...['-dPassThroughJPEGImages=true', '-dEmbedAllFonts=true', '-dAutoRotatePages=/None', `-r${DPI}`],
    ...[`-sOutputFile=${output}`, settings, input],
  ]);
  const result = await readFile(output);
  // It only warns of what it couldn't do, in other words with each release.
  const written = await PDFDocument.load(result, { updateMetadata: false });
  return { result, isArchive: archivePartOf(written) !== undefined, barredFonts: fontsLeftOut(written) };
}

/** In which ways the document's letters are painted. */
function paintingsOf(document: Buffer): number[] {
  const found = new Set<number>();
  withDocument(document, (source) => {
    for (let index = 0; index < source.pageCount; index += 1) {
      source.page(index, (page) => {
        for (const { type, handle } of objectsOf(page))
          if (type === OBJECT.text) found.add(lib.FPDFTextObj_GetTextRenderMode(handle));
      });
    }
  });
  return [...found];
}

function fontsLeftOut({ context }: PDFDocument): Set<string> {
  const fonts = context.enumerateIndirectObjects().flatMap(([, object]) => {
    const isFont = object instanceof PDFDict && object.lookup(PDFName.of('Type')) === PDFName.of('Font');
    if (!isFont || WITHOUT_PROGRAM.includes(object.lookup(PDFName.of('Subtype')) as PDFName)) return [];
    const font = object.lookup(PDFName.of('BaseFont'));
    const isThere = PROGRAMS.some((key) => dictIn(object, 'FontDescriptor')?.has(key));
    return font instanceof PDFName && !isThere ? [font.decodeText()] : [];
  });
  return new Set(fonts);
}
