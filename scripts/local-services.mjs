import { join } from 'node:path';
import { readDeployment } from './deployment.mjs';
import { localFolder, root } from './setup.mjs';

/**
 * The arguments for starting `platform/cloud` at the addresses that the local build uses.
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
