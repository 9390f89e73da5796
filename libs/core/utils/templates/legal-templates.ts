/*
 * Defines four legal workflows, two that redact documents and two that file or preserve them. In
 * the redacting ones a locating step always comes between OCR and `redact-pdf`, since OCR gives
 * the text to search and the search gives the regions to redact. All four set their properties
 * before converting to PDF/A, and those that protect do so after it.
 */
import {
  defineTemplates,
  findPii,
  PEOPLE_AND_ACCOUNTS,
  protectAllowing,
  readEnglish,
  setProperties,
  step,
  toArchive,
} from './template';

/**
 * Contract review finds its regions by words and not by PII type: `extract-text-bounding-boxes`
 * gets seven terms in one comma-separated string, where litigation production calls `findPii`.
 * Without that step `redact-pdf` would have no regions from this workflow to work on. The
 * parameter must keep the name `texts`, because the spec fails on a value whose name the block
 * does not know.
 */
export const LEGAL_TEMPLATES = defineTemplates('Legal Services', [
  {
    id: 'contract-review-preparation',
    name: 'Contract Review Preparation',
    description:
      'OCR scanned contracts, search and locate key terms (liability, indemnity, termination clauses), redact confidential terms for counterparty review, flatten, tag with matter metadata, and archive to PDF/A.',
    steps: [
      readEnglish(),
      step('extract-text-bounding-boxes', {
        texts: 'liability,indemnity,termination,limitation,confidential,warranty,damages',
      }),
      step('redact-pdf'),
      step('flatten-pdf'),
      setProperties('Contract Review — Redacted', 'Legal', 'Contract Review', 'Contract, Legal, Review, Redacted'),
      toArchive(),
    ],
  },
  {
    id: 'litigation-document-production',
    name: 'Litigation Document Production',
    description:
      'E-discovery preparation: OCR scanned documents, detect all PII, redact privileged content, flatten, tag with case metadata, archive to PDF/A, and protect for production.',
    steps: [
      readEnglish(),
      findPii(PEOPLE_AND_ACCOUNTS),
      step('redact-pdf'),
      step('flatten-pdf'),
      setProperties(
        'Litigation Production Document',
        'Legal',
        'Litigation Production',
        'Litigation, E-discovery, Redacted',
      ),
      toArchive(),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'regulatory-filing-pack',
    name: 'Regulatory Filing Pack',
    description:
      'Assemble multi-section regulatory submission from Office docs, merge into a single filing, set filing metadata, convert to PDF/A for regulatory compliance, and protect.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      setProperties('Regulatory Filing', 'Legal', 'Regulatory Submission', 'Regulatory, Filing, Compliance'),
      toArchive(),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'legal-hold-archive',
    name: 'Legal Hold Archive',
    description:
      'Preserve documents under legal hold — flatten all interactive elements, strip edit permissions, tag with case metadata, and archive to PDF/A.',
    steps: [
      step('flatten-pdf'),
      setProperties('Legal Hold Document', 'Legal', 'Legal Hold', 'Legal Hold, Preserved'),
      toArchive(),
      step('protect-pdf'),
    ],
  },
]);
