import type { ValueKind } from './reading/candidates';

/** A step's settings, as its block names them. All values are text. */
export type Values = Readonly<Record<string, string>>;

/** One step of the catalogue, and what people can say about its settings. */
export interface StepRow {
  /** Of the block that the application declares. */
  readonly id: string;
  /** For the name of a new workflow, "Compress and merge"; empty for a step that only helps another. */
  readonly title: string;
  /** What it does, after the step's name: "makes the text searchable". */
  readonly does: string;
  /** What everybody has to know who wants it. */
  readonly mind?: string;
  /** What people ask about it. */
  readonly topic?: string;
  /** Which settings are chosen in so many words that they are learned: which way pages are turned. */
  readonly chooses?: string;
  /** Settings whose values are typed, and what kind of value each takes. */
  readonly takes?: Readonly<Record<string, ValueKind>>;
  /** Settings of a new step, where the block's own would surprise; what a wish names counts more. */
  readonly usual?: Values;
  /** Settings that are lists: they grow when somebody names more. */
  readonly lists?: readonly string[];
  /**
   * What a person has to agree to first, however certain it is, since nobody would see in the results that it was wrong.
   * Anything else about such a step is asked in doubt.
   */
  readonly asksFor?: 'everything' | 'nothing' | readonly string[];
  /** It can run on the person's computer; the others need the cloud. */
  readonly isLocal?: true;
  /** It finds nothing in a scan whose text isn't recognised yet. */
  readonly readsText?: true;
}

/** In the order in which they do their work best. */
export const STEP_ROWS: readonly StepRow[] = [
  {
    id: 'unprotect-pdf',
    title: 'Unlock',
    does: 'takes the password off',
    asksFor: 'nothing',
    topic: 'What does unlocking need?',
    isLocal: true,
    takes: { password: 'code' },
  },
  {
    id: 'office-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of Word, Excel and PowerPoint files',
  },
  { id: 'image-to-pdf', title: 'Convert to PDF', does: 'makes PDFs of images' },
  {
    id: 'misc-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of web pages, tables and texts',
  },
  {
    id: 'rotate-pdf',
    title: 'Rotate',
    does: 'turns the pages',
    topic: 'How are pages turned?',
    chooses: 'amount',
    isLocal: true,
    takes: { page_index: 'pages' },
    lists: ['page_index'],
  },
  {
    id: 'delete-pages',
    title: 'Delete pages',
    does: 'leaves out the pages that you name',
    asksFor: ['update_step_parameters'],
    topic: 'Which pages are taken out?',
    isLocal: true,
    takes: { pageIndices: 'pages' },
    lists: ['pageIndices'],
  },
  {
    id: 'ocr-pdf',
    title: 'Make searchable',
    does: 'makes the text searchable',
    topic: 'How well does OCR read?',
    takes: { language: 'language' },
  },
  {
    id: 'merge-pdfs',
    title: 'Merge',
    does: 'joins everything into one document, in the order of the file names',
    mind: 'For another order than that of the file names, put a number in front of each.',
    topic: 'How are files merged?',
    chooses: 'mergeOrder',
    isLocal: true,
    // "10" comes after "2", as people expect.
    usual: { mergeOrder: 'natural' },
  },
  {
    id: 'set-pdf-properties',
    title: 'Set properties',
    does: 'writes title, author, subject and keywords into the file',
    topic: 'Where do title and author stand?',
    takes: { title: 'phrase', author: 'phrase', subject: 'phrase', keywords: 'phrase' },
    lists: ['keywords'],
  },
  {
    id: 'extract-pii',
    title: '',
    does: 'finds the personal information',
    asksFor: 'everything',
    mind: 'The search finds all of a kind, such as all names, and may still miss some: look the results through before others see them.',
    topic: 'What is found and blacked out?',
    takes: { piiTypes: 'data' },
    lists: ['piiTypes'],
    readsText: true,
  },
  {
    id: 'extract-text-bounding-boxes',
    title: '',
    does: 'finds the words to black out',
    asksFor: 'everything',
    mind: 'Words are blacked out only where they stand in full: if a last name has to go by itself too, name it.',
    topic: 'What is found and blacked out?',
    takes: { texts: 'phrase' },
    lists: ['texts'],
    readsText: true,
  },
  {
    id: 'redact-pdf',
    title: 'Redact',
    does: 'blacks out what was found, for good',
    asksFor: 'everything',
    topic: 'What is found and blacked out?',
    readsText: true,
  },
  {
    id: 'watermark-pdf',
    title: 'Add watermark',
    does: 'puts an image on the pages',
    mind: 'A watermark is a picture, not text. Its place, size and transparency are set in the step.',
    topic: 'Where does the picture go?',
    isLocal: true,
    takes: { pageIndices: 'pages' },
    lists: ['pageIndices'],
  },
  {
    id: 'flatten-pdf',
    title: 'Flatten',
    does: 'fixes form fields and comments in the page',
    topic: 'What happens to form fields?',
    isLocal: true,
  },
  {
    id: 'optimize-pdf',
    title: 'Compress',
    does: 'makes the files smaller',
    topic: 'How small and how good do files get?',
    chooses: 'profile',
    usual: { profile: 'minimal-file-size' },
  },
  {
    id: 'pdf-to-pdfa',
    title: 'Archive',
    does: 'makes PDF/A files, which stay readable for decades',
    topic: 'What is an archive file?',
    takes: { conformance: 'level' },
  },
  {
    id: 'protect-pdf',
    title: 'Protect',
    does: 'locks the documents with a password',
    asksFor: ['remove_step', 'update_step_parameters'],
    topic: 'Who can open the files?',
    isLocal: true,
    takes: { userPassword: 'code', ownerPassword: 'code' },
    // A plain "lock them" asks for a password to open the file, and forbids nothing.
    usual: { permissions: '' },
  },
  {
    id: 'split-pdf',
    title: 'Split',
    does: 'makes new files of the pages that you name',
    asksFor: ['update_step_parameters'],
    topic: 'How are files split?',
    isLocal: true,
    takes: { pageIndices: 'pages' },
    lists: ['pageIndices'],
  },
  {
    id: 'pdf-to-office',
    title: 'Convert to Office',
    does: 'makes Office files that can be edited',
    topic: 'How do the Office files look?',
    chooses: 'to',
    readsText: true,
  },
  {
    id: 'pdf-to-image',
    title: 'Convert to images',
    does: 'makes an image of each page',
    topic: 'Which images come out?',
    chooses: 'to',
    takes: { pageRange: 'pages' },
    lists: ['pageRange'],
  },
];

export const rowOf = (id: string): StepRow | undefined => STEP_ROWS.find((row) => row.id === id);

/** What finds the places that Redact blacks out. */
export const FINDERS: readonly string[] = ['extract-pii', 'extract-text-bounding-boxes'];
