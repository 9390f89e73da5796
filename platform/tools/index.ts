export { closeToOthers } from './close-to-others';
export { oneAfterAnother } from './one-after-another';
export { isEndSigns, newEndSigns, packSafely } from './pack-safely.js';
export type { EndSigns } from './pack-safely.js';
export { endThread, runStoppably } from './thread-end';
export { decodeAs, decodeText, decodeUnicode, decodeWindows } from './text-encoding';
