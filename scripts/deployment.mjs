import { existsSync, readFileSync } from 'node:fs';

const authorityFile = new URL('../.local/cloud/authority.pem', import.meta.url);

/** @param {string} name */
export function readDeployment(name) {
  const text = readFileSync(new URL(`../deployments/${name}.json`, import.meta.url), 'utf8');
  return JSON.parse(text.replace(/(?<=127\.0\.0\.1:)\d+/g, portForThisPerson));
}

/**
 * All who use this computer share its ports, and each has services of their own, two of them. Accounts are numbered from
 * 1000, so the first one gets the ports that the file names.
 * @param {string} port
 */
const portForThisPerson = (port) => String(Number(port) + 2 * ((process.getuid?.() ?? 0) % 1000));

/**
 * The constants that a build replaces in the code; "test" is the production deployment, without local services.
 * @param {string} name
 * @returns {Record<string, string>}
 */
export function deploymentDefines(name) {
  const { localServices, ...deployment } = readDeployment(name === 'test' ? 'production' : name);
  const opening = localServices && {
    ...localServices,
    certificateAuthority: existsSync(authorityFile) ? readFileSync(authorityFile, 'utf8') : '',
  };
  return {
    __DEPLOYMENT__: JSON.stringify(deployment),
    __LOCAL_SERVICES__: JSON.stringify(opening ?? null),
    __API_BASE_URL__: JSON.stringify(deployment.apiBaseUrl),
  };
}
