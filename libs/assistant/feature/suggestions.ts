export interface AssistantSuggestion {
  /** Identifies the suggestion in analytics, even if its text or place changes. */
  readonly id: string;
  readonly text: string;
}

export const SUGGESTIONS: readonly AssistantSuggestion[] = [
  { id: 'compress_merge', text: 'Build a workflow that compresses PDFs and merges them into one file' },
  { id: 'ocr_redact', text: 'OCR scanned documents and remove personal information' },
  { id: 'convert_watermark', text: 'Convert Word documents to PDF and add a watermark' },
];
