// Paths of any system, told apart by the slashes that stand in them.

export function getFileName(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

/** From the outermost folder to the last one. */
export function pathSegments(path: string): string[] {
  return path.split(/[/\\]/).filter(Boolean);
}

/** What people call a folder; a path without a name stands for itself. */
export function folderName(path: string): string {
  return pathSegments(path).at(-1) ?? path;
}

/** Keeps a name that is read from the right from turning the order of what stands beside it, such as numbers. */
export function isolatedName(name: string): string {
  return /[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(name) ? `\u2068${name}\u2069` : name;
}
