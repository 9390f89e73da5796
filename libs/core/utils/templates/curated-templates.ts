/*
 * Holds the short list of templates for Home and the Workflows page. `workflow-templates.ts`
 * filters it without reordering, so the order written here is the order that people see.
 */
import { ALL_PII_TYPES } from '../tool-catalog/pii-types';
import { defineTemplates, findPii, optimizeFor, protectAllowing, readEnglish, step, toArchive } from './template';

/**
 * Ids and names must differ from those in the other template lists too, since the spec checks them
 * all together. `Compress and combine` optimizes first, so each file is made smaller before the
 * merge. `Pull invoice data` depends on `extract-invoice` and drops out while that step is not
 * offered.
 */
export const ALL_CURATED_WORKFLOW_TEMPLATES = defineTemplates('General Purpose', [
  {
    id: 'curated-archive-invoices',
    name: 'Archive invoices',
    description: 'Flatten invoices, convert them to PDF/A for long-term storage, then password protect them.',
    steps: [step('flatten-pdf'), toArchive(), protectAllowing('print', 'print-hq')],
  },
  {
    id: 'curated-compress-and-combine',
    name: 'Compress and combine',
    description: 'Make files smaller, then merge everything into a single PDF to share.',
    steps: [optimizeFor('minimal-file-size'), step('merge-pdfs')],
  },
  {
    id: 'curated-make-scans-searchable',
    name: 'Make scans searchable',
    description: 'Run OCR on scanned documents, then remove personal information.',
    steps: [readEnglish(), findPii(ALL_PII_TYPES), step('redact-pdf')],
  },
  {
    id: 'curated-pull-invoice-data',
    name: 'Pull invoice data',
    description: 'Make scans searchable, then save supplier, totals and line items as data.',
    steps: [readEnglish(), step('extract-invoice')],
  },
  {
    id: 'curated-share-safely',
    name: 'Share safely',
    description: 'Remove personal information, then password protect.',
    steps: [findPii(ALL_PII_TYPES), step('redact-pdf'), protectAllowing('print', 'print-hq')],
  },
  {
    id: 'curated-brand-and-protect',
    name: 'Brand and protect',
    description: 'Add your logo as a watermark, then password protect the files.',
    steps: [step('watermark-pdf'), protectAllowing('print', 'print-hq')],
  },
]);
