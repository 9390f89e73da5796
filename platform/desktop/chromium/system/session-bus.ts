import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import * as dbus from 'dbus-next';

/** Leaves time for a service that has to be started first. */
const ANSWER_LIMIT_MS = 10_000;
/** Both are short, since the window waits for them. */
const PATIENCE_MS = 1_000;
const COLOR_LIMIT_MS = 500;
const BUS = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' };
const PORTAL = 'org.freedesktop.portal.Desktop';

export interface BusCall {
  destination: string;
  path: string;
  interface: string;
  member: string;
  signature?: string;
  body?: unknown[];
}

/**
 * Connects to the desktop's services, such as tray, notifications and file manager. Without a bus there are none. Right
 * after the login a bus may be slow: what is asked until then waits for it.
 */
export class SessionBus {
  #bus: dbus.MessageBus | null = null;
  #connecting: Promise<void> | null = null;
  #connected: Promise<void> = Promise.resolve();
  readonly #listeners = new Set<(message: dbus.Message) => void>();
  readonly #running = new Set<string>();
  #startable: ReadonlySet<unknown> = new Set();

  /** Settles when the available services are known, or when there is no bus; never, if that doesn't answer. */
  connect(): Promise<void> {
    if (!this.#connecting) {
      this.#connecting = this.#connect();
      this.#connected = this.#connecting.catch(() => undefined);
    }
    return this.#connecting;
  }

  /**
   * Connects, but waits only a moment. Programs that this process starts before the bus has answered do without it:
   * Chromium would show no window until then.
   */
  async connectSoon(): Promise<void> {
    const { DBUS_SESSION_BUS_ADDRESS: given } = process.env;
    void this.connect().catch(() => undefined);
    const isLate = await Promise.race([this.#connected, delay(PATIENCE_MS, true, { ref: false })]);
    if (!isLate) return;
    process.env['DBUS_SESSION_BUS_ADDRESS'] = 'disabled:';
    void this.#connected.then(() => {
      if (given === undefined) delete process.env['DBUS_SESSION_BUS_ADDRESS'];
      else process.env['DBUS_SESSION_BUS_ADDRESS'] = given;
    });
  }

  /** Whether the person's desktop is dark; false when it doesn't say so at once. */
  async prefersDark(): Promise<boolean> {
    const question = {
      destination: PORTAL,
      path: '/org/freedesktop/portal/desktop',
      interface: 'org.freedesktop.portal.Settings',
      member: 'Read',
      signature: 'ss',
      body: ['org.freedesktop.appearance', 'color-scheme'],
    };
    if (!this.#running.has(PORTAL)) return false;
    const answer = await inTime(this.#ask(question), COLOR_LIMIT_MS, question).catch(() => []);
    let value = answer[0];
    while (value instanceof dbus.Variant) value = value.value as unknown;
    return value === 1;
  }

  async isRunning(service: string): Promise<boolean> {
    await this.#connected;
    return this.#bus !== null && this.#running.has(service);
  }

  /** Whether a service is running or can be started by the bus, as far as that is known yet. */
  isAvailable(service: string): boolean {
    return this.#bus !== null && (this.#running.has(service) || this.#startable.has(service));
  }

  /** Fails when no answer comes in time, as from a lost bus or a service that hangs. */
  call(call: BusCall): Promise<unknown[]> {
    const answered = this.#connected.then(() => this.#ask(call));
    return inTime(answered, ANSWER_LIMIT_MS, call);
  }

  /** Calls the listener for each signal; the returned function stops that. */
  onSignal(
    interfaceName: string,
    member: string,
    listener: (body: unknown[], path: string | undefined) => void,
  ): () => void {
    // The bus refuses this only when the connection is lost.
    this.call(subscription(interfaceName, member)).catch(() => undefined);
    return this.#hear(interfaceName, member, listener);
  }

  /** Offers objects to other programs under a name; the returned function takes them back. */
  async offer(name: string, objects: Record<string, dbus.interface.Interface>): Promise<() => void> {
    await this.#connected;
    const bus = this.#openBus();
    for (const [path, object] of Object.entries(objects)) bus.export(path, object);
    await bus.requestName(name, 0);
    return () => {
      for (const [path, object] of Object.entries(objects)) bus.unexport(path, object);
      bus.releaseName(name).catch(() => undefined);
    };
  }

  disconnect(): void {
    this.#bus?.disconnect();
    this.#bus = null;
  }

  async #connect(): Promise<void> {
    const busAddress = address();
    if (!busAddress) return;
    const bus = dbus.sessionBus({ busAddress });
    const isConnected = await new Promise<boolean>((resolve) => {
      bus.on('connect', () => resolve(true));
      // An error can also come later, when the connection breaks; then all calls fail.
      bus.on('error', () => {
        this.#bus = null;
        resolve(false);
      });
    });
    if (!isConnected) return;
    this.#bus = bus;
    bus.on('message', (message: dbus.Message) => this.#listeners.forEach((hear) => hear(message)));
    this.#hear(BUS.interface, 'NameOwnerChanged', ([name, , owner]) => {
      if (typeof name !== 'string') return;
      if (owner) this.#running.add(name);
      else this.#running.delete(name);
    });
    const [, running, startable] = await Promise.all([
      this.#ask(subscription(BUS.interface, 'NameOwnerChanged')),
      this.#ask({ ...BUS, member: 'ListNames' }),
      this.#ask({ ...BUS, member: 'ListActivatableNames' }),
    ]);
    for (const name of listOf(running)) if (typeof name === 'string') this.#running.add(name);
    this.#startable = new Set(listOf(startable));
  }

  #openBus(): dbus.MessageBus {
    if (!this.#bus) throw new Error('There is no session bus');
    return this.#bus;
  }

  async #ask({ signature = '', body = [], ...target }: BusCall): Promise<unknown[]> {
    const reply = await this.#openBus().call(new dbus.Message({ ...target, signature, body }));
    const answer: unknown[] = reply?.body ?? [];
    return answer;
  }

  #hear(interfaceName: string, member: string, listener: (body: unknown[], path?: string) => void): () => void {
    const hear = (message: dbus.Message): void => {
      if (message.interface === interfaceName && message.member === member) listener(message.body, message.path);
    };
    this.#listeners.add(hear);
    return () => this.#listeners.delete(hear);
  }
}

async function inTime(answered: Promise<unknown[]>, limitMs: number, { destination }: BusCall): Promise<unknown[]> {
  const answer = await Promise.race([answered, delay(limitMs, null, { ref: false })]);
  if (!answer) throw new Error(`${destination} does not answer`);
  return answer;
}

const subscription = (interfaceName: string, member: string): BusCall => ({
  ...BUS,
  member: 'AddMatch',
  signature: 's',
  body: [`type='signal',interface='${interfaceName}',member='${member}'`],
});

const listOf = ([first]: unknown[]): unknown[] => (Array.isArray(first) ? first : []);

function address(): string | null {
  const runtimeFolder = process.env['XDG_RUNTIME_DIR'];
  const usual = runtimeFolder ? join(runtimeFolder, 'bus') : null;
  return process.env['DBUS_SESSION_BUS_ADDRESS'] ?? (usual && existsSync(usual) ? `unix:path=${usual}` : null);
}
