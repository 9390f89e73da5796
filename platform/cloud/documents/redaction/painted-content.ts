import { PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFPage } from '@cantoo/pdf-lib';
import { contentOf, drawnNames } from '../drawn-names';

const name = (text: string): PDFName => PDFName.of(text);
const MAX_DEPTH = 8;

/**
 * Whether patterns or masks of the page draw letters or pictures. Areas are filled with them as if with a color, so
 * nothing can be taken out of them in one place.
 */
export function paintsWithContent({ node }: PDFPage): boolean {
  const seen = new Set<PDFDict>();
  const paints = (resources: PDFDict | undefined): boolean => {
    if (!resources || seen.has(resources)) return false;
    seen.add(resources);
    const states = valuesOf(resources, 'ExtGState').flatMap((state) => {
      const mask = state instanceof PDFDict ? state.lookup(name('SMask')) : undefined;
      return mask instanceof PDFDict ? [mask.lookup(name('G'))] : [];
    });
    return (
      [...valuesOf(resources, 'Pattern'), ...states].some((source) => drawsContent(source)) ||
      valuesOf(resources, 'XObject').some((drawn) => paints(resourcesOf(drawn)))
    );
  };
  return paints(node.Resources());
}

/** Most only draw a gradient, maybe in a form of its own. */
function drawsContent(source: unknown, depth = 0): boolean {
  if (!(source instanceof PDFRawStream)) return false;
  const content =
    source.dict.get(name('Subtype')) === name('Image') ? undefined : contentOf(source.dict.context, [source]);
  if (content === undefined || depth > MAX_DEPTH) return true;
  const { Font, XObject } = drawnNames(content);
  const forms = resourcesOf(source)?.lookup(name('XObject'));
  return (
    Font.size > 0 ||
    [...XObject].some((key) => forms instanceof PDFDict && drawsContent(forms.lookup(name(key)), depth + 1))
  );
}

function resourcesOf(source: unknown): PDFDict | undefined {
  const resources = source instanceof PDFRawStream ? source.dict.lookup(name('Resources')) : undefined;
  return resources instanceof PDFDict ? resources : undefined;
}

function valuesOf(resources: PDFDict, kind: string): unknown[] {
  const entries = resources.lookup(name(kind));
  return entries instanceof PDFDict ? entries.keys().map((key) => entries.lookup(key)) : [];
}
