import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundle, hostWorkers } from './bundle.mjs';
import { deploymentDefines, readDeployment } from './deployment.mjs';
import { endRunningApplication, ensurePackages, root, run, runScript } from './setup.mjs';

/**
 * @typedef {{ name: string, sources: string[], result: string, build: (deployment: string, page: PageBuild) => Promise<void> | void }} BuildStep
 */
/** @typedef {'production' | 'development'} PageBuild "development" adds source maps */

/** @param {string} deployment @param {PageBuild} page */
export function pageBuildArguments(deployment, page) {
  const address = deploymentDefines(deployment).__API_BASE_URL__;
  return ['build', '--no-progress', '--configuration', page, '--define', `__API_BASE_URL__=${address}`];
}

const common = [
  'package-lock.json',
  'tsconfig.base.json',
  'scripts/build.mjs',
  'scripts/bundle.mjs',
  'scripts/deployment.mjs',
  'deployments',
];

/** These packages need files of their own, or are large and seldom needed. */
const packagesBeside = ['@napi-rs/keyring', '@orvend/paxlin', 'jschardet', 'piscina'];

/** Includes most packages in the bundle: loading their single files would take a third of the application's start. */
const packagesInside = {
  packages: /** @type {const} */ ('bundle'),
  // "x11" is never loaded, "usocket" may be there or not.
  external: [...packagesBeside, 'usocket', 'x11'],
  // Older packages load others with `require`, which ES modules don't have.
  banner: {
    js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
  },
};

/** @type {BuildStep[]} */
const steps = [
  {
    name: 'PDF library',
    sources: ['platform/paxlin'],
    result: 'platform/paxlin/dist/paxlin.es.js',
    build: () => run('node', ['platform/paxlin/build.mjs']),
  },
  {
    name: 'application page',
    sources: ['apps', 'libs', 'angular.json', 'tsconfig.page.json', 'tsconfig.app.json'],
    result: 'dist/apps/orvend-wizard/browser/index.html',
    build: (deployment, page) => run('npx', ['ng', ...pageBuildArguments(deployment, page)]),
  },
  {
    name: 'main process',
    sources: ['host', 'package.json', 'platform/desktop', 'platform/tools', '.local/cloud/authority.pem'],
    result: 'dist/host/main.js',
    build: async (deployment) => {
      await bundle(['host/main.ts', ...hostWorkers()], 'dist/host', deploymentDefines(deployment), packagesInside);
      cpSync(join(root, 'host/assets'), join(root, 'dist/host/assets'), { recursive: true });
    },
  },
  {
    name: 'page that ends a sign-in',
    sources: ['static/orvend'],
    result: 'dist/static/orvend/login-complete.html',
    build: (deployment) => {
      const scheme = readDeployment(deployment).linkScheme;
      const page = readFileSync(join(root, 'static/orvend/login-complete.html'), 'utf8');
      mkdirSync(join(root, 'dist/static/orvend'), { recursive: true });
      writeFileSync(join(root, 'dist/static/orvend/login-complete.html'), page.replaceAll('__LINK_SCHEME__', scheme));
    },
  },
];

/** @type {BuildStep[]} */
const localServices = [
  {
    name: 'local services',
    sources: ['platform/cloud', 'platform/tools'],
    result: 'dist/cloud/main.js',
    build: async () => {
      const documents = 'platform/cloud/documents';
      const processes = ['service/engine-worker.js', 'processes/method-process.ts', 'conversion/print-office.py'];
      // The document methods become separate files, so that each process loads only its own.
      rmSync(join(root, 'dist/cloud'), { recursive: true, force: true });
      await bundle(
        [
          'platform/cloud/main.ts',
          'platform/cloud/assistant/meaning/net.bin',
          ...processes.map((file) => `${documents}/${file}`),
        ],
        'dist/cloud',
        {},
        { splitting: true },
      );
    },
  },
];

/**
 * @param {string[]} places
 * @returns {string[]} every file below them, without build results
 */
function files(places) {
  return places.flatMap((place) => {
    const path = join(root, place);
    if (!existsSync(path)) return [];
    if (statSync(path).isFile()) return [place];
    return readdirSync(path, { withFileTypes: true })
      .filter(({ name }) => name !== 'dist' && name !== 'node_modules' && !name.includes('.spec.'))
      .flatMap((entry) => (entry.isDirectory() ? files([join(place, entry.name)]) : [join(place, entry.name)]));
  });
}

/** @param {BuildStep} step @param {string} deployment @param {PageBuild} page */
function fingerprint(step, deployment, page) {
  const hash = createHash('sha256').update(`${JSON.stringify(readDeployment(deployment))} ${page}`);
  for (const file of files([...common, ...step.sources])) {
    const { mtimeMs, size } = statSync(join(root, file));
    hash.update(`${file} ${mtimeMs} ${size}\n`);
  }
  return hash.digest('hex');
}

/** @param {string} result @param {string} stamp @param {string} current */
const isBuilt = (result, stamp, current) =>
  existsSync(join(root, result)) && existsSync(stamp) && readFileSync(stamp, 'utf8') === current;

/**
 * Builds what has changed since the last build for the same deployment.
 * @param {string} deployment a file name in `deployments/`
 * @param {PageBuild} [page]
 */
export async function buildAll(deployment, page = 'production') {
  const isLocal = Boolean(readDeployment(deployment).localServices);
  if (isLocal) {
    // Imported here, since it needs packages that may not be installed yet when this file is loaded.
    const { ensureAuthority } = await import('./authority.mjs');
    await ensureAuthority();
  }
  const due = (isLocal ? [...steps, ...localServices] : steps)
    .map((step) => ({
      ...step,
      stamp: join(root, 'dist/.stamps', step.name.replaceAll(' ', '-')),
      current: fingerprint(step, deployment, page),
    }))
    .filter(({ result, stamp, current }) => !isBuilt(result, stamp, current));
  if (due.length > 0) await endRunningApplication();
  // What belongs to the other kind of build alone: services of this machine, packages for the customers' machines.
  for (const foreign of isLocal ? ['package.json', 'node_modules'] : ['cloud']) {
    rmSync(join(root, 'dist', foreign), { recursive: true, force: true });
  }
  /** @param {typeof due[number]} step */
  const finish = async ({ name, build, stamp, current }) => {
    console.log(`Building the ${name} …`);
    await build(deployment, page);
    mkdirSync(dirname(stamp), { recursive: true });
    writeFileSync(stamp, current);
  };
  // None needs another's result.
  for (const end of await Promise.allSettled(due.map(finish))) if (end.status === 'rejected') throw end.reason;
  if (!isLocal) await addPackages();
}

/** Puts the packages beside the application, so that `dist/` can be moved to a customer's machine. */
async function addPackages() {
  const { name, version, type, dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const wanted = packagesBeside.map((name) => [name, dependencies[name]]);
  wanted.push(['@orvend/paxlin', 'file:../platform/paxlin']);
  const description = { name, version, private: true, type, dependencies: Object.fromEntries(wanted) };
  writeFileSync(join(root, 'dist/package.json'), JSON.stringify(description));
  await run('npm', [
    'install',
    '--prefix',
    'dist',
    '--install-links',
    '--no-package-lock',
    '--ignore-scripts',
    '--no-fund',
    '--no-audit',
  ]);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await runScript(async () => {
    await ensurePackages();
    return buildAll(process.argv[2] ?? 'local');
  });
}
