/*
 * Joins the cases for pages, documents, protection and watermarks into a single list, in that
 * order.
 */
import { DOCUMENT_CASES } from './document-cases';
import type { FormCase } from './form-case';
import { PAGE_CASES } from './page-cases';
import { SECURE_CASES } from './secure-cases';
import { WATERMARK_CASES } from './watermark-cases';

export const FORM_CASES: readonly FormCase[] = [...PAGE_CASES, ...DOCUMENT_CASES, ...SECURE_CASES, ...WATERMARK_CASES];
