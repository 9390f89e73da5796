import { spawn } from 'node:child_process';
import { win32 } from 'node:path';

export interface Launch {
  platform: NodeJS.Platform;
  args: readonly string[];
  executable: string;
}

/** Starts a program that outlives this process; a program that can't be started is no failure. */
export type StartDetached = (program: string, args: string[]) => void;

const LIFECYCLE_PREFIX = '--squirrel-';

/** Whether the Windows installer has started this launch; then the process only handles the event and ends. */
export function handleInstallerEvent(launch: Launch, start: StartDetached = startDetached): boolean {
  if (launch.platform !== 'win32') return false;
  const event = launch.args.find((arg) => arg.startsWith(LIFECYCLE_PREFIX))?.slice(LIFECYCLE_PREFIX.length);
  const updater = win32.resolve(win32.dirname(launch.executable), '..', 'Update.exe');
  const program = win32.basename(launch.executable);
  switch (event) {
    case 'install':
    case 'updated':
      start(updater, [`--createShortcut=${program}`]);
      return true;
    case 'uninstall':
      start(updater, [`--removeShortcut=${program}`]);
      return true;
    case 'obsolete':
      return true;
    default:
      return false;
  }
}

function startDetached(program: string, args: string[]): void {
  try {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' });
    child.on('error', () => undefined);
    child.unref();
  } catch {
    // A development run has no updater, and an installer's call must end cleanly all the same.
  }
}
