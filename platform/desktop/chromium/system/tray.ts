import { basename, dirname, extname } from 'node:path';
import { oneAfterAnother } from '@orvend/platform-tools';
import * as dbus from 'dbus-next';
import type { Tray, TrayEntry, TrayOptions } from '../../index';
import type { SessionBus } from './session-bus';
import { TrayMenu } from './tray-menu';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_OBJECT = { destination: WATCHER, path: '/StatusNotifierWatcher' };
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

/** Tells whether the desktop shows tray icons, now and at each change: a panel may start late, and may end. */
export function followTray(bus: SessionBus, tell: (isShown: boolean) => void): void {
  const inTurn = oneAfterAnother();
  const look = (): void => void inTurn(async () => tell(await showsIcons(bus)));
  for (const change of ['StatusNotifierHostRegistered', 'StatusNotifierHostUnregistered']) {
    bus.onSignal(WATCHER, change, look);
  }
  bus.onSignal('org.freedesktop.DBus', 'NameOwnerChanged', ([service]) => {
    if (service === WATCHER) look();
  });
  look();
}

/** The watcher may run without any panel that would show the icons it knows. */
async function showsIcons(bus: SessionBus): Promise<boolean> {
  if (!(await bus.isRunning(WATCHER))) return false;
  const question = { interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss' };
  const body = [WATCHER, 'IsStatusNotifierHostRegistered'];
  const [answer] = await bus.call({ ...WATCHER_OBJECT, ...question, body }).catch(() => []);
  return answer instanceof dbus.Variant && answer.value === true;
}

/** Shows an icon in the panel, as soon as there is one. */
export function createTray(bus: SessionBus, id: string, options: TrayOptions, warn: (error: unknown) => void): Tray {
  const name = `org.kde.StatusNotifierItem-${process.pid}-${++lastNumber}`;
  const menu = new TrayMenu(options.menu);
  const register = async (): Promise<void> => {
    if (!(await bus.isRunning(WATCHER))) return;
    const call = { interface: WATCHER, member: 'RegisterStatusNotifierItem', signature: 's' };
    await bus.call({ ...WATCHER_OBJECT, ...call, body: [name] });
  };
  const offered = bus.offer(name, { '/StatusNotifierItem': new TrayItem(id, options), [MENU_PATH]: menu });
  offered.then(register).catch(warn);

  // A panel that starts later, or again, doesn't know the icon.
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
