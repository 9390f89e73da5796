import { X509Certificate } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const DAY = 24 * 60 * 60 * 1000;

/**
 * @typedef {object} Certificates
 * @property {string} authority PEM certificate that vouches for the services' own
 * @property {string} certificate
 * @property {string} key
 */

/**
 * The services' certificate and the authority behind it, made when the folder holds none that is good for a month.
 * Plain JavaScript, because the build calls it as well: the local build carries the authority's certificate.
 * @param {string} folder
 * @returns {Promise<Certificates>}
 */
export async function certificatesIn(folder) {
  return (await readCertificates(folder)) ?? (await makeCertificates(folder));
}

/** @param {string} folder */
async function readCertificates(folder) {
  try {
    const read = (/** @type {string} */ name) => readFile(join(folder, name), 'utf8');
    const [authority, certificate, key] = await Promise.all(
      ['authority.pem', 'services.pem', 'services.key'].map(read),
    );
    if (!authority || !certificate || !key) return null;
    const parsed = new X509Certificate(certificate);
    const good =
      parsed.verify(new X509Certificate(authority).publicKey) &&
      // The clock may have been wrong when it was made.
      Date.parse(parsed.validFrom) <= Date.now() &&
      Date.parse(parsed.validTo) > Date.now() + 30 * DAY;
    return good ? { authority, certificate, key } : null;
  } catch {
    // Missing or damaged files are replaced as a whole.
    return null;
  }
}

/** @param {string} folder */
async function makeCertificates(folder) {
  // Loaded only here: it takes longer than the whole start.
  const { generate } = await import('selfsigned');
  const common = {
    keyType: /** @type {const} */ ('ec'),
    algorithm: 'sha256',
    notBeforeDate: new Date(Date.now() - DAY),
    notAfterDate: new Date(Date.now() + 3650 * DAY),
  };
  const authority = await generate([{ name: 'commonName', value: 'Local services authority' }], {
    ...common,
    extensions: [
      { name: 'basicConstraints', cA: true, pathLenConstraint: 0, critical: true },
      { name: 'keyUsage', keyCertSign: true, cRLSign: true, critical: true },
    ],
  });
  const services = await generate([{ name: 'commonName', value: 'Local services' }], {
    ...common,
    ca: { key: authority.private, cert: authority.cert },
    extensions: [
      { name: 'basicConstraints', cA: false, critical: true },
      { name: 'keyUsage', digitalSignature: true, critical: true },
      { name: 'extKeyUsage', serverAuth: true },
      {
        name: 'subjectAltName',
        altNames: [
          { type: 7, ip: '127.0.0.1' },
          { type: 2, value: 'localhost' },
        ],
      },
    ],
  });

  // The authority's key is kept nowhere, so that nothing else can ever be signed with it.
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'services.key'), services.private, { mode: 0o600 });
  await writeFile(join(folder, 'services.pem'), services.cert);
  await writeFile(join(folder, 'authority.pem'), authority.cert);
  return { authority: authority.cert, certificate: services.cert, key: services.private };
}
