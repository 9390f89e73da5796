/*
 * Builds three consulting workflows as plain records when the module loads. The helpers from
 * `./template` look up each block in the catalogue and store only the values set here, and
 * `defineTemplates` adds the category and schema version.
 */
import { defineTemplates, optimizeFor, protectAllowing, readEnglish, setProperties, step } from './template';

/**
 * Steps are listed in working order: Office files and images become PDF before `merge-pdfs`, and
 * protection, where there is any, comes last. The permissions are joined into one string, so the
 * proposal stores `print,copy,print-hq`, while the research report leaves out `copy` and stores
 * `print,print-hq`.
 */
export const ADVISORY_TEMPLATES = defineTemplates('Advisory & Consulting', [
  {
    id: 'proposal-assembly',
    name: 'Proposal Assembly',
    description:
      'RFP response sections from SMEs in Office — convert to PDF, merge into a single document, brand with confidential watermark, set engagement metadata, optimize for email delivery, and protect.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      step('watermark-pdf'),
      setProperties('Proposal', 'Advisory', 'Client Proposal', 'Proposal, RFP, Advisory'),
      optimizeFor('web'),
      protectAllowing('print', 'copy', 'print-hq'),
    ],
  },
  {
    id: 'research-report-distribution',
    name: 'Research Report Distribution',
    description:
      'Analyst reports for client distribution — convert Office inputs to PDF, merge appendices, optimize for email delivery, watermark as confidential, and protect.',
    steps: [
      step('office-to-pdf'),
      step('merge-pdfs'),
      optimizeFor('minimal-file-size'),
      step('watermark-pdf'),
      protectAllowing('print', 'print-hq'),
    ],
  },
  {
    id: 'workshop-output-digitization',
    name: 'Workshop Output Digitization',
    description:
      'Photos and scanned whiteboard images from client workshops — convert images to PDF, OCR handwriting, merge into a session pack, set metadata, and optimize.',
    steps: [
      step('image-to-pdf'),
      readEnglish(),
      step('merge-pdfs'),
      setProperties('Workshop Output', 'Advisory', 'Workshop Documentation', 'Workshop, Advisory'),
      optimizeFor('minimal-file-size'),
    ],
  },
]);
