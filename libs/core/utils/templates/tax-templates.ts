/*
 * Defines four tax workflows that assemble, redact, archive or read out filings. Those that start
 * from scans begin with `readEnglish`, which sets the OCR language to English, so forms in other
 * languages need a step with another value. The three that produce documents set properties and
 * convert to PDF/A, while the fourth ends in extracted data.
 */
import {
  defineTemplates,
  findPii,
  optimizeFor,
  protectAllowing,
  readEnglish,
  setProperties,
  step,
  toArchive,
} from './template';

/**
 * The cross-border list has 16 types: the 15 of `PEOPLE_AND_ACCOUNTS` without the three for
 * payment cards, plus two UK numbers, one Canadian and one Indian. It is written out because the
 * shared constant can be extended but not shortened. Form extraction contains `extract-tables`,
 * the step whose absence also hides the general `Extract Tables` template, so the two disappear
 * together.
 */
export const TAX_TEMPLATES = defineTemplates('Tax', [
  {
    id: 'tax-return-assembly',
    name: 'Tax Return Assembly',
    description:
      'Territory tax teams submit sections in Word/Excel. Convert to PDF, merge into a single filing pack, set filing metadata, flatten, convert to PDF/A for archival, and secure with password protection.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      setProperties('Tax Return Filing Pack', 'Tax', 'Tax Return', 'Tax, Return, Filing'),
      step('flatten-pdf'),
      toArchive(),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'cross-border-filing-redaction',
    name: 'Cross-border Filing Redaction',
    description:
      'Redact PII from tax documents before sharing across jurisdictions. OCR scanned forms, detect all PII types including UK/US/CA/IN government IDs, redact, flatten, tag with filing metadata, and archive to PDF/A.',
    steps: [
      readEnglish(),
      findPii(
        'NAME,EMAIL,PHONE,ADDRESS,SSN,PASSPORT_NUMBER,DRIVER_ID,TAX_ID,BANK_ACCOUNT_NUMBER,BANK_ROUTING,INTERNATIONAL_BANK_ACCOUNT_NUMBER,SWIFT_CODE,UK_NATIONAL_INSURANCE_NUMBER,UK_UNIQUE_TAXPAYER_REFERENCE,CA_SOCIAL_INSURANCE_NUMBER,IN_PERMANENT_ACCOUNT_NUMBER',
      ),
      step('redact-pdf'),
      step('flatten-pdf'),
      setProperties(
        'Cross-border Filing — PII Redacted',
        'Tax',
        'Cross-border Tax Filing',
        'Tax, Cross-border, Redacted',
      ),
      toArchive(),
    ],
  },
  {
    id: 'tax-correspondence-archive',
    name: 'Tax Correspondence Archive',
    description:
      'High-volume tax correspondence (letters, notices, filings) — OCR scanned pages, optimize for storage efficiency, tag with client/year/territory metadata, and archive to PDF/A.',
    steps: [
      readEnglish(),
      optimizeFor('minimal-file-size'),
      setProperties('Tax Correspondence', 'Tax', 'Tax Correspondence Archive', 'Tax, Correspondence, Archive'),
      toArchive(),
    ],
  },
  {
    id: 'tax-form-data-extraction',
    name: 'Tax Form Data Extraction',
    description:
      'Extract form field values and table data from submitted tax forms for validation against source systems. OCR scanned forms first, then extract structured data.',
    steps: [readEnglish(), step('extract-form-fields'), step('extract-tables')],
  },
]);
