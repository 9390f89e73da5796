import { existsSync, readFileSync } from 'node:fs';
import { SourceMap } from 'node:module';
import type { SourceMapPayload } from 'node:module';
import { join } from 'node:path';

/** A place in one of the page's built files, as a stack names it. */
const BUILT_PLACE = /[^\s(]+\/([\w.-]+\.js):(\d+):(\d+)/g;

/** Names the source files in a stack of the page. Only development builds bring the maps for it. */
export function withSourceFiles(stack: string, pageFolder: string): string {
  const maps = new Map<string, SourceMap | null>();
  return stack.replace(BUILT_PLACE, (place, file: string, line: string, column: string) => {
    if (!maps.has(file)) maps.set(file, readSourceMap(join(pageFolder, `${file}.map`)));
    const origin = maps.get(file)?.findOrigin(Number(line), Number(column));
    return origin && 'fileName' in origin ? `${origin.fileName}:${origin.lineNumber}:${origin.columnNumber}` : place;
  });
}

function readSourceMap(path: string): SourceMap | null {
  if (!existsSync(path)) return null;
  try {
    return new SourceMap(JSON.parse(readFileSync(path, 'utf8')) as SourceMapPayload);
  } catch {
    // The page may be in the middle of a build; the stack then stays unchanged.
    return null;
  }
}
