/*
 * Declares the steps that rearrange pages or whole PDFs or change a PDF's metadata, with the
 * fields that each step offers. defineBlocks runs once, on import, and adds the category, here
 * 'Organize' made from 'organize', and the shared defaults for whatever a definition leaves out.
 * The result is spread into TOOL_CATALOG between the optimize and protect steps, so the order here
 * is also the order there.
 */
import { choice, defineBlocks, parameter } from './define';

/**
 * Page numbers start at 0 here, so the split default '0,1|2,3' puts the first two pages in one
 * file and the next two in another. Rotation takes a single integer instead, and its minimum has
 * to stay at -1, since that value stands for all pages. Defaults are strings even for integer
 * fields. A turn of 270° clockwise ends where 90° counter-clockwise does, hence that label. Keep
 * an id when its name changes: FORMER_BLOCK_NAMES points to 'rotate-pdf', 'delete-pages' and
 * 'set-pdf-properties'.
 */
export const ORGANIZE_BLOCKS = defineBlocks('organize', [
  {
    id: 'rotate-pdf',
    name: 'Rotate pages',
    method: 'rotate',
    family: 'platform/transformations',
    outputType: 'file',
    parameters: [
      parameter('integer', 'page_index', 'Page Index (0-based, -1 for all pages)', { defaultValue: '-1', min: -1 }),
      choice('dropdown', 'amount', 'Rotation Angle', '90', [
        ['90', '90° clockwise'],
        ['180', '180°'],
        ['270', '90° counter-clockwise'],
      ]),
    ],
    description: 'Rotate pages within a PDF to the desired orientation.',
    inputTypes: 'PDF',
    outputLabel: 'Rotated PDF',
    useCases: ['Fix landscape-scanned pages', 'Correct upside-down scans', 'Standardize page orientation'],
    creditCostMode: 'perDocument',
  },
  {
    id: 'delete-pages',
    name: 'Delete pages',
    method: 'delete',
    family: 'transformations',
    outputType: 'file',
    parameters: [
      parameter('text', 'pageIndices', 'Pages to Delete (0-based, comma-separated)', { placeholder: 'e.g. 0, 2, 5' }),
    ],
    description: 'Remove specific pages from a PDF document.',
    inputTypes: 'PDF',
    outputLabel: 'PDF with pages removed',
    useCases: ['Remove blank pages', 'Strip cover sheets', 'Delete unwanted sections'],
    creditCostMode: 'perDocument',
  },
  {
    id: 'split-pdf',
    name: 'Split PDF',
    method: 'split',
    family: 'transformations',
    outputType: 'file',
    parameters: [
      parameter('text', 'pageIndices', 'Page Ranges (0-based; use | to separate files)', {
        defaultValue: '0,1|2,3',
        placeholder: 'e.g. 0,1|2,3',
      }),
    ],
    description: 'Split a PDF into multiple documents by page range.',
    inputTypes: 'PDF',
    outputLabel: 'Split PDFs',
    useCases: ['Extract specific chapters', 'Separate individual invoices', 'Break up large documents'],
    creditCostMode: 'perDocument',
  },
  {
    id: 'merge-pdfs',
    name: 'Merge PDFs',
    method: 'merge',
    family: 'transformations',
    outputType: 'file',
    parameters: [
      choice(
        'dropdown',
        'mergeOrder',
        'Sort Order',
        'asc',
        [
          ['asc', 'Alphabetical A→Z'],
          ['desc', 'Alphabetical Z→A'],
          ['natural', 'Natural Sort'],
        ],
        {
          description:
            'The order files are combined in. A→Z and Z→A sort by file name alphabetically. Natural Sort keeps embedded numbers in human order, so "file2" comes before "file10" (plain alphabetical would put "file10" first).',
        },
      ),
    ],
    description: 'Combine multiple PDF files into a single document.',
    inputTypes: 'PDF',
    outputLabel: 'Merged PDF',
    useCases: ['Combine report sections', 'Merge scanned batches', 'Create document packages'],
    creditCostMode: 'perDocument',
  },
  {
    id: 'set-pdf-properties',
    name: 'Set PDF properties',
    method: 'set-properties',
    family: 'transformations',
    outputType: 'file',
    parameters: [
      parameter('text', 'title', 'Title'),
      parameter('text', 'author', 'Author'),
      parameter('text', 'subject', 'Subject'),
      parameter('text', 'keywords', 'Keywords', { placeholder: 'e.g. report, finance, Q3' }),
    ],
    description: 'Set metadata properties such as title, author, subject, and keywords.',
    inputTypes: 'PDF',
    outputLabel: 'PDF with updated properties',
    useCases: ['Add document metadata', 'Set author information', 'Tag documents with keywords'],
    creditCostMode: 'perDocument',
  },
]);
