/*
 * Decides under which content type a file is uploaded and which extensions count as Office
 * formats. The map and the Office list are separate, so a new Office format needs an entry in
 * both: left out of the map, it would go up as a PDF.
 */
import { extensionOf } from '@orvend/core-utils';

const CONTENT_TYPES: ReadonlyMap<string, string> = new Map([
  ['.doc', 'application/msword'],
  ['.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['.docm', 'application/vnd.ms-word.document.macroEnabled.12'],
  ['.dotx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.template'],
  ['.dotm', 'application/vnd.ms-word.template.macroEnabled.12'],
  ['.xls', 'application/vnd.ms-excel'],
  ['.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['.xlsm', 'application/vnd.ms-excel.sheet.macroEnabled.12'],
  ['.xltx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.template'],
  ['.xltm', 'application/vnd.ms-excel.template.macroEnabled.12'],
  ['.ppt', 'application/vnd.ms-powerpoint'],
  ['.pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.tiff', 'image/tiff'],
  ['.tif', 'image/tiff'],
  ['.gif', 'image/gif'],
  ['.bmp', 'image/bmp'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
  ['.html', 'text/html'],
  ['.htm', 'text/html'],
  ['.xml', 'application/xml'],
  ['.csv', 'text/csv'],
  ['.eps', 'application/postscript'],
  ['.rtf', 'application/rtf'],
]);

/**
 * Also covers what has no entry in the map: .pdf itself, an unknown extension such as .xyz and an
 * empty path.
 */
const PDF = 'application/pdf';

/** The content type under which a file is uploaded. */
export function getFileMimeType(path: string): string {
  // The keys are lower case and matched exactly, so this counts on `extensionOf` to answer ".png"
  // for "b.PNG", dot included.
  return CONTENT_TYPES.get(extensionOf(path)) ?? PDF;
}

export const OFFICE_EXTENSIONS: readonly string[] = [
  '.doc',
  '.docx',
  '.docm',
  '.dotx',
  '.dotm',
  '.xls',
  '.xlsx',
  '.xlsm',
  '.xltx',
  '.xltm',
  '.ppt',
  '.pptx',
];

/** Takes an extension with its dot. */
export function isOfficeExtension(extension: string): boolean {
  // Lowering the case lets ".DOCX" match; "docx" without its dot would not.
  return OFFICE_EXTENSIONS.includes(extension.toLowerCase());
}
