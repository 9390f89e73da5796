import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, extname, isAbsolute, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { FileFilter } from '../../index';
import { run, runDialog } from './commands';

const CANCELLED = 1;
/** Separates the picked paths. Unlike a line break, this character hardly ever occurs in a file name. */
const SEPARATOR = '\u001f';
/** Room for a dialog's title bar, in pixels. */
const TITLE_BAR = 40;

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

  /** A name that was typed without an extension gets the first one: the dialog that opens such files would hide it. */
  async saveTarget(startAt: string, filters: FileFilter[]): Promise<string | null> {
    const start = `--filename=${isAbsolute(startAt) ? startAt : join(this.#folder, startAt)}`;
    const target = await this.#ask([
      '--title=Save',
      start,
      '--save',
      '--confirm-overwrite',
      ...filters.map(filterArgument),
    ]);
    const extensions = filters.flatMap((filter) => filter.extensions);
    const [usual = '*'] = extensions;
    const isNamed = (name: string): boolean =>
      extensions.some((one) => (one === '*' ? extname(name) : name.toLowerCase().endsWith(`.${one}`)));
    if (!target || usual === '*' || isNamed(target)) return target;
    const named = `${target}.${usual}`;
    // Whether this one may be replaced hasn't been asked yet.
    return existsSync(named) ? this.saveTarget(named, filters) : named;
  }

  /** Closes an open dialog, which counts as cancelled. */
  close(): void {
    this.#open?.abort();
  }

  async #ask(args: string[]): Promise<string | null> {
    this.close();
    const dialog = new AbortController();
    this.#open = dialog;
    void fitToScreen(args, dialog.signal);
    try {
      const { code, output } = await runDialog(['--file-selection', '--modal', ...args], dialog.signal);
      if (code === CANCELLED) return null;
      if (code !== 0) throw new Error(`The file dialog ended with code ${code}`);
      return output.replace(/\n$/, '') || null;
    } catch (error) {
      if (dialog.signal.aborted) return null;
      throw error;
    } finally {
      dialog.abort();
    }
  }
}

/**
 * The first dialogs of a new person are 822 pixels high, on every screen. Not all window managers make them smaller,
 * and on a laptop the buttons lay below its edge. Later dialogs open as large as the last one was.
 */
async function fitToScreen(args: readonly string[], closed: AbortSignal): Promise<void> {
  const title = args.find((arg) => arg.startsWith('--title='))?.slice('--title='.length) ?? '';
  try {
    for (let looks = 0; looks < 50; looks++) {
      await delay(100, undefined, { signal: closed });
      const { output: windows } = await run('wmctrl', ['-lG']);
      const dialog = windows.split('\n').find((line) => line.endsWith(` ${title}`));
      if (!dialog) continue;
      const [id = '', , , , width, height] = dialog.split(/ +/);
      const { output: desktops } = await run('wmctrl', ['-d']);
      const room = Number(/\* .*WA: \S+ \d+x(\d+)/.exec(desktops)?.[1]) - TITLE_BAR;
      if (Number(height) > room) await run('wmctrl', ['-ir', id, '-e', `0,-1,-1,${width},${room}`]);
      return;
    }
  } catch {
    // Closed already, or a desktop without `wmctrl`: the dialog stays as it is.
  }
}

/** Writes extensions so that they match in capital and small letters. */
function filterArgument({ name, extensions }: FileFilter): string {
  const anyCase = (letter: string): string => `[${letter.toLowerCase()}${letter.toUpperCase()}]`;
  const patterns = extensions.map((extension) =>
    extension === '*' ? '*' : `*.${extension.replace(/[a-z]/gi, anyCase)}`,
  );
  return `--file-filter=${name} | ${patterns.join(' ')}`;
}
