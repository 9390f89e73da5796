/*
 * Describes six audit workflows as ordered lists of steps, from assembling evidence to pulling
 * data out of client scans. Nothing runs here: each helper returns a record with a block's method,
 * its name and the values that the template sets. The order within a list carries the meaning.
 * Reading scans comes before any step that needs their text, `findPii` comes before `redact-pdf`
 * because redaction works on the regions found, and `flatten-pdf` follows redaction. Where a
 * template archives and protects, protection is the last step.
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
 * PII types travel as one comma-separated string without spaces, and the spec splits it at the
 * commas, so a stray space would make a type unknown. The evidence package joins the 15 shared
 * types and two UK numbers with a comma of its own, which gives 17. The compliance review spells
 * out its 29 types, so a type new to the catalogue reaches it only when added here. The evidence
 * package's description promises 10 operations and its list has ten steps: change both together.
 * The intake template ends in two extraction steps, and it is hidden as a whole if either is not
 * offered.
 */
export const AUDIT_TEMPLATES = defineTemplates('Audit & Assurance', [
  {
    id: 'audit-evidence-package',
    name: 'Audit Evidence Package',
    description:
      'End-to-end audit document pipeline: convert mixed Office inputs to PDF, OCR scanned annexures, merge into a single evidence pack, tag with audit metadata, detect and redact PII, flatten, optimize for minimal file size, convert to PDF/A for archival, and password protect for distribution. Demonstrates 10 platform operations in a single workflow.',
    steps: [
      step('office-to-pdf'),
      readEnglish(),
      step('merge-pdfs'),
      setProperties('Audit Evidence Package', 'Audit & Assurance', 'Audit Evidence', 'Audit, Evidence, Confidential'),
      findPii(`${PEOPLE_AND_ACCOUNTS},UK_NATIONAL_INSURANCE_NUMBER,UK_UNIQUE_TAXPAYER_REFERENCE`),
      step('redact-pdf'),
      step('flatten-pdf'),
      optimizeFor('minimal-file-size'),
      toArchive(),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'pii-compliance-review',
    name: 'Client PII Compliance Review',
    description:
      'AI-driven compliance pipeline for client-submitted documents: OCR scanned pages, detect all PII categories (personal, financial, government IDs across UK/US/CA/IN), redact detected regions, flatten to lock redactions, tag with compliance metadata, and convert to PDF/A for the regulated archive.',
    steps: [
      readEnglish(),
      findPii(
        'NAME,AGE,DATE_TIME,DATE_OF_BIRTH,EMAIL,PHONE,ADDRESS,SSN,PASSPORT_NUMBER,DRIVER_ID,TAX_ID,BANK_ACCOUNT_NUMBER,BANK_ROUTING,CREDIT_DEBIT_NUMBER,CREDIT_DEBIT_CVV,CREDIT_DEBIT_EXPIRY,INTERNATIONAL_BANK_ACCOUNT_NUMBER,SWIFT_CODE,IBAN,UK_NATIONAL_INSURANCE_NUMBER,UK_NATIONAL_HEALTH_SERVICE_NUMBER,UK_TAXPAYER_REFERENCE,UK_UNIQUE_TAXPAYER_REFERENCE,CA_SOCIAL_INSURANCE_NUMBER,CA_HEALTH_NUMBER,IN_AADHAAR,IN_VOTER_NUMBER,IN_PERMANENT_ACCOUNT_NUMBER,IN_NREGA',
      ),
      step('redact-pdf'),
      step('flatten-pdf'),
      setProperties(
        'Compliance Review — PII Redacted',
        'Risk Assurance',
        'PII Compliance Review',
        'PII, Compliance, GDPR, Redacted',
      ),
      toArchive(),
    ],
  },
  {
    id: 'engagement-deliverable',
    name: 'Engagement Deliverable Pack',
    description:
      'Assemble a client-ready deliverable from multiple contributors: convert Office documents to PDF, merge all sections into a single pack, set engagement metadata, optimize for web delivery, flatten all fields, convert to PDF/A for the archive, and password protect for external distribution.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      setProperties('Engagement Deliverable', 'Advisory', 'Client Deliverable', 'Engagement, Deliverable, Advisory'),
      optimizeFor('web'),
      step('flatten-pdf'),
      toArchive(),
      protectAllowing('print', 'copy', 'print-hq'),
    ],
  },
  {
    id: 'working-paper-standardization',
    name: 'Working Paper Standardization',
    description:
      'Standardize incoming audit working papers in mixed formats to searchable, metadata-tagged PDF/A for the engagement file. Convert Office inputs, OCR scanned pages, tag with engagement metadata, optimize, and archive.',
    steps: [
      step('office-to-pdf'),
      readEnglish(),
      setProperties('Audit Working Paper', 'Audit & Assurance', 'Working Paper', 'Audit, Working Paper'),
      optimizeFor('minimal-file-size'),
      toArchive(),
    ],
  },
  {
    id: 'client-document-intake',
    name: 'Client Document Intake',
    description:
      'OCR client-submitted scans, then extract tables and form field data for ingestion into audit workpapers or data analytics platforms.',
    steps: [readEnglish(), step('extract-tables'), step('extract-form-fields')],
  },
  {
    id: 'engagement-letter-assembly',
    name: 'Engagement Letter Assembly',
    description:
      'Multiple contributors provide letter sections in Office. Convert to PDF, merge into a single document, tag with engagement metadata, brand with watermark, and protect for client delivery.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      setProperties('Engagement Letter', 'Audit & Assurance', 'Engagement Letter', 'Engagement, Letter, Audit'),
      step('watermark-pdf'),
      protectAllowing('print', 'print-hq'),
    ],
  },
]);
