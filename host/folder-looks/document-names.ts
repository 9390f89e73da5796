import { extname } from 'node:path';

/** The files that a run can read; the page holds a copy of this list that must agree. */
export const SUPPORTED_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    'pdf doc docx docm dotx dotm xls xlsx xlsm xltx xltm ppt pptx png jpg jpeg tif tiff gif bmp webp svg html htm ' +
    'xml csv eps rtf'
  )
    .split(' ')
    .map((extension) => `.${extension}`),
);

export const isSupportedFileName = (name: string): boolean => SUPPORTED_EXTENSIONS.has(extname(name).toLowerCase());

/** Word and its kin put "~$…" beside a document as long as somebody has it open; on a shared drive everybody sees it. */
export const isHiddenFileName = (name: string): boolean => name.startsWith('.') || name.startsWith('~$');
