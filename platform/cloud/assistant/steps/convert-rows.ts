/*
 * Describes the steps that turn files into another format, and gets their settings from what a
 * person wrote. Rows with settings have a `read`, which matches patterns against the text and
 * answers values as strings; the rows that make plain PDFs have none. Page numbers arrive counted
 * from 0 and leave as ranges counted from 1.
 */
import { pageGroupsIn, pagesIn } from '../reading/pages';
import { choose, only } from './step-row';
import type { StepRow } from './step-row';

/**
 * Reads just the two ends, so a group has to be one ascending run: [1, 2, 3] gives "2-4". The set
 * drops the second end when both are the same, so [6] gives "7" and not "7-7".
 */
const rangeOf = (pages: readonly number[]): string =>
  [...new Set([pages[0], pages.at(-1)])].map((page = 0) => page + 1).join('-');

/** What these steps make of what is told by `formats`; their phrases are only what else people say. */
export const CONVERT_ROWS: readonly StepRow[] = [
  {
    id: 'office-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of Word, Excel and PowerPoint files',
    called: 'word|office|excel|powerpoint to pdf',
  },
  {
    id: 'image-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of images',
    called: 'image to pdf',
  },
  {
    id: 'misc-to-pdf',
    title: 'Convert to PDF',
    does: 'makes PDFs of web pages, tables and texts',
    called: 'html|csv|rtf to pdf',
  },
  {
    id: 'pdf-to-office',
    title: 'Convert to Office',
    does: 'makes Office files that can be edited',
    called: 'pdf to word|excel|powerpoint|office',
    mentions: '',
    says: 'make * change',
    read: (text) =>
      choose('to', text, [
        ['xlsx', /\bexcel|\bxlsx?\b|\bspread ?sheet|\bworkbook/i],
        ['pptx', /\bpower ?point|\bpptx?\b|\bslide|\bpresentation/i],
        ['docx', /\bword\b|\bdocx?\b/i],
      ]),
  },
  {
    id: 'pdf-to-image',
    title: 'Convert to images',
    does: 'makes an image of each page',
    called: 'pdf to images',
    topic: 'pages',
    // Format and pages are read apart, so either can be told alone. Groups [1, 2, 3] and [6]
    // become "2-4, 7".
    read: (text) => ({
      ...choose('to', text, [
        ['jpeg', /\bjpe?gs?\b|\bphoto/i],
        ['png', /\bpngs?\b/i],
      ]),
      ...only('pageRange', pagesIn(text).length > 0 ? pageGroupsIn(text).map(rangeOf).join(', ') : undefined),
    }),
  },
  {
    id: 'pdf-to-pdfa',
    title: 'Archive',
    does: 'makes PDF/A files, which stay readable for decades',
    called: 'pdf/a|pdfa; archive',
    says: `
      archive; keep * years|decades|forever|long; long term; last forever|decades; last #|ten|twenty|many years;
      years from now; open|read in #; for|in #|ten|twenty|many years; future proof; retention; iso 19005`,
    // "PDF/A-2B" gives "2b"; a bare "PDF/A" hands `only` undefined.
    read: (text) => only('conformance', /\b([123]b)\b/i.exec(text)?.[1]?.toLowerCase()),
  },
];
