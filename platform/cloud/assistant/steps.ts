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
  readonly says?: string;
  /** Words that name it only where it stands: "no logo this time". */
  readonly named?: string;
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
      shrink; smaller; small$; small document; small enough; make|want|get small; small make; optimize; less|not big; too|so big; be to big; file size; take|takes ages|forever|long * open|load|send|upload|download; load|open|send * slow; @size; @limit; save|less space|storage;
      load|open fast|faster|quick|quicker; lightweight`,
    takes: { quality: 'profile', size: '', limit: '' },
    usual: { profile: 'minimal-file-size' },
  },
  {
    id: 'ocr-pdf',
    title: 'Make searchable',
    does: 'makes the text searchable',
    says: `
      searchable; ocr; recognition; ^search$; search text|in|it|them|inside|through|function;
      want|can|able|possible|with|for search|find; find * in; cannot|not search|select|copy|mark; can|cannot|able read * text; select|copy text; be only picture; only a picture;
      recognise|recognize text; make|get|extract|want * text out|of|from; digitise|digitize; screen reader; blind; readable text; text search; search not work; accessible; selectable; document|be to|into text; search * words|text|things|anything in`,
    takes: { language: 'language' },
  },
  {
    id: 'rotate-pdf',
    title: 'Rotate',
    does: 'turns the pages',
    says: `
      rotate; make|turn * @angle; turn page$; @angle; sideways; upright; right way up; wrong way up; lie|lying|on * side;
      make|turn|into * landscape|portrait`,
    takes: { angle: 'amount', pages: 'page_index' },
  },
  {
    id: 'delete-pages',
    title: 'Delete pages',
    does: 'leaves out the pages that you name',
    says: `
      remove|skip|without * @pages; cut|take|throw|leave|kick out|away|off * @pages; cut|take|throw|leave|kick|put * @pages * out|away|off;
      @pages * not want|need|belong; @pages out|away|off|go|gone|disappear; @pages * have|has|must|should|can * go|out|away; remove page`,
    takes: { pages: 'pageIndices' },
    lists: ['pageIndices'],
  },
  {
    id: 'split-pdf',
    title: 'Split',
    does: 'makes several files of each document',
    says: `
      split; cut it|them|document; only * @pages; @pages only$; keep|extract @pages; @pages * extract; @pages * own|separate|another|new document; @pages * in|into one|a new|separate|single|extra document; @pages be for; @pages belong to; @pages be|together * one document;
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
      merge; become one; one|single|1 document|book|booklet|bundle|binder|package|piece; one long|big document; all|everything in|into a document; in|into|to|as one|1; into|in|as a single; together$; add|make|bring|stick|glue|tape|staple|pack|all|everything|belong|go * together`,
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
    named: 'password',
    title: 'Protect',
    does: 'locks the documents with a password',
    says: `
      lock; add|want|with|forgot|missing protection; add|want|use|with|a|change|new|replace * password; ^password on|for; password must|should be; with @secret|@master; must|should open * with @secret|@master; @rights; nobody * open; only * can open; only i|me|we|us * open;
      nobody|not|cannot * without * password; should|must be * locked; should|must have|get * password; should|must be locked with @secret|@master; ask * code|password|pin * @secret|@master`,
    takes: { secret: 'userPassword', master: 'ownerPassword', rights: 'permissions' },
    // A plain "lock them" asks for a password to open the file, and forbids nothing.
    usual: { permissions: '' },
  },
  {
    id: 'unprotect-pdf',
    title: 'Unlock',
    does: 'takes the password off',
    says: `
      unlock; @key; password locked; remove|take|throw * password|lock; without password|lock|protection; not want|need * password; unlock * @secret|@master; ^open with @secret|@master; open it|them|document with @secret|@master; want * open; cannot open * password; it|document|they ask password; password * out|off|away|gone;
      be|came|come|get|got * locked; locked > document; has|have|got|there|theres|came|come|be|with > password on|already;
      has|have|got|there|theres * password; sends|sent|come|came|arrive|get|got * with password; ask|asks for password; i|we cannot open; without one`,
    takes: { key: 'password', secret: 'password', master: 'password' },
  },
  {
    id: 'watermark-pdf',
    named: 'watermark',
    title: 'Add watermark',
    does: 'puts an image on the pages',
    says: `add|want|with * watermark; ^watermark; watermark$; watermark * on|at|in|behind|below|under|over|across|must|should|to|around|@place|@opacity|@depth|@pages; mark|add|write * @name|@text * on|page|across;
      ^@name|@text across|on * page|document; add * picture on|to * page`,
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
      redact; ^black * @data|@words|@name; black bars|boxes; must|should|has be black; make|paint|turn * black|unreadable; black|blot|cross|white|paint out|over; cover * up; remove|without|tidy * ${WORDS}; take out|off|away * ${WORDS}; take * ${WORDS} * out|off|away; not want ${WORDS} * in|there;
      @data|@words|@text * out|off|away|gone|disappear|go; ${WORDS} * must|should|has|have * out|off|away|gone|go|black; ${WORDS} black; ${WORDS} * be unreadable; no ${WORDS}; not|nobody|cannot|forbid * read|contain|know|find * ${WORDS}; ${WORDS} * not|nobody|cannot * in|read|be|appear|stay|online|public; ${WORDS} * not|nobody|cannot be read|show|online|public`,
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
    says: 'archive; @conformance; keep * years|decades|forever; long term|storage|time; for # years',
    takes: { conformance: 'conformance', level: 'conformance' },
  },
  // The formats in a text tell about the others.
  {
    id: 'office-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of Word, Excel and PowerPoint files',
    named: 'office to pdf',
  },
  { id: 'image-to-pdf', title: 'Convert to PDF', does: 'makes PDFs of images', named: 'image to pdf' },
  {
    id: 'misc-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of web pages, tables and texts',
    named: 'html to pdf',
  },
  {
    id: 'pdf-to-office',
    title: 'Convert to Office',
    does: 'makes Office files that can be edited',
    says: 'want|need|must|can change|edit|correct * in word; want|need|must change document$; i|we * change * text|something; i|we|be able change; make * editable; editable version|document; document|want editable',
    readsText: true,
  },
  {
    id: 'pdf-to-image',
    title: 'Convert to images',
    does: 'makes an image of each page',
    named: 'pdf to image',
    says: 'make|take|save|want * picture of @pages|page|@whole',
    takes: { pages: 'pageRange', whole: 'pageRange' },
  },
];

export const rowOf = (id: string): StepRow | undefined => STEP_ROWS.find((row) => row.id === id);

/** What finds the places that Redact blacks out. */
export const FINDERS: readonly string[] = ['extract-pii', 'extract-text-bounding-boxes'];
