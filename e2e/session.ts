import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { localFolder } from '../scripts/setup.mjs';
import { ensureSessionServices } from '../scripts/session-services.mjs';

/**
 * Gives the tests a session bus of their own, on which they stand in for the desktop's panel and notifications, and an
 * own folder for the cloud services' data: other tests run beside them.
 */
export default async function setup(): Promise<() => Promise<void>> {
  const home = mkdtempSync(join(localFolder('tests'), 'session-'));
  const session = await ensureSessionServices(home);
  const data = join(home, 'cloud');
  mkdirSync(data);
  // The built application trusts these alone.
  for (const file of ['authority.pem', 'services.pem', 'services.key'])
    copyFileSync(join(localFolder('cloud'), file), join(data, file));
  Object.assign(process.env, session.env, { ORVEND_SERVICES_DATA: data });
  return async () => {
    await session.stop();
    rmSync(home, { recursive: true, force: true });
  };
}
