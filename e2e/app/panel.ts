/*
 * Answers as the tray's watcher on the session bus and works an icon's menu through D-Bus
 * messages, without drawing anything. An icon registers with a string, which the watcher keeps in
 * a list and `choose` later uses as the bus name to call. `choose` reads the menu from there,
 * looks up the label and sends a click for the entry's id. Both messages go through `#ask`, on the
 * one connection that `close` ends.
 */
import * as dbus from 'dbus-next';
import { eventually } from './application';

const WATCHER = 'org.kde.StatusNotifierWatcher';

class Watcher extends dbus.interface.Interface {
  readonly items: string[] = [];
  readonly IsStatusNotifierHostRegistered = true;

  RegisterStatusNotifierItem(item: string): void {
    this.items.push(item);
  }
}
Watcher.configureMembers({
  properties: { IsStatusNotifierHostRegistered: { signature: 'b', access: 'read' } },
  methods: { RegisterStatusNotifierItem: { inSignature: 's' } },
});

interface MenuEntry {
  id: number;
  label: string;
}

/** Stands in for the desktop's panel, which shows the application's tray icon. */
export class Panel {
  readonly #watcher = new Watcher(WATCHER);

  private constructor(private readonly bus: dbus.MessageBus) {}

  static async open(): Promise<Panel> {
    const panel = new Panel(dbus.sessionBus());
    // The object is exported before the name is requested, since an application may call it as
    // soon as the name has an owner.
    panel.bus.export('/StatusNotifierWatcher', panel.#watcher);
    await panel.bus.requestName(WATCHER, 0);
    return panel;
  }

  close(): void {
    this.bus.disconnect();
  }

  /** Opens the tray icon's menu and chooses the entry with this label. */
  async choose(label: string): Promise<void> {
    // An icon registers in its own time, so this waits for one. The latest registration counts
    // when there are several.
    const icon = await eventually(() => this.#watcher.items.at(-1), 'the tray icon');
    const entry = (await this.#menu(icon)).find((candidate) => candidate.label === label);
    if (!entry) throw new Error(`The menu has no entry “${label}”`);
    await this.#ask(icon, 'Event', 'isvu', [entry.id, 'clicked', new dbus.Variant('i', 0), 0]);
  }

  async #menu(icon: string): Promise<MenuEntry[]> {
    // Asks from the root item 0, at any depth (-1), with an empty list of names for all
    // properties. The reply holds a revision and the root, whose third part is its children.
    // Entries of submenus aren't looked at.
    const [, layout] = await this.#ask(icon, 'GetLayout', 'iias', [0, -1, []]);
    type Entry = dbus.Variant<[number, Record<string, dbus.Variant<string>>]>;
    const [, , entries] = layout as [number, object, Entry[]];
    // An entry without a label, such as a separator, gets an empty one.
    return entries.map(({ value: [id, { label }] }) => ({ id, label: label?.value ?? '' }));
  }

  async #ask(destination: string, member: string, signature: string, body: unknown[]): Promise<unknown[]> {
    const call = { destination, path: '/MenuBar', interface: 'com.canonical.dbusmenu', member, signature, body };
    return (await this.bus.call(new dbus.Message(call)))?.body ?? [];
  }
}
