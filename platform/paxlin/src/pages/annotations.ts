import type { PdfFile } from '../objects/pdf-file';
import { Name, Ref } from '../objects/types';
import type { Page } from './page-tree';

/** The page's annotations that are objects of their own. Lists of damaged files also name pages or fonts. */
export function annotationsOf(file: PdfFile, page: Page): Ref[] {
  return (file.array(page.dict.get('Annots')) ?? [])
    .filter((each) => each instanceof Ref)
    .filter((each) => {
      const annotation = file.dict(each);
      return annotation?.has('Rect') === true || annotation?.get('Type') === Name.of('Annot');
    });
}
