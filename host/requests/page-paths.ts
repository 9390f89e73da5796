import * as z from 'zod';
import type { Looks } from '../folder-looks';
import { notAllowed } from '../files/held-files';
import type { PathGuard } from '../files/path-guard';

/** Anything but a text reads as an empty path, which the guard refuses. */
export const pathText = z.string().catch('');
export const fileRecord = z.object({ filePath: pathText });

/** Some callers send the path alone, others a record. */
export const pathIn = (argument: unknown): string =>
  fileRecord.safeParse(argument).data?.filePath ?? pathText.parse(argument);

/** The paths that the page sends: nothing is done with one before it was judged here. */
export class PagePaths {
  constructor(
    readonly guard: PathGuard,
    readonly looks: Looks,
  ) {}

  async allowed(path: string): Promise<string> {
    if (!(await this.guard.allows(path))) throw notAllowed();
    return path;
  }

  /** For requests that move, delete or create an entry: they change a link itself and not the file that it leads to. */
  async allowedEntry(path: string): Promise<string> {
    if (!(await this.guard.allowsEntry(path))) throw notAllowed();
    return path;
  }

  /** The path, or an empty text when the page may not use the path. */
  async allowedOrNone(path: string): Promise<string> {
    return (await this.guard.allows(path)) ? path : '';
  }
}
