import { getFileName } from '@orvend/core-utils';

export { getFileName };

export function getFileNameWithoutExtension(path: string): string {
  const name = getFileName(path);
  const dot = name.lastIndexOf('.');
  return dot < 0 ? name : name.slice(0, dot);
}

/** The name may lead through folders of its own, with "/" between them. */
export function joinPath(folder: string, name: string): string {
  // Outside Windows, "\" is a character like any other.
  const separator = folder.includes('\\') && !folder.startsWith('/') ? '\\' : '/';
  return `${folder.replace(/(?<![/\\])[/\\]+$/, '')}${separator}${name}`;
}
