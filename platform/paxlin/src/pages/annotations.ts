import type { PdfFile } from '../objects/pdf-file';
import { Ref, isName } from '../objects/types';
import type { Dict } from '../objects/types';
import type { Page } from './page-tree';

/** The page's annotations that are objects of their own. */
export function annotationsOf(file: PdfFile, page: Page): Ref[] {
  return (file.array(page.dict.get('Annots')) ?? [])
    .filter((each) => each instanceof Ref)
    .filter((each) => isAnnotation(file.dict(each)));
}

/** Whether an object is an annotation, since damaged files also list pages or fonts among them. */
export function isAnnotation(dict: Dict | undefined): boolean {
  return dict?.has('Rect') === true || isName(dict?.get('Type'), 'Annot');
}
