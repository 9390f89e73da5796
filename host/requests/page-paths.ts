import * as z from 'zod';
import type { Looks } from '../folder-looks';
import { notAllowed } from '../files/held-files';
import type { PathGuard } from '../files/path-guard';
import { RequestError, nullIfGone } from '../tools/error-message';

/** Anything but a text reads as an empty path, which the guard refuses. */
export const pathText = z.string().catch('');
export const fileRecord = z.object({ filePath: pathText });

/** Some callers send the path alone, others a record. */
export const pathIn = (argument: unknown): string =>
  fileRecord.safeParse(argument).data?.filePath ?? pathText.parse(argument);

/** The paths that the page sends: nothing is done with one before it was judged here. */
export class PagePaths {
  /** To these, nothing is where the page may not look. Like `looks`, they fail when nobody can tell. */
  readonly seen: Looks;

  constructor(
    readonly guard: PathGuard,
    readonly looks: Looks,
  ) {
    const ifOpen =
      <Answer, More extends unknown[]>(look: (path: string, ...more: More) => Promise<Answer>) =>
      async (path: string, ...more: More): Promise<Answer> => {
        if (await guard.isOpen(path)) return look(path, ...more);
        throw new RequestError('ENOENT', 'ENOENT: The page may not look there');
      };
    this.seen = {
      place: ifOpen(looks.place),
      entry: (path) => ifOpen(looks.entry)(path).catch(nullIfGone),
      disk: ifOpen(looks.disk),
      documents: ifOpen(looks.documents),
      countFiles: ifOpen(looks.countFiles),
      tree: ifOpen(looks.tree),
      canList: ifOpen(looks.canList),
      canRead: ifOpen(looks.canRead),
      fileStates: ifOpen(looks.fileStates),
      pausedFiles: ifOpen(looks.pausedFiles),
    };
  }

  async allowed(path: string): Promise<string> {
    if (!(await this.guard.allows(path))) throw notAllowed();
    return path;
  }

  /** For requests that move, delete or create an entry: they change a link itself and not the file that it leads to. */
  async allowedEntry(path: string): Promise<string> {
    if (!(await this.guard.allowsEntry(path))) throw notAllowed();
    return path;
  }
}
