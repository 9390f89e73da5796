import { setTimeout as wait } from 'node:timers/promises';
import { connect } from 'node:tls';
import { parseArgs } from 'node:util';
import { certificatesIn } from './certificates.mjs';
import { startCloud } from './cloud';
import type { Cloud, CloudOptions } from './cloud';
import { keepToHalfTheCores } from './documents/processes/half-the-cores';
import { LOOPBACK } from './http';
import { hasCode } from './system-error';

const USAGE = `The maker's services for this machine, as a process of its own.

  --issuer URL            identity service, http://127.0.0.1:PORT
  --services HOST:PORT    documents, assistant and usage events
  --client-id ID          the application's client
  --link-scheme SCHEME    private URL scheme of the application
  --data FOLDER           keeps certificates, sign-ins and usage events
  --static FOLDER         holds the page that forwards a sign-in
  --control               lets tests steer the services
`;

/** Read first, since it may end while the services start; then another process takes its place. */
const parent = process.ppid;
const options = readArguments();
keepToHalfTheCores();
let cloud: Cloud | null = null;
endWithParent();
try {
  cloud = await startAsSoonAsPossible();
  process.send?.({ ready: true });
} catch (error) {
  if (!hasCode(error, 'EADDRINUSE')) throw error;
  const why = `another program uses their port, perhaps this application in another folder (${error.message})`;
  console.error(`The local services can't start, since ${why}.`);
  process.exit(1);
}

/**
 * The services may be running for another start of the application. This start shares them, and goes on with its own
 * when they end: that start may just be quitting.
 */
async function startAsSoonAsPossible(): Promise<Cloud> {
  for (let foundOthers = true; ;) {
    try {
      return await startCloud(options);
    } catch (error) {
      // One refusal proves nothing: they may have ended, or not have started, in between.
      if (!hasCode(error, 'EADDRINUSE') || !foundOthers) throw error;
      foundOthers = await untilOthersEnd(() => process.send?.({ ready: true }));
      if (!foundOthers) await wait(100);
    }
  }
}

/**
 * Answers whether they run. Goes by the certificate: each folder has its own, and its application trusts no other.
 */
async function untilOthersEnd(found: () => void): Promise<boolean> {
  const { authority: ca } = await certificatesIn(options.dataFolder);
  return new Promise((resolve) => {
    let isFound = false;
    const connection = connect({ host: LOOPBACK, port: options.servicesPort, ca, timeout: 30_000 }, () => {
      isFound = true;
      connection.setTimeout(0);
      found();
    });
    connection.on('timeout', () => connection.destroy());
    connection.on('error', () => undefined).on('close', () => resolve(isFound));
    connection.resume();
  });
}

function readArguments(): CloudOptions {
  const string = { type: 'string' } as const;
  const { values } = parseArgs({
    options: {
      issuer: string,
      services: string,
      'client-id': string,
      'link-scheme': string,
      data: string,
      static: string,
      control: { type: 'boolean', default: false },
    },
  });
  const { issuer, services, data, static: staticFolder, 'client-id': clientId, 'link-scheme': linkScheme } = values;
  if (!issuer || !services || !data || !staticFolder || !clientId || !linkScheme) {
    console.error(USAGE);
    process.exit(2);
  }
  return {
    dataFolder: data,
    staticFolder,
    identityPort: Number(new URL(issuer).port),
    servicesPort: Number(new URL(`https://${services}`).port),
    clientId,
    linkScheme,
    controlRoute: values.control,
  };
}

/** Ends on a signal, and when the process that started the services is gone, however it ended. */
function endWithParent(): void {
  const watch = setInterval(() => {
    if (process.ppid !== parent) end();
  }, 1000);
  const end = (): void => {
    clearInterval(watch);
    void Promise.resolve(cloud?.close()).finally(() => process.exit());
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, end);
  process.once('disconnect', end);
}
