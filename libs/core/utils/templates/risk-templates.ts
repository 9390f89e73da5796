/*
 * Defines three compliance workflows: one redacts identity papers, one standardizes reports and
 * one draws data from vendor forms. Their steps are stored records, looked up again by method and
 * name when templates are filtered.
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
 * The AML list names 12 types of its own and does not build on `PEOPLE_AND_ACCOUNTS`: it adds date
 * of birth and `IBAN`, and leaves out email, phone, tax id and card details. A change to the
 * shared constant therefore does not reach it. Vendor intake needs both extraction steps, so it is
 * offered only when both of them are.
 */
export const RISK_TEMPLATES = defineTemplates('Risk & Compliance', [
  {
    id: 'aml-kyc-document-processing',
    name: 'AML / KYC Document Processing',
    description:
      'Process identity documents and bank statements for anti-money-laundering checks: OCR scans, detect PII for audit trail, redact for working copies, tag with case metadata, flatten, and secure.',
    steps: [
      readEnglish(),
      findPii(
        'NAME,DATE_OF_BIRTH,ADDRESS,SSN,PASSPORT_NUMBER,DRIVER_ID,BANK_ACCOUNT_NUMBER,BANK_ROUTING,INTERNATIONAL_BANK_ACCOUNT_NUMBER,SWIFT_CODE,IBAN,UK_NATIONAL_INSURANCE_NUMBER',
      ),
      step('redact-pdf'),
      setProperties('AML/KYC Review', 'Risk Assurance', 'AML/KYC', 'AML, KYC, Compliance'),
      step('flatten-pdf'),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'regulatory-report-standardization',
    name: 'Regulatory Report Standardization',
    description:
      'Standardize reports from multiple source systems — convert Office documents to PDF, set metadata, optimize for storage, and archive to compliant PDF/A.',
    steps: [
      step('office-to-pdf'),
      setProperties('Regulatory Report', 'Risk Assurance', 'Regulatory Report', 'Regulatory, Compliance, Report'),
      optimizeFor('minimal-file-size'),
      toArchive(),
    ],
  },
  {
    id: 'third-party-risk-intake',
    name: 'Third-party Risk Document Intake',
    description:
      'Vendor-submitted questionnaires and certifications — OCR scanned documents, extract table data for risk scoring, extract form field values, tag with vendor metadata, and archive to PDF/A.',
    steps: [
      readEnglish(),
      step('extract-tables'),
      step('extract-form-fields'),
      setProperties('Third-party Risk Assessment', 'Risk Assurance', 'Vendor Risk', 'Third-party, Vendor, Risk'),
      toArchive(),
    ],
  },
]);
