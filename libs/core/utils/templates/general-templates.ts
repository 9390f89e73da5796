/*
 * Offers five basic workflows of one or two steps each, which open the list of existing templates.
 */
import { ALL_PII_TYPES } from '../tool-catalog/pii-types';
import { defineTemplates, findPii, optimizeFor, step } from './template';

/**
 * The ids differ only in their last digits, 801 to 805, so a copied entry needs a new one: the
 * spec rejects duplicates. That spec also looks up `Merge & Protect` and `Extract Tables` by name,
 * the first as offered and the second as hidden, so renaming either one means changing the spec as
 * well.
 */
export const GENERAL_TEMPLATES = defineTemplates('General Purpose', [
  {
    id: 'a1b2c3d4-e5f6-7890-abcd-ef1234567801',
    name: 'Convert Office to PDF',
    description: 'Convert Microsoft Office documents (Word, Excel, PowerPoint) to PDF in a single step.',
    steps: [step('office-to-pdf')],
  },
  {
    id: 'a1b2c3d4-e5f6-7890-abcd-ef1234567802',
    name: 'Merge & Protect',
    description: 'Merge multiple PDFs into one document and then apply password protection.',
    steps: [step('merge-pdfs'), step('protect-pdf')],
  },
  {
    id: 'a1b2c3d4-e5f6-7890-abcd-ef1234567803',
    name: 'Extract Tables',
    description: 'Extract tabular data from PDF pages as structured JSON.',
    steps: [step('extract-tables')],
  },
  {
    id: 'a1b2c3d4-e5f6-7890-abcd-ef1234567804',
    name: 'Detect PII & Redact',
    description:
      'Detect all personally identifiable information with full PII type coverage, then redact the detected regions.',
    steps: [findPii(ALL_PII_TYPES), step('redact-pdf')],
  },
  {
    id: 'a1b2c3d4-e5f6-7890-abcd-ef1234567805',
    name: 'Optimize Batch',
    description: 'Optimize PDFs for minimal file size and then flatten form fields.',
    steps: [optimizeFor('minimal-file-size'), step('flatten-pdf')],
  },
]);
