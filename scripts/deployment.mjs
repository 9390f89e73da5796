import { existsSync, readFileSync } from 'node:fs';

const authorityFile = new URL('../.local/cloud/authority.pem', import.meta.url);

/** @param {string} name */
export function readDeployment(name) {
  return JSON.parse(readFileSync(new URL(`../deployments/${name}.json`, import.meta.url), 'utf8'));
}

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
