// A server that accepts every upload, and serves the documents in its folder.
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { startCloud } from '../../platform/cloud';

const [folder = ''] = process.argv.slice(2);
const cloud = await startCloud({ dataFolder: join(folder, 'cloud'), staticFolder: 'static' });
await cloud.control.misbehave('all', (response, request) => {
  if (request.url?.endsWith('.pdf')) createReadStream(join(folder, request.url)).pipe(response);
  else request.on('end', () => response.end('{}')).resume();
});
const { servicesHost: host, certificateAuthority } = cloud;
process.send?.({ host, identityOrigin: '', certificateAuthority });
