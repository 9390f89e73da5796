/*
 * Tests `openKeyRing` against an in-memory key ring service that takes the place of the session
 * bus. A call for a prompt makes the service signal the listeners that `openKeyRing` has
 * registered, and opens a ring if the person is set to answer. The tests then compare the outcome
 * with the questions asked, the state of the rings and the usual ring.
 */
import * as dbus from 'dbus-next';
import { expect, it } from 'vitest';
import { openKeyRing } from './key-ring';
import type { BusCall, SessionBus } from './session-bus';

const LOGIN = '/org/freedesktop/secrets/collection/login';
const NEW = '/org/freedesktop/secrets/collection/new';

type Listener = Parameters<SessionBus['onSignal']>[2];

/** Answers as the desktop's key ring service does, and asks the person through `person`. */
class Service {
  readonly asked: string[] = [];
  readonly #listeners = new Map<string, Set<Listener>>();

  constructor(
    public usual: string,
    readonly rings: Map<string, 'open' | 'locked'>,
    private readonly person: 'answers' | 'closes the question' | 'never comes',
  ) {}

  async call({ path, member, body = [] }: BusCall): Promise<unknown[]> {
    if (member === 'ReadAlias') return [this.usual];
    if (member === 'SetAlias') this.usual = String(body[1]);
    if (member === 'Get') {
      const state = this.rings.get(path);
      // `openKeyRing` takes a `DBusError` for a missing ring; an error of another class would pass
      // through it.
      if (!state) throw new dbus.DBusError('org.freedesktop.DBus.Error.UnknownMethod', 'Object does not exist');
      return [new dbus.Variant('b', state === 'locked')];
    }
    if (member === 'Unlock') return [[], '/unlock'];
    if (member === 'CreateCollection') return ['/', '/create'];
    if (member === 'Prompt') this.#ask(path);
    return [];
  }

  onSignal(_interface: string, member: string, listener: Listener): () => void {
    const listeners = this.#listeners.get(member) ?? new Set();
    this.#listeners.set(member, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  signal(member: string, body: unknown[], path?: string): void {
    this.#listeners.get(member)?.forEach((listener) => listener(body, path));
  }

  /**
   * Runs inside the `Prompt` call, so listeners have to be registered before that call or they
   * miss the answer.
   */
  #ask(question: string): void {
    this.asked.push(question);
    // Carries another prompt's path and says dismissed, so the opening fails if the path is not
    // compared.
    this.signal('Completed', [true, new dbus.Variant('s', '')], '/of-another-program');
    if (this.person === 'never comes') return;
    const ring = question === '/create' ? NEW : this.usual;
    if (this.person === 'answers') this.rings.set(ring, 'open');
    this.signal('Completed', [this.person !== 'answers', new dbus.Variant('o', ring)], question);
  }
}

const open = (service: Service, mayAsk = true): Promise<boolean> =>
  openKeyRing(service as unknown as SessionBus, mayAsk);

// In the last row the alias names a ring that the map lacks, so `Get` fails, a new ring is made
// and the alias moves from LOGIN to NEW.
it.each([
  ['that is open', LOGIN, [[LOGIN, 'open']], [], LOGIN],
  ['that is locked, as after an automatic login', LOGIN, [[LOGIN, 'locked']], ['/unlock'], LOGIN],
  ['that has yet to be made', '/', [], ['/create'], NEW],
  ['that is only named, as at the first login of an account', LOGIN, [], ['/create'], NEW],
] as const)('opens a key ring %s', async (_, usual, rings, asked, usualAfterwards) => {
  const quiet = new Service(usual, new Map(rings), 'answers');
  // Without leave to ask, it succeeds only where no question would be needed, and none is shown in
  // either case.
  expect([await open(quiet, false), quiet.asked]).toEqual([asked.length === 0, []]);

  const service = new Service(usual, new Map(rings), 'answers');
  expect(await open(service)).toBe(true);
  expect([service.asked, service.usual]).toEqual([asked, usualAfterwards]);
  expect(service.rings.get(service.usual)).toBe('open');
});

it('says why the ring stayed closed', async () => {
  await expect(open(new Service('/', new Map(), 'closes the question'))).rejects.toThrow('nobody entered its password');
  const service = new Service(LOGIN, new Map([[LOGIN, 'locked']]), 'never comes');
  const opened = open(service);
  await expect.poll(() => service.asked).toHaveLength(1);
  service.signal('NameOwnerChanged', ['org.freedesktop.secrets', ':1.4', '']);
  await expect(opened).rejects.toThrow('service ended');
});
