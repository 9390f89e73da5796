import { readFileSync } from 'node:fs';
import type { Example } from './teacher';

/** Read, not imported: to find the types of 50,000 requests takes longer than to check all other code. */
export const examplesIn = (file: string | URL): readonly Example[] =>
  JSON.parse(readFileSync(file, 'utf8')) as Example[];
