import * as dbus from 'dbus-next';
import type { SessionBus } from './session-bus';

const SERVICE = 'org.freedesktop.Notifications';
const TARGET = { destination: SERVICE, path: '/org/freedesktop/Notifications', interface: SERVICE };

export interface Notice {
  title: string;
  body: string;
  icon: string;
  /** The product's name; `entry` is the name of its desktop entry. */
  application: string;
  entry: string;
}

/** Shows system notifications and calls back when one is clicked. */
export class Notifications {
  readonly #clicks = new Map<unknown, () => void>();
  #listening = false;

  constructor(private readonly bus: SessionBus) {}

  get supported(): boolean {
    return this.bus.isAvailable(SERVICE);
  }

  async show(notice: Notice, onClick: () => void): Promise<void> {
    this.#listen();
    const [capabilities] = await this.bus.call({ ...TARGET, member: 'GetCapabilities' });
    const readsMarkup = Array.isArray(capabilities) && capabilities.includes('body-markup');
    const body = readsMarkup ? escapeMarkup(notice.body) : notice.body;
    const hints = { 'desktop-entry': new dbus.Variant('s', notice.entry) };
    const [id] = await this.bus.call({
      ...TARGET,
      member: 'Notify',
      signature: 'susssasa{sv}i',
      body: [notice.application, 0, notice.icon, notice.title, body, ['default', 'Open'], hints, -1],
    });
    this.#clicks.set(id, onClick);
  }

  #listen(): void {
    if (this.#listening) return;
    this.#listening = true;
    // Waits a turn, since a click can arrive together with the notification's id, which is stored a turn later.
    this.bus.onSignal(SERVICE, 'ActionInvoked', ([id]) => setImmediate(() => this.#clicks.get(id)?.()));
    this.bus.onSignal(SERVICE, 'NotificationClosed', ([id]) => setImmediate(() => this.#clicks.delete(id)));
  }
}

const escapeMarkup = (text: string): string => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');
