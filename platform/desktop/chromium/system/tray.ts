import { basename, dirname, extname } from 'node:path';
import * as dbus from 'dbus-next';
import type { Tray, TrayEntry, TrayOptions } from '../../index';
import type { SessionBus } from './session-bus';
import { TrayMenu } from './tray-menu';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const MENU_PATH = '/MenuBar';

/** The icon in the form that the panel reads; the panel's protocol defines the names of the members. */
class TrayItem extends dbus.interface.Interface {
  readonly Category = 'ApplicationStatus';
  readonly Status = 'Active';
  readonly ItemIsMenu = false;
  readonly Menu = MENU_PATH;
  readonly Id: string;
  readonly Title: string;
  readonly IconName: string;
  readonly IconThemePath: string;
  readonly ToolTip: [string, never[], string, string];

  constructor(
    id: string,
    private readonly options: TrayOptions,
  ) {
    super('org.kde.StatusNotifierItem');
    this.Id = id;
    this.Title = options.tooltip;
    this.IconName = basename(options.icon, extname(options.icon));
    this.IconThemePath = dirname(options.icon);
    this.ToolTip = ['', [], options.tooltip, ''];
  }

  Activate(): void {
    // Waits until the call is answered: the host may quit, and the bus can't be closed during a call.
    setImmediate(() => this.options.onClick());
  }

  SecondaryActivate(): void {
    this.Activate();
  }
}
TrayItem.configureMembers({
  properties: {
    Category: { signature: 's', access: 'read' },
    Status: { signature: 's', access: 'read' },
    ItemIsMenu: { signature: 'b', access: 'read' },
    Menu: { signature: 'o', access: 'read' },
    Id: { signature: 's', access: 'read' },
    Title: { signature: 's', access: 'read' },
    IconName: { signature: 's', access: 'read' },
    IconThemePath: { signature: 's', access: 'read' },
    ToolTip: { signature: '(sa(iiay)ss)', access: 'read' },
  },
  methods: {
    Activate: { inSignature: 'ii' },
    SecondaryActivate: { inSignature: 'ii' },
  },
});

let lastNumber = 0;

/** Shows an icon in the panel. Throws when the desktop has no place for one. */
export function createTray(bus: SessionBus, id: string, options: TrayOptions, warn: (error: unknown) => void): Tray {
  if (!bus.isRunning(WATCHER)) throw new Error('This desktop shows no tray icons');
  const name = `org.kde.StatusNotifierItem-${process.pid}-${++lastNumber}`;
  const menu = new TrayMenu(options.menu);
  const register = async (): Promise<void> => {
    await bus.call({
      destination: WATCHER,
      path: '/StatusNotifierWatcher',
      interface: WATCHER,
      member: 'RegisterStatusNotifierItem',
      signature: 's',
      body: [name],
    });
  };
  const offered = bus.offer(name, { '/StatusNotifierItem': new TrayItem(id, options), [MENU_PATH]: menu });
  offered.then(register).catch(warn);

  // A restarted panel doesn't know the icon, so it is registered again.
  const forgetPanel = bus.onSignal('org.freedesktop.DBus', 'NameOwnerChanged', ([service, , owner]) => {
    if (service === WATCHER && owner) register().catch(warn);
  });
  return {
    setMenu: (entries: TrayEntry[]) => menu.replace(entries),
    destroy: () => {
      forgetPanel();
      // Ignores an icon that couldn't be offered.
      offered.then((takeBack) => takeBack()).catch(() => undefined);
    },
  };
}
