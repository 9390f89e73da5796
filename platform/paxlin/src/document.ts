/*
 * Holds an open PDF file and a list of its pages, and turns each change into work on one or both
 * of them. Changes to the order of pages stay in lists until the document is saved; changes to
 * content go into the file at once. Saving has two ways: after a loss, a new file is built from
 * the pages that remain, and otherwise the lists are written back into the file where they differ
 * from it. Both ways end in the same step, which applies the protection.
 */
import { keepMarkWith } from './archive-mark';
import { flattenAnnotations } from './flatten/flatten';
import { importPages } from './merge/merge';
import { openPdf } from './objects/open';
import type { PdfFile } from './objects/pdf-file';
import { Dict, FormWithoutPagesError, PdfError } from './objects/types';
import { writePdf } from './objects/writer';
import { Belongings } from './pages/belongings';
import { joinLabels, readLabels, writeLabels } from './pages/labels';
import type { PageLabel } from './pages/labels';
import { readPages, rotation, visibleBox, writePages } from './pages/page-tree';
import type { Page } from './pages/page-tree';
import { Protection } from './protection';
import { addWatermark } from './watermark';
import type {
  SdkCustomContent,
  SdkDocument,
  SdkEnumValue,
  SdkInsertPdfOptions,
  SdkPage,
  SdkPermissionVector,
  SdkWatermarkAppearance,
  SdkWatermarkOptions,
  SdkWatermarkPlacement,
} from './surface';

export class Document implements SdkDocument {
  readonly #file: PdfFile;
  readonly #protection: Protection;
  /** The document's pages after all changes, and all pages that are stored in the file. */
  readonly #pages: Page[];
  /**
   * Deleting a page leaves it in this list, so that what belongs to it can still be told apart
   * from what the others use.
   */
  readonly #stored: Page[];
  /**
   * One label for each page in the same order, so each change to the list of pages has to change
   * this one too.
   */
  #labels: PageLabel[] | undefined;
  /** Whether the page tree and the labels in the file still match the lists above. */
  #keepsTree: boolean;
  #keepsLabels = true;
  /** Whether something was deleted. Its content and all references to it must then be missing in the saved file. */
  #hasLosses = false;
  /**
   * Worked out when a part is first needed, then kept. It is dropped when pages or content are
   * added, as it would no longer fit the file.
   */
  #belongings: Belongings | undefined;

