import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { quotedForShell, run } from './commands';

export interface SchemeClaim {
  scheme: string;
  /** Program and arguments; the address that was opened follows them. */
  command: string[];
  /** Name of the desktop entry's file, without its ending. */
  id: string;
  name: string;
  icon: string;
  /** What the windows are called where they don't have the entry's own name. */
  windowName: string;
}

/**
 * Makes addresses of this scheme start the command, for this person only. The entry names a script that starts it:
 * outside of the large desktops, `xdg-open` takes an entry's command apart at each blank, also between quotes.
 */
export async function claimUrlScheme(claim: SchemeClaim): Promise<void> {
  const folder = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'applications');
  const script = join(folder, `${claim.id}.sh`);
  await mkdir(folder, { recursive: true });
  await keep(script, `exec ${claim.command.map(quotedForShell).join(' ')} "$@"\n`);
  await keep(join(folder, `${claim.id}.desktop`), desktopEntry({ ...claim, command: ['/bin/sh', script] }));
  for (const [command, ...args] of [
    ['xdg-mime', 'default', `${claim.id}.desktop`, `x-scheme-handler/${claim.scheme}`],
    // Some desktops look only into the list that this writes.
    ['update-desktop-database', folder],
  ] as const) {
    const { code } = await run(command, args);
    if (code !== 0) throw new Error(`${command} ended with code ${code}`);
  }
}

/** Leaves a file alone that is right already, since desktops look at each change. */
async function keep(file: string, content: string): Promise<void> {
  if ((await readFile(file, 'utf8').catch(() => '')) !== content) await writeFile(file, content);
}

export function desktopEntry({ scheme, command, name, icon, windowName }: SchemeClaim): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Icon=${icon.replace(/\\/g, '\\\\')}`,
    `Exec=${command.map(quoted).join(' ')} %u`,
    `StartupWMClass=${windowName}`,
    `MimeType=x-scheme-handler/${scheme};`,
    'NoDisplay=true',
    'Terminal=false',
    'SingleMainWindow=true',
    '',
  ].join('\n');
}

/** Quoted only where it must be: outside of the large desktops, `xdg-open` takes the quotes for part of the name. */
function quoted(argument: string): string {
  if (/^[\p{L}\p{M}\p{N}_+,./:=@-]+$/u.test(argument)) return argument;
  // The argument is escaped twice: as a quoted argument, and as a text value of the desktop entry.
  return `"${argument
    .replace(/["`$\\]/g, '\\$&')
    .replace(/\\/g, '\\\\')
    .replace(/%/g, '%%')}"`;
}
