import { generateKeyPair, randomBytes } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { oneAfterAnother } from '@orvend/platform-tools';
import type { Adapter, AdapterPayload, JWK } from 'oidc-provider';
import * as z from 'zod';
import { hasCode } from '../system-error';

const isRecord = (value: unknown): boolean => typeof value === 'object' && value !== null;

const StoredRecord = z.object({
  payload: z.custom<AdapterPayload>(isRecord),
  /** Seconds since the epoch; a record without it never expires. */
  expiresAt: z.number().exactOptional(),
});
type StoredRecord = z.infer<typeof StoredRecord>;

const IdentityKeys = z.object({ signing: z.custom<JWK>(isRecord), cookies: z.string().min(1) });
export type IdentityKeys = z.infer<typeof IdentityKeys>;

/**
 * Keeps sessions, grants and tokens in memory and writes them to a file on every change. Clients get an answer only
 * after that, so a restart keeps people signed in.
 */
export class IdentityStore {
  readonly #file: string;
  readonly #inTurn = oneAfterAnother();
  #queued: Promise<void> | null = null;

  private constructor(
    private readonly folder: string,
    private readonly records: Map<string, StoredRecord>,
  ) {
    this.#file = join(folder, 'sign-ins.json');
  }

  static async open(folder: string): Promise<IdentityStore> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const stored = await readStored(join(folder, 'sign-ins.json'), z.record(z.string(), StoredRecord));
    return new IdentityStore(folder, new Map(Object.entries(stored ?? {})));
  }

  async keys(): Promise<IdentityKeys> {
    const file = join(this.folder, 'keys.json');
    const stored = await readStored(file, IdentityKeys);
    if (stored) return stored;
    const { privateKey } = await promisify(generateKeyPair)('rsa', { modulusLength: 2048 });
    const signing = { ...privateKey.export({ format: 'jwk' }), use: 'sig', alg: 'RS256' } as JWK;
    const keys = { signing, cookies: randomBytes(32).toString('base64url') };
    await replaceFile(file, JSON.stringify(keys));
    return keys;
  }

  /** The records of one kind, in the form that the OpenID provider asks for. */
  readonly adapter = (kind: string): Adapter => {
    const key = (id: string): string => `${kind}:${id}`;
    const findWhere = (member: 'uid' | 'userCode', value: string): AdapterPayload | undefined => {
      const ids = [...this.records.keys()].filter((id) => id.startsWith(`${kind}:`));
      return ids.map((id) => this.#get(id)).find((payload) => payload?.[member] === value);
    };
    return {
      upsert: async (id, payload, expiresIn) => {
        const expiry = expiresIn === undefined ? {} : { expiresAt: now() + expiresIn };
        this.records.set(key(id), { payload, ...expiry });
        await this.save();
      },
      find: (id) => Promise.resolve(this.#get(key(id))),
      findByUid: (uid) => Promise.resolve(findWhere('uid', uid)),
      findByUserCode: (userCode) => Promise.resolve(findWhere('userCode', userCode)),
      consume: async (id) => {
        const payload = this.#get(key(id));
        if (payload) payload.consumed = now();
        await this.save();
      },
      destroy: async (id) => {
        this.records.delete(key(id));
        await this.save();
      },
      revokeByGrantId: async (grantId) => {
        this.#remove((id, payload) => id.startsWith(`${kind}:`) && payload.grantId === grantId);
        await this.save();
      },
    };
  };

  async removeAll(kind: string): Promise<void> {
    this.#remove((id) => id.startsWith(`${kind}:`));
    await this.save();
  }

  /** Ends when everything that was changed so far is on disk. */
  async save(): Promise<void> {
    // Changes made while a write runs share the next one; a failed write fails only those who waited for it.
    this.#queued ??= this.#inTurn(async () => {
      this.#queued = null;
      this.#remove((id) => this.#get(id) === undefined);
      await replaceFile(this.#file, JSON.stringify(Object.fromEntries(this.records)));
    });
    await this.#queued;
  }

  #get(id: string): AdapterPayload | undefined {
    const record = this.records.get(id);
    return record && (record.expiresAt ?? Infinity) > now() ? record.payload : undefined;
  }

  #remove(matches: (id: string, payload: AdapterPayload) => boolean): void {
    for (const [id, { payload }] of this.records) if (matches(id, payload)) this.records.delete(id);
  }
}

const now = (): number => Math.floor(Date.now() / 1000);

/** Null for a file that is missing or damaged; any other failure is raised, so that nothing is overwritten. */
async function readStored<T>(file: string, schema: z.ZodType<T>): Promise<T | null> {
  try {
    return schema.safeParse(JSON.parse(await readFile(file, 'utf8'))).data ?? null;
  } catch (error) {
    if (hasCode(error, 'ENOENT') || error instanceof SyntaxError) return null;
    throw error;
  }
}

async function replaceFile(file: string, text: string): Promise<void> {
  await writeFile(`${file}.tmp`, text, { mode: 0o600 });
  await rename(`${file}.tmp`, file);
}
