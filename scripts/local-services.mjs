import { join } from 'node:path';
import { readDeployment } from './deployment.mjs';
import { localFolder, root } from './setup.mjs';

/**
 * What `platform/cloud` is started with; it listens where the local build expects it.
 * @param {string[]} extra
 */
export function localServiceArguments(extra = []) {
  const { issuer, clientId, linkScheme, localServices } = readDeployment('local');
  return [
    join(root, 'dist/cloud/main.js'),
    ...['--issuer', issuer],
    ...['--services', localServices.host],
    ...['--client-id', clientId],
    ...['--link-scheme', linkScheme],
    ...['--data', localFolder('cloud')],
    ...['--static', join(root, 'dist/static')],
    ...extra,
  ];
}
