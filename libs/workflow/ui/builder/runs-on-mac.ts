/** Decides between "Finder" and "File Explorer" in labels, and between ⌘ and Ctrl in shortcuts. */
export function runsOnMac(): boolean {
  return /mac/i.test(navigator.userAgent);
}
