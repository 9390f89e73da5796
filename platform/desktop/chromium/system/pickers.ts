import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import type { FileFilter } from '../../index';
import { run } from './commands';

const CANCELLED = 1;
/** Stands between picked paths; no file name of a sane folder holds it, unlike a line break. */
const SEPARATOR = '\u001f';

/** The desktop's own file dialogs, each held in front of the window of a program. */
export class Pickers {
  /** Where the next dialog opens; its own start would be a list of recent files. */
  #folder = homedir();

  async files(owner: number | null, filters: FileFilter[]): Promise<string[]> {
    const start = `--filename=${this.#folder}/`;
    const args = ['--title=Open', start, '--multiple', `--separator=${SEPARATOR}`, ...filters.map(filterArgument)];
    const picked = (await this.#ask(owner, args))?.split(SEPARATOR) ?? [];
    if (picked[0]) this.#folder = dirname(picked[0]);
    return picked;
  }

  async folder(owner: number | null, title = 'Select a folder'): Promise<string | null> {
    const picked = await this.#ask(owner, [`--title=${title}`, `--filename=${this.#folder}/`, '--directory']);
    if (picked) this.#folder = picked;
    return picked;
  }

  saveTarget(owner: number | null, startAt: string, filters: FileFilter[]): Promise<string | null> {
    const start = `--filename=${isAbsolute(startAt) ? startAt : join(this.#folder, startAt)}`;
    return this.#ask(owner, ['--title=Save', start, '--save', '--confirm-overwrite', ...filters.map(filterArgument)]);
  }

  async #ask(owner: number | null, args: string[]): Promise<string | null> {
    const window = owner && (await windowOf(owner));
    const attached = window ? ['--modal', `--attach=${window}`] : [];
    const { code, output } = await run('zenity', ['--file-selection', ...attached, ...args]);
    if (code === CANCELLED) return null;
    if (code !== 0) throw new Error(`The file dialog ended with code ${code}`);
    return output.replace(/\n$/, '') || null;
  }
}

/** Endings match in any letter case, as people expect of file types. */
function filterArgument({ name, extensions }: FileFilter): string {
  const patterns = extensions.map((extension) =>
    extension === '*'
      ? '*'
      : `*.${extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`,
  );
  return `--file-filter=${name} | ${patterns.join(' ')}`;
}

/** The X window of a program; without the tool that finds it, the dialog opens unattached. */
async function windowOf(pid: number): Promise<string | null> {
  const property = async (args: string[]): Promise<string> => {
    const { output } = await run('xprop', args).catch(() => ({ output: '' }));
    return output;
  };
  for (const id of (await property(['-root', '_NET_CLIENT_LIST'])).match(/0x[\da-f]+/g) ?? []) {
    if ((await property(['-id', id, '_NET_WM_PID'])).trim().endsWith(`= ${pid}`)) return id;
  }
  return null;
}
