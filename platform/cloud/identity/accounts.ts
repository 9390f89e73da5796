import { createHash } from 'node:crypto';
import type { Adapter } from 'oidc-provider';
import type { Person } from '../control/cloud-control';

export interface Account extends Person {
  /** Subject of the person's tokens. */
  id: string;
}

/** Every email address has an account, without registration. */
export class Accounts {
  constructor(private readonly records: Adapter) {}

  async remember(person: Person): Promise<Account> {
    const name = person.name.trim();
    const email = person.email.trim();
    const id = digest('person', email).toString('hex');
    await this.records.upsert(id, { extra: { name, email } });
    return { id, name, email };
  }

  async find(id: string): Promise<Account | undefined> {
    const extra = (await this.records.find(id))?.extra;
    if (typeof extra?.name !== 'string' || typeof extra.email !== 'string') return undefined;
    return { id, name: extra.name, email: extra.email };
  }
}

/** The claims of an ID token. */
export function claimsOf(account: Account): { sub: string; [claim: string]: string | boolean } {
  return {
    sub: account.id,
    ostrel_user_id: longNumber('user', account.email),
    ostrel_account_id: longNumber('account', account.email),
    email: account.email,
    email_verified: false,
    name: account.name,
  };
}

/** A signed 64-bit number in decimal digits, as the maker's identifiers are: too long for a double. */
function longNumber(purpose: string, email: string): string {
  return digest(purpose, email).readBigInt64BE().toString();
}

function digest(purpose: string, email: string): Buffer {
  return createHash('sha256').update(`${purpose}:${email.toLowerCase()}`).digest().subarray(0, 16);
}
