/** Exactly the extensions that the main process lists in a documents folder. */
export const EXT_TO_TYPE: ReadonlyMap<string, string> = new Map([
  ['.pdf', 'PDF'],
  ['.doc', 'DOC'],
  ['.docx', 'DOCX'],
  ['.docm', 'DOCX'],
  ['.dotx', 'DOCX'],
  ['.dotm', 'DOCX'],
  ['.xls', 'XLS'],
  ['.xlsx', 'XLSX'],
  ['.xlsm', 'XLSX'],
  ['.xltx', 'XLSX'],
  ['.xltm', 'XLSX'],
  ['.ppt', 'PPT'],
  ['.pptx', 'PPTX'],
  ['.png', 'PNG'],
  ['.jpg', 'JPEG'],
  ['.jpeg', 'JPEG'],
  ['.tif', 'TIFF'],
  ['.tiff', 'TIFF'],
  ['.gif', 'GIF'],
  ['.bmp', 'BMP'],
  ['.webp', 'WEBP'],
  ['.svg', 'SVG'],
  ['.html', 'HTML'],
  ['.htm', 'HTML'],
  ['.xml', 'XML'],
  ['.csv', 'CSV'],
  ['.eps', 'EPS'],
  ['.rtf', 'RTF'],
]);

/** What people call the files of a format. */
const TYPE_TO_LABEL: ReadonlyMap<string, string> = new Map([
  ['PDF', 'PDF'],
  ...['DOC', 'DOCX', 'RTF'].map((type) => [type, 'Word'] as const),
  ...['XLS', 'XLSX'].map((type) => [type, 'Excel'] as const),
  ...['PPT', 'PPTX'].map((type) => [type, 'PowerPoint'] as const),
  ...['PNG', 'JPEG', 'TIFF', 'BMP', 'GIF', 'WEBP', 'SVG', 'EPS'].map((type) => [type, 'image'] as const),
  ['HTML', 'HTML'],
  ['XML', 'XML'],
  ['CSV', 'CSV'],
]);

/** With its dot and in lower case; "" for a name without one. Takes a path as well. */
export function extensionOf(fileName: string): string {
  const dot = fileName.lastIndexOf('.');
  return dot < 0 ? '' : fileName.slice(dot).toLowerCase();
}

/** "" for an extension that no step declares. */
export function fileTypeForExtension(extension: string): string {
  return EXT_TO_TYPE.get(extension.toLowerCase()) ?? '';
}

/** "Word", "image"; "" when there is nothing to say. */
export function formatLabel(extension: string): string {
  return TYPE_TO_LABEL.get(fileTypeForExtension(extension)) ?? '';
}
