import type { TermKind } from './reading/terms';

/** A step's settings, as its block names them. All values are text. */
export type Values = Readonly<Record<string, string>>;

/** One step of the catalogue: how people ask for it or speak of it, and what they can say about its settings. */
export interface StepRow {
  /** Of the block that the application declares. */
  readonly id: string;
  /** For the name of a new workflow, "Compress and merge"; empty for a step that only helps another. */
  readonly title: string;
  /** What it does, after the step's name: "makes the text searchable". */
  readonly does: string;
  /** Phrases that ask for it, or that name it; `PhraseBook` tells how they are written. */
  readonly says: string;
  /** Which setting a value is for. */
  readonly takes?: Readonly<Partial<Record<TermKind, string>>>;
  /** Settings of a new step, where the block's own would surprise; what a wish names counts more. */
  readonly usual?: Values;
  /** Settings that are lists: they grow when somebody names more. */
  readonly lists?: readonly string[];
  /** It finds nothing in a scan whose text isn't recognised yet. */
  readonly readsText?: true;
}

const WORDS = '@data|@words|@name|@text';
const FIELDS = 'fields|answers|annotations|comments|form|forms|entries';

export const STEP_ROWS: readonly StepRow[] = [
  {
    id: 'flatten-pdf',
    title: 'Flatten',
    does: 'fixes form fields and comments in the page',
    says: `
      flatten; fixed part; become|make * part; ${FIELDS} * permanent|fixed|frozen|final|uneditable; freeze; lock * ${FIELDS};
      not|nobody|cannot|forbid * change|fill|type * ${FIELDS}; ${FIELDS} * not|nobody|cannot * change|type`,
  },
  {
    id: 'optimize-pdf',
    title: 'Compress',
    does: 'makes the files smaller',
    says: `
      shrink; small; optimize; less|not big; too|to|so big; file size; take|takes ages|forever|long * open|load|send|upload|download; slow; @size; @limit; save|less space|storage;
      load|open fast|faster|quick|quicker; lightweight`,
    takes: { quality: 'profile', size: '', limit: '' },
    usual: { profile: 'minimal-file-size' },
  },
  {
    id: 'ocr-pdf',
    title: 'Make searchable',
    does: 'makes the text searchable',
    says: `
      searchable; ocr; text recognition; ^search$; search text|in|it|them|inside|through|function;
      want|can|able|possible|with|for search|find; find * in; cannot|not search|select|copy; can|cannot|able read * text; select|copy text; be only picture; only a picture;
      recognise|recognize text; make|get|extract|want * text out|of|from; digitise|digitize; screen reader; blind people; accessible; selectable; search * words|text|things|anything in`,
    takes: { language: 'language' },
  },
  {
    id: 'rotate-pdf',
    title: 'Rotate',
    does: 'turns the pages',
    says: `
      rotate; make * @angle; @angle; sideways; upright; right way up; wrong way up; lie|lying|on * side;
      make|turn|into * landscape|portrait`,
    takes: { angle: 'amount', pages: 'page_index' },
  },
  {
    id: 'delete-pages',
    title: 'Delete pages',
    does: 'leaves out the pages that you name',
    says: `
      remove|skip|without * @pages; cut out * @pages; cut * @pages out; take|throw|leave|kick out|away|off * @pages; take|throw|leave|kick * @pages * out|away|off;
      @pages * throw|kick out|away; @pages * remove; @pages * not want|need|belong; not want|need|belong * @pages; @pages out|away|off|go|gone|disappear; @pages * have|has|must|should|can * go|out|away; remove page`,
    takes: { pages: 'pageIndices' },
    lists: ['pageIndices'],
  },
  {
    id: 'split-pdf',
    title: 'Split',
    does: 'makes several files of each document',
    says: `
      split; cut it|them|document; only * @pages; @pages only$; keep|extract @pages; @pages * extract; @pages * own|separate|another|new document; @pages be for; take|pull|get * @pages * own|separate|new document; @pages be|together * one document;
      cut * into|up|apart; take|pull apart; single pages; page single|separate; @cut; every|each page be; each|every page * own|separate document; document per|for each|every page;
      make|create|into * two|three|four|several document|parts|pieces; make|create new document$; make|create new document with|of|from`,
    takes: { pages: 'pageIndices', cut: 'pageIndices' },
    lists: ['pageIndices'],
  },
  {
    id: 'merge-pdfs',
    title: 'Merge',
    does: 'joins everything into one document',
    says: `
      merge; one|single|1 document; all|everything in|into a document; in|into|to|as one|1; into|in|as a single; together$; add|make|bring|stick|glue|tape|staple|pack|all|everything|belong|go * together`,
    takes: { order: 'mergeOrder' },
  },
  {
    id: 'set-pdf-properties',
    title: 'Set properties',
    does: 'writes title, author, subject and keywords into the file',
    says: '@title; @author; @subject; @keywords; document properties; metadata; add|change|set * author|title|subject',
    takes: { title: 'title', author: 'author', subject: 'subject', keywords: 'keywords' },
  },
  {
    id: 'protect-pdf',
    title: 'Protect',
    does: 'locks the documents with a password',
    says: `
      lock; add|want|use|with|a|change|new|replace * password; ^password on|for; password must|should be; with @secret; must|should open * with @secret; @rights; nobody * open;
      nobody|not|cannot * without * password; should|must be * locked; should|must have|get * password; should|must be locked with @secret; ask * code|password|pin * @secret`,
    takes: { secret: 'userPassword', rights: 'permissions' },
    // A plain "lock them" asks for a password to open the file, and forbids nothing.
    usual: { permissions: '' },
  },
  {
    id: 'unprotect-pdf',
    title: 'Unlock',
    does: 'takes the password off',
    says: `
      unlock; remove|take|throw * password|lock; without password|lock|protection; not want|need * password; unlock * @secret; ^open with @secret; open it|them|document with @secret; want * open; cannot open * password; it|document|they ask password; password * out|off|away|gone;
      be|came|come|get|got * locked; locked * document; be locked with @secret; has|have|got|there|theres|came|come|be|with * password on|already;
      has|have|got|there|theres * password; sends|sent|come|came|arrive|get|got * with password; ask|asks for password; i|we cannot open; without one`,
    takes: { secret: 'password' },
  },
  {
    id: 'watermark-pdf',
    title: 'Add watermark',
    does: 'puts an image on the pages',
    says: `add|want|with * watermark; ^watermark; watermark$; watermark * on|at|in|behind|below|under|over|across|must|should|to|around|@place|@opacity|@depth|@pages; mark|add|write * @name|@text * on|page|across;
      @name|@text across|on * page|document; add * picture on|to * page`,
    takes: {
      place: 'boundingBox',
      opacity: 'opacity',
      depth: 'contentDepth',
      pages: 'pageIndices',
      whole: 'pageIndices',
      text: '',
      name: '',
    },
    lists: ['pageIndices'],
  },
  {
    id: 'redact-pdf',
    title: 'Redact',
    does: 'blacks out what was found, for good',
    says: `
      redact; ^black * @data|@words|@name; black bars|boxes; make|paint|turn * black|unreadable; black|blot|cross|white|paint out|over; cover * up; remove|without * ${WORDS}; take out|off|away * ${WORDS}; take * ${WORDS} * out|off|away; not want ${WORDS} * in|there;
      @data|@words|@text * out|off|away|gone|disappear|go; ${WORDS} * must|should|has|have * out|off|away|gone|go|black; ${WORDS} black; ${WORDS} * be unreadable; no ${WORDS}; not|nobody|cannot|forbid * read|contain|know|find * ${WORDS}; ${WORDS} * not|nobody|cannot * in|read|be|appear|stay`,
    readsText: true,
  },
  {
    id: 'extract-pii',
    title: '',
    does: 'finds the personal information',
    says: 'search personal information',
    takes: { data: 'piiTypes' },
    lists: ['piiTypes'],
    readsText: true,
  },
  {
    id: 'extract-text-bounding-boxes',
    title: '',
    does: 'finds the words to black out',
    says: 'search words to redact',
    takes: { words: 'texts', name: 'texts', text: 'texts' },
    lists: ['texts'],
    readsText: true,
  },
  {
    id: 'pdf-to-pdfa',
    title: 'Archive',
    does: 'makes PDF/A files, which stay readable for decades',
    says: 'archive; @conformance; keep * years|decades|forever; long term; for # years',
    takes: { conformance: 'conformance', level: 'conformance' },
  },
  // The formats in a text tell about the others.
  {
    id: 'office-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of Word, Excel and PowerPoint files',
    says: 'office to pdf',
  },
  { id: 'image-to-pdf', title: 'Convert to PDF', does: 'makes PDFs of images', says: 'image to pdf' },
  {
    id: 'misc-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of web pages, tables and texts',
    says: 'html to pdf',
  },
  {
    id: 'pdf-to-office',
    title: 'Convert to Office',
    does: 'makes Office files that can be edited',
    says: 'i|we * change * text|something; i|we|be able change; make * editable; editable version|document; document|want editable',
    readsText: true,
  },
  {
    id: 'pdf-to-image',
    title: 'Convert to images',
    does: 'makes an image of each page',
    says: 'pdf to image; make|take|save|want * picture of @pages|page|@whole',
    takes: { pages: 'pageRange', whole: 'pageRange' },
  },
];

export const rowOf = (id: string): StepRow | undefined => STEP_ROWS.find((row) => row.id === id);

/** What finds the places that Redact blacks out. */
export const FINDERS: readonly string[] = ['extract-pii', 'extract-text-bounding-boxes'];
