/*
 * Takes the place of the desktop's notification service on the session bus, so that a test can
 * wait for a notice and click it. Incoming notices are kept by id until they are pressed, and a
 * press sends the signal that a real click would send.
 */
import * as dbus from 'dbus-next';
import { eventually } from './application';

const SERVICE = 'org.freedesktop.Notifications';

class Notifier extends dbus.interface.Interface {
  readonly titles = new Map<number, string>();
  /**
   * Counted up before use, so the first id is 1.
   */
  #lastId = 0;

  GetCapabilities(): string[] {
    return ['actions'];
  }
  Notify(_application: string, _replaces: number, _icon: string, title: string): number {
    this.titles.set(++this.#lastId, title);
    return this.#lastId;
  }
  ActionInvoked(id: number, action: string): [number, string] {
    return [id, action];
  }
}
Notifier.configureMembers({
  methods: {
    GetCapabilities: { outSignature: 'as' },
    Notify: { inSignature: 'susssasa{sv}i', outSignature: 'u' },
  },
  signals: { ActionInvoked: { signature: 'us' } },
});

/** Stands in for the desktop's service that shows notifications. */
export class Notices {
  readonly #notifier = new Notifier(SERVICE);

  private constructor(private readonly bus: dbus.MessageBus) {}

  static async open(): Promise<Notices> {
    const notices = new Notices(dbus.sessionBus());
    notices.bus.export('/org/freedesktop/Notifications', notices.#notifier);
    // The object is exported before the name is claimed, so whoever finds the service also finds
    // its methods.
    await notices.bus.requestName(SERVICE, 0);
    return notices;
  }

  close(): void {
    this.bus.disconnect();
  }

  /** Waits for the notification with this title, clicks it and removes it. */
  async press(title: string): Promise<void> {
    const { titles } = this.#notifier;
    const [id] = await eventually(() => [...titles].find(([, shown]) => shown === title), `the notice “${title}”`);
    // Once removed, a later press with the same title waits for a new notice.
    titles.delete(id);
    this.#notifier.ActionInvoked(id, 'default');
  }
}
