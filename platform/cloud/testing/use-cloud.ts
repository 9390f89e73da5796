import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Agent, request } from 'undici';
import { afterAll, afterEach, beforeAll } from 'vitest';
import { startCloud } from '..';
import type { Cloud, CloudOptions } from '..';
import type { Answer } from './answer';

type RequestOptions = NonNullable<Parameters<typeof request>[1]>;

export interface TestCloud {
  readonly cloud: Cloud;
  readonly dataFolder: string;
  /** The addresses as a local build of the application has them. */
  readonly localServices: { host: string; identityOrigin: string; certificateAuthority: string };
  /** Asks a service, which may be named by its path alone, as a client that trusts its certificate. */
  send(url: string, options?: RequestOptions): ReturnType<typeof request>;
  /** The header of a person who is signed in. */
  signIn(name?: string): Promise<{ authorization: string }>;
  /** Has all requests from now on answered like this, in turn; the last answer stays. */
  answer(...answers: Answer[]): Promise<void>;
  /** Ends the services and starts them on the same data and ports. */
  restart(): Promise<void>;
}

/** Runs the services for all tests of a file; after each of them they behave again. */
export function useCloud(options: Partial<CloudOptions> = {}): TestCloud {
  let dataFolder = '';
  let cloud: Cloud;
  let dispatcher: Agent;
  // Keys and certificates take their time on a busy machine.
  beforeAll(async () => {
    dataFolder = await mkdtemp(join(tmpdir(), 'cloud-'));
    cloud = await startCloud({ dataFolder, staticFolder: 'static', ...options });
    dispatcher = new Agent({ connect: { ca: cloud.certificateAuthority } });
  });
  afterEach(() => cloud.control.behave());
  afterAll(async () => {
    await dispatcher.destroy();
    await cloud.close();
    await rm(dataFolder, { recursive: true });
  });

  return {
    get cloud() {
      return cloud;
    },
    get dataFolder() {
      return dataFolder;
    },
    get localServices() {
      const { servicesHost: host, issuer: identityOrigin, certificateAuthority } = cloud;
      return { host, identityOrigin, certificateAuthority };
    },
    send: (url, given) => request(new URL(url, cloud.apiBaseUrl), { dispatcher, ...given }),
    signIn: async (name = 'Ada') => {
      const { accessToken } = await cloud.control.tokensFor({ name, email: `${name.toLowerCase()}@example.com` });
      return { authorization: `Bearer ${accessToken}` };
    },
    answer: async (...answers) => {
      await cloud.control.behave();
      for (const [index, answer] of answers.entries()) {
        await cloud.control.misbehave('all', answer, index < answers.length - 1 ? { times: 1 } : {});
      }
    },
    restart: async () => {
      const identityPort = Number(new URL(cloud.issuer).port);
      const servicesPort = Number(new URL(cloud.apiBaseUrl).port);
      await cloud.close();
      cloud = await startCloud({ dataFolder, staticFolder: 'static', ...options, identityPort, servicesPort });
    },
  };
}
