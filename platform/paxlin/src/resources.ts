import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

/** A file that the build has put beside the library's module. */
export function resource(name: string): string {
  const besideModule = fileURLToPath(new URL(name, import.meta.url));
  // Tests run the sources, which lie in another folder than the built files.
  return existsSync(besideModule) ? besideModule : fileURLToPath(new URL(`../dist/${name}`, import.meta.url));
}
