/*
 * Starts the application: an installer's event is dealt with first, and otherwise the desktop is
 * opened and handed to `launch` with the folder of the running code.
 */
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { openDesktop } from '@orvend/platform-desktop-chromium';
import { version } from '../package.json';
import { LOCAL_SERVICES } from './tools/deployment';
import { handleInstallerEvent } from './installer-event';
import { launch } from './launch';
import { logger } from './tools/logger';

const { platform, argv, execPath } = process;
// Comes before `openDesktop`, so a start that merely serves the installer opens nothing.
if (handleInstallerEvent({ platform, args: argv.slice(1), executable: execPath })) process.exit(0);

const desktop = openDesktop({
  name: 'Ostrel Orvend',
  version,
  // Only a local build reads the environment variables for developers and tests.
  packaged: LOCAL_SERVICES === null,
  warn: (message, data) => logger.warn(message, data),
});
await launch(desktop, dirname(fileURLToPath(import.meta.url)));
