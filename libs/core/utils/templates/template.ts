import type { BlockId } from '../models/block';
import type { ParameterValues, PersistedStep, WorkflowDocument } from '../models/workflow';
import { CURRENT_SCHEMA_VERSION } from '../models/workflow';
import { getBlockById } from '../tool-catalog/block-lookup';

const TEMPLATE_BASE = { schemaVersion: CURRENT_SCHEMA_VERSION, createdAt: '', updatedAt: '' };

export type TemplateCategory =
  | 'General Purpose'
  | 'Audit & Assurance'
  | 'Tax'
  | 'Advisory & Consulting'
  | 'Legal Services'
  | 'Risk & Compliance'
  | 'Deals & Transactions';

type Definition = Pick<WorkflowDocument, 'id' | 'name' | 'description' | 'steps'>;

export function defineTemplates(
  category: TemplateCategory,
  definitions: readonly Definition[],
): readonly WorkflowDocument[] {
  return definitions.map((definition) => ({ ...definition, category, ...TEMPLATE_BASE }));
}

/**
 * A step as it would be stored, with only the values that the template sets; the block's defaults fill in the rest.
 * Passwords and the watermark's image are the person's to supply.
 */
export function step(blockId: BlockId, parameterValues: ParameterValues = {}): PersistedStep {
  const { method, name } = getBlockById(blockId);
  return { blockMethod: method, blockName: name, parameterValues };
}

/** What names a person or opens an account; templates add the numbers of the countries they are for. */
export const PEOPLE_AND_ACCOUNTS =
  'NAME,EMAIL,PHONE,ADDRESS,SSN,PASSPORT_NUMBER,DRIVER_ID,TAX_ID,BANK_ACCOUNT_NUMBER,BANK_ROUTING,CREDIT_DEBIT_NUMBER,CREDIT_DEBIT_CVV,CREDIT_DEBIT_EXPIRY,INTERNATIONAL_BANK_ACCOUNT_NUMBER,SWIFT_CODE';

// A new record for each step: no two steps may share their values.
export const readEnglish = () => step('ocr-pdf', { language: 'english' });
export const toArchive = () => step('pdf-to-pdfa', { to: 'pdfa', conformance: '2b' });
export const optimizeFor = (profile: 'web' | 'minimal-file-size') => step('optimize-pdf', { profile });
export const protectAllowing = (...permissions: string[]) =>
  step('protect-pdf', { permissions: permissions.join(',') });
export const findPii = (types: string) => step('extract-pii', { piiTypes: types });
export const setProperties = (title: string, author: string, subject: string, keywords: string) =>
  step('set-pdf-properties', { title, author, subject, keywords });