  constructor(bytes: Uint8Array, password = '') {
    this.#file = openPdf(bytes, password);
    this.#protection = new Protection(this.#file, password);
    const { pages, isSound } = readPages(this.#file);
    // A copy, since deleting from a shared list would also remove the page from the stored ones.
    this.#pages = [...pages];
    this.#stored = pages;
    this.#keepsTree = isSound;
    this.#labels = readLabels(this.#file, pages.length);
  }

  getPageCount(): number {
    return this.#pages.length;
  }

  rotateRight(page: number): void {
    const { ref, dict } = this.#page(page);
    dict.set('Rotate', (this.getRotation(page) + 90) % 360);
    this.#file.touch(ref);
  }

  deletePage(page: number): void {
    // Checks the number before anything is cut: for page 0, splice would get -1 and remove the
    // last page.
    this.#page(page);
    this.#pages.splice(page - 1, 1);
    this.#labels?.splice(page - 1, 1);
    this.#hasLosses = true;
  }

  /**
   * Adds all pages of another document at the end. Both sides are checked before the first change,
   * so a refusal leaves the target as it was.
   */
  insertEntirePdf(source: SdkDocument, options: SdkInsertPdfOptions): void {
    const isOther = source instanceof Document && source !== this;
    if (!isOther) throw new PdfError('Only another open document can be inserted');
    for (const document of [this, source]) {
      document.#protection.requireOpen('merging');
      document.#requirePages();
    }
    keepMarkWith(this.#file, source.#file);
    // A source with deletions is reduced to its remaining pages first, so that nothing deleted
    // comes along. Its pages are then read anew, because they must belong to the reduced file.
    const file = source.#hasLosses ? source.#part(source.#pages) : source.#file;
    const pages = importPages(this.#file, file, source.#hasLosses ? readPages(file).pages : source.#pages, options);
    // Has to come before the new pages are added, as it needs the number of pages that the target
    // had until now.
    this.#labels = joinLabels(this.#labels, this.#pages.length, source.#labels, pages.length);
    this.#pages.push(...pages);
    this.#stored.push(...pages);
    this.#belongings = undefined;
    this.#keepsTree = this.#keepsLabels = false;
  }

  flattenPageAnnotations(pages: readonly number[]): void {
    flattenAnnotations(
      this.#file,
      [...new Set(pages)].map((page) => this.#page(page)),
    );
    this.#belongings = undefined;
    // The annotations that were drawn count as deleted, so saving has to leave them out of the
    // file.
    this.#hasLosses = true;
  }

  addWatermark(
    content: SdkCustomContent,
    pages: readonly number[],
    placement: SdkWatermarkPlacement,
    appearance: SdkWatermarkAppearance,
    options: SdkWatermarkOptions,
  ): void {
    this.#protection.requireOpen('stamping');
    // Looks up all pages first, so that an unknown number is refused before any page is stamped.
    const stamped = pages.map((page) => this.#page(page));
    addWatermark(this.#file, stamped, content, placement, appearance, options);
    this.#belongings = undefined;
  }

  /** Answers every role that the password has, not only the one that was asked for. */
  authenticate(_type: SdkEnumValue, password: string): SdkEnumValue {
    return this.#protection.authenticate(password);
  }

  addPassword(type: SdkEnumValue, password: string): void {
    this.#protection.add(type, password);
  }

  removePassword(type: SdkEnumValue): void {
    this.#protection.remove(type);
  }

  writeUserPermissions(permissions: SdkPermissionVector): void {
    let bits = 0;
    // Joins the values bit by bit: 4 and 8 give 12, and a repeated value changes nothing. An empty
    // list allows nothing.
    for (let i = 0; i < permissions.size(); i++) bits |= permissions.get(i)?.value ?? 0;
    this.#protection.allowOnly(bits);
  }

  save(): Uint8Array {
    if (this.#pages.length === 0) throw new PdfError('A document needs at least one page');
    // The open file keeps its deleted pages; only the new one lacks them. The next save builds it
    // again.
    if (this.#hasLosses) return this.#write(this.#part(this.#pages, this.#labels));
    if (!this.#keepsLabels && this.#labels) writeLabels(this.#file, this.#labels);
    if (!this.#keepsTree) writePages(this.#file, this.#pages);
    this.#keepsTree = this.#keepsLabels = true;
    return this.#write(this.#file);
  }

  savePages(pages: readonly number[]): Uint8Array {
    if (pages.length === 0) throw new PdfError('A document needs at least one page');
    // Follows the order asked for, so pages 3 and 1 bring their labels in that order. An unknown
    // number adds none here and is refused below.
    const labels = this.#labels && pages.flatMap((page) => this.#labels?.[page - 1] ?? []);
    return this.#write(
      this.#part(
        pages.map((page) => this.#page(page)),
        labels,
      ),
    );
  }

  close(): void {
    // Nothing to release: the garbage collector frees the document's memory.
  }

  loadPage(page: number): SdkPage {
    const loaded = this.#page(page);
    const [left, bottom, right, top] = visibleBox(this.#file, loaded);
    return {
      getBoundsInPoints: () => ({ left, top, right, bottom }),
      getAnnotations: () => this.#file.array(loaded.dict.get('Annots')) ?? [],
      close: () => undefined,
    };
  }

  getRotation(page: number): number {
    return rotation(this.#file, this.#page(page));
  }

  hasPermission(permission: SdkEnumValue): boolean {
    return this.#protection.has(permission);
  }

  #part(pages: readonly Page[], labels?: readonly PageLabel[]): PdfFile {
    this.#belongings ??= new Belongings(this.#file, this.#stored);
    const part = this.#belongings.keep(pages);
    if (labels) writeLabels(part, labels);
    return part;
  }

  /**
   * Both signs are needed: a form described in XFA, and the request to make its pages on opening.
   */
  #requirePages(): void {
    const { catalog } = this.#file;
    const isDescribed = this.#file.dict(catalog.get('AcroForm'))?.has('XFA') === true;
    if (isDescribed && this.#file.get(catalog.get('NeedsRendering')) === true) throw new FormWithoutPagesError();
  }

  #write(file: PdfFile): Uint8Array {
    // Without such an entry, the empty dictionary stands in, nothing is filtered out, and the
    // catalogue stays untouched.
    const permissions = file.dict(file.catalog.get('Perms')) ?? new Dict();
    // These rights to fill in a form are signed. With a signature that any change breaks, viewers lock all of its fields.
    const left = [...permissions].filter(([right]) => right !== 'UR3' && right !== 'UR');
    if (left.length < permissions.size) {
      file.catalog.set('Perms', new Dict(left));
      file.touchCatalog();
    }
    return writePdf(file, this.#protection.forSaving());
  }

  /**
   * Every method that takes page numbers comes through here, so each of them refuses forms without
   * pages. Number 0 and those past the end find nothing and are refused too.
   */
  #page(number: number): Page {
    this.#requirePages();
    const page = this.#pages[number - 1];
    if (!page) throw new PdfError(`The document has no page ${number}`);
    return page;
  }
}
