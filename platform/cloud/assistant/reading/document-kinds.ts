/** What people call their documents, for patterns. */
export const DOCUMENT_KINDS =
  'letter|invoice|receipt|payslip|contract|lease|offer|bill|statement|report|certificate|application';
