import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import * as dbus from 'dbus-next';

const CONNECT_LIMIT_MS = 1_000;
/** Leaves time for a service that the bus has to start first. */
const ANSWER_LIMIT_MS = 10_000;
/** Short, since the window can't open before this answer, and some desktops are slow to give it. */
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

/** Connects to the desktop's services, such as tray, notifications and file manager. Without a bus there are none. */
export class SessionBus {
  #bus: dbus.MessageBus | null = null;
  readonly #running = new Set<string>();
  #startable: ReadonlySet<unknown> = new Set();
  #prefersDark = false;

  /** Settles when the available services are known, or when there is no bus. */
  async connect(): Promise<void> {
    const busAddress = address();
    if (!busAddress || this.#bus) return;
    const bus = dbus.sessionBus({ busAddress });
    const connected = new Promise<boolean>((resolve) => {
      bus.on('connect', () => resolve(true));
      // An error can also come later, when the connection breaks; then all calls fail.
      bus.on('error', () => {
        this.#bus = null;
        resolve(false);
      });
    });
    if (!(await Promise.race([connected, delay(CONNECT_LIMIT_MS, false, { ref: false })]))) return;
    this.#bus = bus;
    this.onSignal(BUS.interface, 'NameOwnerChanged', ([name, , owner]) => {
      if (typeof name !== 'string') return;
      if (owner) this.#running.add(name);
      else this.#running.delete(name);
    });
    const [running, startable] = await Promise.all([
      this.call({ ...BUS, member: 'ListNames' }),
      this.call({ ...BUS, member: 'ListActivatableNames' }),
    ]);
    for (const name of listOf(running)) if (typeof name === 'string') this.#running.add(name);
    this.#startable = new Set(listOf(startable));
    if (this.isRunning(PORTAL)) this.#prefersDark = await this.#readColorScheme();
  }

  get prefersDark(): boolean {
    return this.#prefersDark;
  }

  isRunning(service: string): boolean {
    return this.#bus !== null && this.#running.has(service);
  }

  /** Whether a service is running or can be started by the bus. */
  isAvailable(service: string): boolean {
    return this.isRunning(service) || (this.#bus !== null && this.#startable.has(service));
  }

  /** Fails when no answer comes in time, as from a lost bus or a service that hangs. */
  async call(call: BusCall, limitMs = ANSWER_LIMIT_MS): Promise<unknown[]> {
    if (!this.#bus) throw new Error('There is no session bus');
    const { signature = '', body = [], ...target } = call;
    const answered = this.#bus.call(new dbus.Message({ ...target, signature, body }));
    const reply = await Promise.race([answered, delay(limitMs, 'late' as const, { ref: false })]);
    if (reply === 'late') throw new Error(`${call.destination} does not answer`);
    const answer: unknown[] = reply?.body ?? [];
    return answer;
  }

  /** Calls the listener for each signal; the returned function stops that. */
  onSignal(
    interfaceName: string,
    member: string,
    listener: (body: unknown[], path: string | undefined) => void,
  ): () => void {
    const bus = this.#bus;
    const hear = (message: dbus.Message): void => {
      if (message.interface === interfaceName && message.member === member) listener(message.body, message.path);
    };
    bus?.on('message', hear);
    const rule = `type='signal',interface='${interfaceName}',member='${member}'`;
    // The bus refuses this only when the connection is lost.
    this.call({ ...BUS, member: 'AddMatch', signature: 's', body: [rule] }).catch(() => undefined);
    return () => bus?.off('message', hear);
  }

  /** Offers objects to other programs under a name; the returned function takes them back. */
  async offer(name: string, objects: Record<string, dbus.interface.Interface>): Promise<() => void> {
    const bus = this.#bus;
    if (!bus) throw new Error('There is no session bus');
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

  async #readColorScheme(): Promise<boolean> {
    const question = {
      destination: PORTAL,
      path: '/org/freedesktop/portal/desktop',
      interface: 'org.freedesktop.portal.Settings',
      member: 'Read',
      signature: 'ss',
      body: ['org.freedesktop.appearance', 'color-scheme'],
    };
    const answer = await this.call(question, COLOR_LIMIT_MS).catch(() => []);
    let value = answer[0];
    while (value instanceof dbus.Variant) value = value.value as unknown;
    return value === 1;
  }
}

const listOf = ([first]: unknown[]): unknown[] => (Array.isArray(first) ? first : []);

function address(): string | null {
  const runtimeFolder = process.env['XDG_RUNTIME_DIR'];
  const usual = runtimeFolder ? join(runtimeFolder, 'bus') : null;
  return process.env['DBUS_SESSION_BUS_ADDRESS'] ?? (usual && existsSync(usual) ? `unix:path=${usual}` : null);
}
