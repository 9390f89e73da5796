/*
 * Moves the link annotations of each page to a separate key in the page's dictionary and later
 * back into `Annots`. That key is all the two functions share, so `setLinksAside` has to run
 * first, and a page without it is left as it is.
 */
import { PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';

const ANNOTATIONS = PDFName.of('Annots');
const ASIDE = PDFName.of('OstrelLinks');
const PRINTED = 4;

/** Flattening takes every annotation; links lie in another place of their page meanwhile. */
export function setLinksAside(document: PDFDocument): void {
  for (const { node } of document.getPages()) {
    const all = node.Annots()?.asArray() ?? [];
    const links = all.filter((entry) => isLink(document.context.lookup(entry)));
    if (links.length === 0) continue;
    node.set(ASIDE, document.context.obj(links));
    node.set(ANNOTATIONS, document.context.obj(all.filter((entry) => !links.includes(entry))));
  }
}

export function putLinksBack(document: PDFDocument): void {
  for (const { node } of document.getPages()) {
    const links = node.get(ASIDE);
    if (!links) continue;
    node.delete(ASIDE);
    // This replaces the list instead of adding to it, so what `Annots` held until now leaves the
    // page.
    node.set(ANNOTATIONS, links);
    for (const entry of node.Annots()?.asArray() ?? []) {
      const link = document.context.lookup(entry);
      // An archive file holds nothing that isn't printed as well.
      if (link instanceof PDFDict) link.set(PDFName.of('F'), PDFNumber.of(PRINTED));
    }
  }
}

/**
 * `PDFName.of` gives the same object for the same text, so `===` compares names.
 */
const isLink = (annotation: PDFObject | undefined): boolean =>
  annotation instanceof PDFDict && annotation.get(PDFName.of('Subtype')) === PDFName.of('Link');
