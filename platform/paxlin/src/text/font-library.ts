import { createRequire } from 'node:module';
import type * as Fontkit from 'fontkit';

let library: typeof Fontkit | undefined;

/** Loads the font library at its first use: it is larger than all other code here, and few documents need it. */
export function fontLibrary(): typeof Fontkit {
  if (!library) {
    const loaded: unknown = createRequire(import.meta.url)('fontkit');
    if (!isFontLibrary(loaded)) throw new Error('The font library could not be loaded');
    library = loaded;
  }
  return library;
}

function isFontLibrary(value: unknown): value is typeof Fontkit {
  return typeof value === 'object' && value !== null && 'create' in value && typeof value.create === 'function';
}
