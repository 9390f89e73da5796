import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { documentPackages } from '../platform/cloud/documents/packages.mjs';
import { buildAll, pageBuildArguments } from './build.mjs';
import { startLocalServices } from './local-services.mjs';
import { processesOf } from './processes.mjs';
import {
  endRunningApplication,
  ensurePackages,
  ensureSystemPackages,
  mayInstall,
  root,
  runScript,
  SetupError,
} from './setup.mjs';
import { hasSessionBus, runPackages, withSessionServices } from './session-services.mjs';

const noDisplay = `The application needs a display, and this session has none (neither DISPLAY nor WAYLAND_DISPLAY is set).
Start it from a desktop session, or give it a virtual display:

  sudo apt-get install -y xvfb openbox
  xvfb-run -s "-screen 0 1440x900x24" sh -c 'openbox & DBUS_SESSION_BUS_ADDRESS= npm start'
`;

const developing = process.env.NODE_ENV === 'development';

await runScript(async () => {
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY && !process.env.ORVEND_HEADLESS) {
    throw new SetupError(noDisplay);
  }
  // The last one keeps the buttons of file dialogs on small screens.
  const programs = ensureSystemPackages(runPackages, [...documentPackages, { name: 'wmctrl', command: 'wmctrl' }]);
  // Whoever has to install them by hand is told so before anything else begins.
  if (!mayInstall()) await programs;
  const build = ensurePackages().then(() => buildAll('local', developing ? 'development' : 'production'));
  await Promise.all([programs, build]);
  // A link in the browser opens the application alone.
  if (processesOf(join(root, 'dist/cloud/main.js')).length === 0) {
    await endRunningApplication('which has no services');
  }
  // An error before the first window opens can be found only in the log.
  const dataFolder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Ostrel Orvend');
  console.log(`Starting. The application's log is ${join(dataFolder, 'orvend.log')}`);
  return (await hasSessionBus()) ? runApplication(process.env) : withSessionServices(runApplication);
});

/**
 * @param {NodeJS.ProcessEnv} env
 * @returns {Promise<number>} the application's exit code
 */
async function runApplication(env) {
  let isEnding = false;
  /** @type {import('node:child_process').ChildProcess | undefined} */
  let application;
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, () => {
      isEnding = true;
      application?.kill(signal);
    });
  }
  // Waits for them: the application renews the stored sign-in at once, and would take itself for offline.
  const services = await startLocalServices([], env).catch((error) => {
    if (!isEnding) throw error;
    return undefined;
  });
  if (!services || isEnding) {
    services?.kill();
    return 0;
  }
  application = spawn(process.execPath, ['--enable-source-maps', join(root, 'dist/host/main.js')], {
    cwd: root,
    env,
    stdio: 'inherit',
  });
  const pageBuilder = developing ? rebuildPageWhenSaved() : null;
  const code = await new Promise((resolve) => {
    application?.on('error', () => resolve(1));
    application?.on('exit', (status) => resolve(status ?? 1));
  });
  services.kill();
  pageBuilder?.kill();
  return code;
}

/** Builds the page after each change; reload it in the window's developer tools. */
function rebuildPageWhenSaved() {
  const args = [...pageBuildArguments('local', 'development'), '--watch'];
  return spawn(process.execPath, [join(root, 'node_modules/@angular/cli/bin/ng.js'), ...args], {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
  });
}
