import * as dbus from 'dbus-next';
import type { SessionBus } from './session-bus';

const NAME = 'org.freedesktop.secrets';
const SERVICE = { destination: NAME, path: '/org/freedesktop/secrets', interface: 'org.freedesktop.Secret.Service' };
const COLLECTION = 'org.freedesktop.Secret.Collection';
/** Stands for no key ring, and for no question. */
const NONE = '/';

/**
 * Opens the person's usual key ring. If it is locked, the desktop asks for its password; if there is none, for the
 * password of a new one, as it does for other programs. False when that would be needed and mustn't be; fails with the
 * reason when the ring stays closed.
 */
export async function openKeyRing(bus: SessionBus, mayAsk: boolean): Promise<boolean> {
  const [ring] = await bus.call({ ...SERVICE, member: 'ReadAlias', signature: 's', body: ['default'] });
  const state = await stateOf(bus, ring);
  if (state === 'open') return true;
  if (!mayAsk) return false;
  if (state === 'missing') await makeKeyRing(bus);
  else await unlock(bus, ring);
  return true;
}

/** At a person's first login, the service names the ring that the login has just made, but doesn't have it yet. */
async function stateOf(bus: SessionBus, ring: unknown): Promise<'missing' | 'locked' | 'open'> {
  if (typeof ring !== 'string' || ring === NONE) return 'missing';
  const question = { interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss' };
  try {
    const [locked] = await bus.call({ destination: NAME, path: ring, ...question, body: [COLLECTION, 'Locked'] });
    return locked instanceof dbus.Variant && locked.value === false ? 'open' : 'locked';
  } catch (error) {
    if (error instanceof dbus.DBusError) return 'missing';
    throw error;
  }
}

async function unlock(bus: SessionBus, ring: unknown): Promise<void> {
  const [, question] = await bus.call({ ...SERVICE, member: 'Unlock', signature: 'ao', body: [[ring]] });
  await answerTo(bus, question);
}

/** The new ring becomes the usual one afterwards: asked for both at once, the service waits for the missing ring. */
async function makeKeyRing(bus: SessionBus): Promise<void> {
  const properties = { [`${COLLECTION}.Label`]: new dbus.Variant('s', 'Default keyring') };
  const [made, question] = await bus.call({
    ...SERVICE,
    member: 'CreateCollection',
    signature: 'a{sv}s',
    body: [properties, ''],
  });
  const ring = (await answerTo(bus, question)) ?? made;
  await bus.call({ ...SERVICE, member: 'SetAlias', signature: 'so', body: ['default', ring] });
}

/** Shows the service's question, if it has one, and waits for the person as long as it takes. */
async function answerTo(bus: SessionBus, question: unknown): Promise<unknown> {
  if (typeof question !== 'string' || question === NONE) return undefined;
  const target = { destination: NAME, path: question, interface: 'org.freedesktop.Secret.Prompt' };
  let forget = (): void => undefined;
  const answered = new Promise<unknown>((resolve, reject) => {
    const forgetAnswer = bus.onSignal(target.interface, 'Completed', ([dismissed, result], path) => {
      if (path !== question) return;
      if (dismissed === true) reject(new Error('Your key ring stayed closed, since nobody entered its password.'));
      else resolve(result instanceof dbus.Variant ? result.value : result);
    });
    const forgetEnd = bus.onSignal('org.freedesktop.DBus', 'NameOwnerChanged', ([name]) => {
      if (name === NAME) reject(new Error('The key ring’s service ended before it had an answer.'));
    });
    forget = () => {
      forgetAnswer();
      forgetEnd();
    };
  });
  try {
    const [answer] = await Promise.all([
      answered,
      bus.call({ ...target, member: 'Prompt', signature: 's', body: [''] }),
    ]);
    return answer;
  } finally {
    forget();
  }
}
