import { PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFPage } from '@cantoo/pdf-lib';

const name = (text: string): PDFName => PDFName.of(text);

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
      [...valuesOf(resources, 'Pattern'), ...states].some((source) => drawsContent(resourcesOf(source))) ||
      valuesOf(resources, 'XObject').some((drawn) => paints(resourcesOf(drawn)))
    );
  };
  return paints(node.Resources());
}

const drawsContent = (resources: PDFDict | undefined): boolean =>
  resources !== undefined && ['Font', 'XObject'].some((kind) => valuesOf(resources, kind).length > 0);

function resourcesOf(source: unknown): PDFDict | undefined {
  const resources = source instanceof PDFRawStream ? source.dict.lookup(name('Resources')) : undefined;
  return resources instanceof PDFDict ? resources : undefined;
}

function valuesOf(resources: PDFDict, kind: string): unknown[] {
  const entries = resources.lookup(name(kind));
  return entries instanceof PDFDict ? entries.keys().map((key) => entries.lookup(key)) : [];
}
