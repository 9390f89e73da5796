import { get } from 'node:http';
import type { IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { parseArgs } from 'node:util';
import { startCloud } from './cloud';
import type { Cloud, CloudOptions } from './cloud';
import { keepToHalfTheCores } from './documents/processes/half-the-cores';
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
const { issuer, options } = readArguments();
keepToHalfTheCores();
try {
  const cloud = await startCloud(options);
  process.send?.({ ready: true });
  stopWithParent(cloud);
} catch (error) {
  if (!hasCode(error, 'EADDRINUSE')) throw error;
  // The services may be running for another start of the application, which this start then shares.
  if (!(await answersAs(issuer))) {
    console.error(`The local services can't start, since another program uses their port (${error.message}).`);
    process.exitCode = 1;
  }
}

async function answersAs(address: string): Promise<boolean> {
  try {
    const answer = await new Promise<IncomingMessage>((resolve, reject) => {
      get(`${address}/.well-known/openid-configuration`, { signal: AbortSignal.timeout(30_000) }, resolve).on(
        'error',
        reject,
      );
    });
    return (await text(answer)).includes(`"issuer":"${address}"`);
  } catch {
    // The program that uses the port is no identity service.
    return false;
  }
}

function readArguments(): { issuer: string; options: CloudOptions } {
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
  const options = {
    dataFolder: data,
    staticFolder,
    identityPort: Number(new URL(issuer).port),
    servicesPort: Number(new URL(`https://${services}`).port),
    clientId,
    linkScheme,
    controlRoute: values.control,
  };
  return { issuer, options };
}

/** Ends on a signal, and when the process that started the services is gone, however it ended. */
function stopWithParent(cloud: Cloud): void {
  const watch = setInterval(() => {
    if (process.ppid !== parent) stop();
  }, 1000);
  const stop = (): void => {
    clearInterval(watch);
    void cloud.close().finally(() => process.exit());
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, stop);
  process.once('disconnect', stop);
}
