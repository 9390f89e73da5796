/*
 * Defines five workflows for transactions, from preparing a data room to archiving signed papers.
 * Each is a list of records made by the helpers in `./template`, and `workflow-templates.ts`
 * places the group last among the existing templates. Scans are read before PII is looked for or
 * tables are extracted, because both need text to work on.
 */
import {
  defineTemplates,
  findPii,
  optimizeFor,
  PEOPLE_AND_ACCOUNTS,
  protectAllowing,
  readEnglish,
  setProperties,
  step,
  toArchive,
} from './template';

/**
 * The transaction archive uses a bare `step('protect-pdf')`, which stores no values and leaves the
 * permissions to the block's defaults; the other protected templates here name theirs. The archive
 * also starts with `merge-pdfs` and has no conversion, so it expects PDFs. Sanitization searches
 * for the shared types alone, without any country's own numbers; those would have to be appended
 * after a comma.
 */
export const DEALS_TEMPLATES = defineTemplates('Deals & Transactions', [
  {
    id: 'due-diligence-data-room',
    name: 'Due Diligence Data Room Prep',
    description:
      'Convert mixed deal documents to PDF, OCR scans, merge by category, set deal metadata, watermark as confidential, and protect for counterparty access.',
    steps: [
      step('office-to-pdf'),
      readEnglish(),
      step('merge-pdfs'),
      setProperties('Due Diligence Package', 'Deals', 'Due Diligence', 'Due Diligence, M&A, Confidential'),
      step('watermark-pdf'),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'vdr-sanitization',
    name: 'Virtual Data Room Sanitization',
    description:
      'Redact PII and commercially sensitive data from documents before uploading to a virtual data room. OCR scans, detect PII, redact, optimize, and tag with deal metadata.',
    steps: [
      readEnglish(),
      findPii(PEOPLE_AND_ACCOUNTS),
      step('redact-pdf'),
      optimizeFor('minimal-file-size'),
      setProperties('VDR Document — Sanitized', 'Deals', 'Virtual Data Room', 'VDR, M&A, Redacted'),
    ],
  },
  {
    id: 'transaction-document-archive',
    name: 'Transaction Document Archive',
    description:
      'Post-close: merge signed transaction documents, flatten signatures and form fields, set deal metadata, archive to PDF/A, and protect.',
    steps: [
      step('merge-pdfs'),
      step('flatten-pdf'),
      setProperties('Transaction Archive', 'Deals', 'Transaction Documents', 'Transaction, Archive, M&A'),
      toArchive(),
      step('protect-pdf'),
    ],
  },
  {
    id: 'financial-model-extraction',
    name: 'Financial Model Extraction',
    description:
      'Extract tables from financial model PDFs for loading into deal analysis tools. OCR scanned pages first, then extract structured tabular data.',
    steps: [readEnglish(), step('extract-tables')],
  },
  {
    id: 'valuation-report-assembly',
    name: 'Valuation Report Assembly',
    description:
      'Assemble valuation report from analyst sections, appendices, and exhibits — convert Office inputs to PDF, merge, tag with deal metadata, optimize for web, archive to PDF/A, and protect.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      setProperties('Valuation Report', 'Deals', 'Valuation', 'Valuation, Deals, Advisory'),
      optimizeFor('web'),
      toArchive(),
      protectAllowing('print', 'copy', 'print-hq'),
    ],
  },
]);
