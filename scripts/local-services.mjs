import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { readDeployment } from './deployment.mjs';
import { localFolder, root, SetupError } from './setup.mjs';

/**
 * Starts `platform/cloud` at the addresses that the local build uses, and waits until it answers. Fails when it doesn't:
 * whoever has taken its place would get the stored sign-in.
 * @param {string[]} [extra] further arguments
 * @param {NodeJS.ProcessEnv} [env]
 */
export async function startLocalServices(extra = [], env = process.env) {
  const { issuer, clientId, linkScheme, localServices } = readDeployment('local');
  const options = [
    ...['--issuer', issuer],
    ...['--services', localServices.host],
    ...['--client-id', clientId],
    ...['--link-scheme', linkScheme],
    ...['--data', localFolder('cloud')],
    ...['--static', join(root, 'dist/static')],
  ];
  const services = spawn(process.execPath, [join(root, 'dist/cloud/main.js'), ...options, ...extra], {
    cwd: root,
    env,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  await new Promise((resolve, reject) => {
    services.once('message', resolve);
    services.once('exit', () => reject(new SetupError('The application doesn’t start without its local services.')));
  });
  return services;
}
