/**
 * Chooses a review kind by the file name's extension, whatever its case; an extension in no list
 * makes it "other".
 */
export type ReviewFileKind = 'pdf' | 'office' | 'image' | 'other';

const KINDS: readonly (readonly [ReviewFileKind, readonly string[]])[] = [
  ['pdf', ['.pdf']],
  ['office', ['.doc', '.docx', '.docm', '.dotx', '.dotm', '.xls', '.xlsx', '.xlsm', '.xltx', '.xltm', '.ppt', '.pptx']],
  ['image', ['.png', '.jpg', '.jpeg', '.tif', '.tiff', '.bmp', '.gif', '.webp', '.svg']],
];

/** Takes a file name or a path. */
export function getReviewFileKind(fileName: string): ReviewFileKind {
  const dot = fileName.lastIndexOf('.');
  // The dot stays in the slice because the lists hold it: "REPORT.PDF" gives ".pdf".
  const extension = dot < 0 ? '' : fileName.slice(dot).toLowerCase();
  return KINDS.find(([, extensions]) => extensions.includes(extension))?.[0] ?? 'other';
}
