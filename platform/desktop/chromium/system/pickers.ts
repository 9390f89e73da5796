import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import type { FileFilter } from '../../index';
import { run } from './commands';

const CANCELLED = 1;
/** Separates the picked paths. Unlike a line break, this character hardly ever occurs in a file name. */
const SEPARATOR = '\u001f';

/**
 * Opens the desktop's file dialogs. `zenity` can't attach them to the window, so a dialog may be forgotten behind it; a
 * new dialog therefore closes the one that is still open.
 */
export class Pickers {
  /** The folder that the next dialog shows first; by default `zenity` would list recent files. */
  #folder = homedir();
  /** What was picked last under each title: results mostly go where the last ones went, not among the documents. */
  readonly #answers = new Map<string, string>();
  #open: AbortController | null = null;

  async files(filters: FileFilter[]): Promise<string[]> {
    const start = `--filename=${this.#folder}/`;
    const picked = await this.#ask([
      '--title=Open',
      start,
      '--multiple',
      `--separator=${SEPARATOR}`,
      ...filters.map(filterArgument),
    ]);
    const files = picked?.split(SEPARATOR) ?? [];
    if (files[0]) this.#folder = dirname(files[0]);
    return files;
  }

  async folder(title = 'Select a folder'): Promise<string | null> {
    const start = this.#answers.get(title) ?? this.#folder;
    const picked = await this.#ask([`--title=${title}`, `--filename=${start}/`, '--directory']);
    if (picked) {
      this.#folder = picked;
      this.#answers.set(title, picked);
    }
    return picked;
  }

  saveTarget(startAt: string, filters: FileFilter[]): Promise<string | null> {
    const start = `--filename=${isAbsolute(startAt) ? startAt : join(this.#folder, startAt)}`;
    return this.#ask(['--title=Save', start, '--save', '--confirm-overwrite', ...filters.map(filterArgument)]);
  }

  /** Closes an open dialog, which counts as cancelled. */
  close(): void {
    this.#open?.abort();
  }

  async #ask(args: string[]): Promise<string | null> {
    this.close();
    const dialog = new AbortController();
    this.#open = dialog;
    try {
      const { code, output } = await run('zenity', ['--file-selection', '--modal', ...args], {
        signal: dialog.signal,
        env: withUnicode(process.env),
      });
      if (code === CANCELLED) return null;
      if (code !== 0) throw new Error(`The file dialog ended with code ${code}`);
      return output.replace(/\n$/, '') || null;
    } catch (error) {
      if (dialog.signal.aborted) return null;
      throw error;
    }
  }
}

/** Where no language is set, as in containers, `zenity` would answer "Gr??e.pdf". The dialog's own language stays. */
function withUnicode(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { ...env, LANG: env['LC_ALL'] || env['LANG'], LC_ALL: '', LC_CTYPE: 'C.UTF-8' };
}

/** Writes extensions so that they match in capital and small letters. */
function filterArgument({ name, extensions }: FileFilter): string {
  const anyCase = (letter: string): string => `[${letter.toLowerCase()}${letter.toUpperCase()}]`;
  const patterns = extensions.map((extension) =>
    extension === '*' ? '*' : `*.${extension.replace(/[a-z]/gi, anyCase)}`,
  );
  return `--file-filter=${name} | ${patterns.join(' ')}`;
}
