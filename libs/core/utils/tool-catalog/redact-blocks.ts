/*
 * Declares the redaction step, which has no parameters of its own: it consumes bounding boxes,
 * overriding the default 'nothing', and also asks for asynchronous processing.
 */
import { defineBlocks } from './define';

export const REDACT_BLOCKS = defineBlocks('redact', [
  {
    id: 'redact-pdf',
    name: 'Redact PDF',
    method: 'redact',
    family: 'transformations',
    outputType: 'file',
    consumesType: 'boundingBoxes',
    description: 'Permanently remove content from specified bounding-box regions in a PDF.',
    inputTypes: 'PDF',
    outputLabel: 'Redacted PDF',
    useCases: ['Remove PII before sharing', 'Redact classified information', 'Comply with privacy regulations'],
    creditCostMode: 'perDocument',
    preferAsync: true,
  },
]);
