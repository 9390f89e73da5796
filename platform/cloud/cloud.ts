import { readFile } from 'node:fs/promises';
import { createServer as createHttpServer } from 'node:http';
import { createServer as createHttpsServer } from 'node:https';
import { join } from 'node:path';
import { closeToOthers } from '@orvend/platform-tools';
import { AssistantService } from './assistant/assistant-service';
import { certificatesIn } from './certificates.mjs';
import type { InProcessControl } from './control/cloud-control';
import { CONTROL_PATH, answerControl } from './control/control-route';
import { inProcessControl } from './control/in-process-control';
import { Faults } from './control/faults';
import { RequestLog } from './control/request-log';
import { DocumentsService } from './documents/service/documents-service';
import { API_BASE_PATH, REDIRECT_PAGE_PATH, USAGE_EVENTS_PATH, identityExchange, servicesExchange } from './exchanges';
import { FrontDoor } from './front-door';
import { LOOPBACK, close, listen } from './http';
import { IdentityService } from './identity/identity-service';
import { UsageEvents } from './usage-events/usage-events';

export interface CloudOptions {
  /** The folder for keys, sign-ins, unfinished documents and usage events; created when missing. */
  dataFolder: string;
  /** Folder of the page that forwards a sign-in to the application. */
  staticFolder: string;
  /** Ports on the loopback address; 0, the default, picks free ones. */
  identityPort?: number;
  servicesPort?: number;
  clientId?: string;
  /** The address to which a sign-in leads back; by default the services' own page. */
  redirectPage?: string;
  /** Private URL scheme that the redirect page opens. */
  linkScheme?: string;
  /** Lifetime of an access token; an hour when left out. */
  accessTokenSeconds?: number;
  /** Opens `CloudControl` to other processes, see `connectControl`; for tests only. */
  controlRoute?: boolean;
  /** The built program that runs document methods, if it isn't in the folder of the built services. */
  methodProcess?: string;
}

/** The running services, with the values that a deployment names. */
export interface Cloud {
  /** The address of the identity service, which uses plain http on this machine. */
  readonly issuer: string;
  readonly clientId: string;
  readonly redirectPage: string;
  readonly linkScheme: string;
  /** Host and port of the services for documents, the assistant and usage events. */
  readonly servicesHost: string;
  readonly apiBaseUrl: string;
  readonly usageEventsUrl: string;
  /** PEM certificate of the authority that signed the services' certificate. */
  readonly certificateAuthority: string;
  readonly control: InProcessControl;
  close(): Promise<void>;
}

export async function startCloud(options: CloudOptions): Promise<Cloud> {
  if (!closeToOthers(options.dataFolder)) {
    throw new Error(`Other users can read the services’ keys in ${options.dataFolder}: its disk keeps no permissions.`);
  }
  const certificates = await certificatesIn(options.dataFolder);
  const log = new RequestLog();
  const faults = new Faults();
  const door = new FrontDoor(log, faults);
  const identityServer = createHttpServer();
  const servicesServer = createHttpsServer({ cert: certificates.certificate, key: certificates.key });
  const closeServers = async (): Promise<void> => {
    await Promise.all([identityServer, servicesServer].filter((server) => server.listening).map(close));
  };

  // The services need their own addresses, so they start after the servers. Earlier requests wait for them.
  const opening = (async () => {
    const identityPort = await listen(identityServer, options.identityPort ?? 0);
    const servicesPort = await listen(servicesServer, options.servicesPort ?? 0);
    const services = await openServices(options, identityPort, servicesPort);
    return { ...services, control: inProcessControl({ log, faults, ...services }) };
  })();
  const toIdentity = door.listener(identityExchange, async (visit) => (await opening).identity.handle(visit));
  const toServices = door.listener(servicesExchange, async (visit) => {
    const { assistant, documents, usageEvents } = await opening;
    if (visit.log.exchange.startsWith('assistant.')) await assistant.handle(visit);
    else if (visit.log.exchange === 'usage-events.batch') await usageEvents.handle(visit);
    else await documents.handle(visit);
  });
  identityServer.on('request', (request, response) => {
    // Handled before the fault rules, so that tests can control the services whatever faults they have ordered.
    if (options.controlRoute && request.url === CONTROL_PATH) {
      opening.then(({ control }) => answerControl(request, response, control)).catch(() => response.destroy());
    } else toIdentity(request, response);
  });
  servicesServer.on('request', toServices);

  try {
    const { addresses, control, identity, documents } = await opening;
    return {
      ...addresses,
      certificateAuthority: certificates.authority,
      control,
      close: async () => {
        for (const server of [identityServer, servicesServer]) {
          server.removeAllListeners('request');
          server.closeAllConnections();
        }
        await Promise.all([identity.close(), documents.close()]);
        // The ports come last: others may wait for them, and then read what was saved here.
        await closeServers();
      },
    };
  } catch (error) {
    await closeServers();
    throw error;
  }
}

async function openServices(options: CloudOptions, identityPort: number, servicesPort: number) {
  const { dataFolder, staticFolder } = options;
  const issuer = `http://${LOOPBACK}:${identityPort}`;
  const servicesHost = `${LOOPBACK}:${servicesPort}`;
  const addresses = {
    issuer,
    clientId: options.clientId ?? 'orvendLocalDesktopClient00000001',
    redirectPage: options.redirectPage ?? issuer + REDIRECT_PAGE_PATH,
    linkScheme: options.linkScheme ?? 'com.ostrel.orvend.local',
    servicesHost,
    apiBaseUrl: `https://${servicesHost}${API_BASE_PATH}`,
    usageEventsUrl: `https://${servicesHost}${USAGE_EVENTS_PATH}`,
  };
  const identity = await IdentityService.open({
    ...addresses,
    redirectPageText: () => redirectPageText(staticFolder, addresses.linkScheme),
    accessTokenSeconds: options.accessTokenSeconds ?? 3600,
    folder: join(dataFolder, 'identity'),
  });
  return {
    addresses,
    identity,
    documents: new DocumentsService({
      people: identity,
      baseUrl: addresses.apiBaseUrl,
      folder: join(dataFolder, 'documents'),
      methodProcess: options.methodProcess,
    }),
    assistant: new AssistantService(identity),
    usageEvents: new UsageEvents(join(dataFolder, 'usage-events')),
  };
}

/** The build writes the scheme into its own copy of the page; the source has a mark in its place. */
async function redirectPageText(staticFolder: string, linkScheme: string): Promise<string> {
  const page = await readFile(join(staticFolder, REDIRECT_PAGE_PATH), 'utf8');
  return page.replaceAll('__LINK_SCHEME__', linkScheme);
}
