/** Finder and ⌘, or File Explorer and Ctrl. */
export function runsOnMac(): boolean {
  return /mac/i.test(navigator.userAgent);
}
