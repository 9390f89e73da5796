/*
 * Tests the tray, the notifications and the session bus connection on a bus that is started for
 * the suite. Two connections share it: `bus` belongs to the code under test, while `desktop` plays
 * the other side, exporting a panel and a notification service and calling the tray's item as a
 * panel would. The tests build on their order: the names of the panel and the notification service
 * are claimed only in the later tests, so the earlier ones see a desktop without them.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import type { Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as dbus from 'dbus-next';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { ensureSessionServices } from '../../../../scripts/session-services.mjs';
import { Notifications } from './notifications';
import { SessionBus } from './session-bus';
import { createTray, followTray } from './tray';

const NOTIFICATIONS = 'org.freedesktop.Notifications';
const BUS = { destination: 'org.freedesktop.DBus', path: '/', interface: 'org.freedesktop.DBus' };
const WATCHER = 'org.kde.StatusNotifierWatcher';

/** Replaces the desktop's panel and notification service, with the members that the application calls. */
class Panel extends dbus.interface.Interface {
  readonly items: string[] = [];
  IsStatusNotifierHostRegistered = true;

  /** Passes over an icon that it knows, as panels do. */
  RegisterStatusNotifierItem(item: string): void {
    if (!this.items.includes(item)) this.items.push(item);
  }
  /**
   * The flag changes before the signal leaves, since dbus-next emits it after this body has run,
   * so a listener that then reads the property finds false.
   */
  StatusNotifierHostUnregistered(): void {
    this.IsStatusNotifierHostRegistered = false;
  }
}
Panel.configureMembers({
  properties: { IsStatusNotifierHostRegistered: { signature: 'b', access: 'read' } },
  methods: { RegisterStatusNotifierItem: { inSignature: 's' } },
  signals: { StatusNotifierHostUnregistered: { signature: '' } },
});

class Notifier extends dbus.interface.Interface {
  readonly shown: unknown[][] = [];

  GetCapabilities(): string[] {
    return ['body', 'body-markup', 'actions'];
  }
  /**
   * Answers the new length of the list as the id, so the first notice gets 1 and the second 2.
   */
  Notify(...notice: unknown[]): number {
    return this.shown.push(notice);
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

describe('on a desktop', () => {
  const home = mkdtempSync(join(tmpdir(), 'desktop-services-'));
  const panel = new Panel(WATCHER);
  const notifier = new Notifier(NOTIFICATIONS);
  const warn = vi.fn();
  let stop = (): Promise<void> => Promise.resolve();
  let desktop: dbus.MessageBus;
  let bus: SessionBus;

  beforeAll(async () => {
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
    vi.stubEnv('XDG_RUNTIME_DIR', '');
    vi.stubEnv('XDG_DATA_HOME', '/nonexistent');
    const session = await ensureSessionServices(home);
    stop = session.stop;
    // Both connections below take their address from the environment, so it has to be set before
    // they are made.
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.env['DBUS_SESSION_BUS_ADDRESS']);
    bus = new SessionBus();
    await bus.connect();
    desktop = dbus.sessionBus();
  });
  beforeEach(() => warn.mockClear());
  afterAll(async () => {
    bus.disconnect();
    desktop.disconnect();
    await stop();
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true });
  });

  // Calls a member from the desktop's side and answers the reply's body. The target is split at
  // its last dot: `org.kde.StatusNotifierItem.Activate` gives the interface
  // `org.kde.StatusNotifierItem` and the member `Activate`. An error reply rejects, which the
  // check after `destroy` relies on.
  const ask = async (destination: string, path: string, target: string, signature = '', ...body: unknown[]) => {
    const [, interfaceName = '', member = ''] = /^(.+)\.(\w+)$/.exec(target) ?? [];
    const reply = await desktop.call(
      new dbus.Message({ destination, path, interface: interfaceName, member, signature, body }),
    );
    return (reply?.body ?? []) as unknown[];
  };

  it('goes on without a bus that is slow, as right after the login, and asks it later', async () => {
    const real = String(process.env['DBUS_SESSION_BUS_ADDRESS']).replace('unix:path=', '');
    const clients: Socket[] = [];
    // Accepts connections but reads and answers nothing yet, so a client gets stuck in the
    // handshake.
    const slow = createServer((client) => clients.push(client)).listen(join(home, 'slow'));
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${join(home, 'slow')}`);
    const late = new SessionBus();
    await late.connectSoon();
    // Programs that are started now must not wait for it.
    expect(process.env['DBUS_SESSION_BUS_ADDRESS']).toBe('disabled:');
    // Neither call is awaited here: both can finish only after the pipes below exist, and waiting
    // now would hang the test.
    const hasKeyRing = late.isRunning('org.freedesktop.secrets');
    const names = late.call({ ...BUS, member: 'ListNames' });
    // Joins each waiting client with the real bus in both directions. What a client has sent so
    // far was kept by the unread socket and flows on first, so its handshake continues where it
    // stopped.
    for (const client of clients) client.pipe(connect(real)).pipe(client);
    expect(await hasKeyRing).toBe(true);
    expect((await names)[0]).toContain('org.freedesktop.secrets');
    expect(process.env['DBUS_SESSION_BUS_ADDRESS']).toContain('slow');
    late.disconnect();
    slow.close();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${real}`);
  });

  it('says when nobody shows notifications', () => {
    expect(new Notifications(bus).supported).toBe(false);
  });

  it('shows an icon as soon as there is a tray, with a menu that follows its changes', async () => {
    const tell = vi.fn();
    followTray(bus, tell);
    await vi.waitFor(() => expect(tell.mock.calls).toEqual([[false]]));

    const onClick = vi.fn();
    const open = vi.fn();
    const pause = vi.fn();
    const tray = createTray(
      bus,
      'test',
      { icon: '/a/icon.png', tooltip: 'Test', onClick, menu: [{ label: 'Open my_app', choose: open }, 'separator'] },
      warn,
    );
    // Exported before the name is claimed, since the tray may register the moment that the name
    // has an owner.
    desktop.export('/StatusNotifierWatcher', panel);
    await desktop.requestName(WATCHER, 0);
    await vi.waitFor(() => expect(panel.items).toHaveLength(1));
    await vi.waitFor(() => expect(tell).toHaveBeenLastCalledWith(true));
    const item = panel.items[0] ?? '';
    const [properties] = await ask(
      item,
      '/StatusNotifierItem',
      'org.freedesktop.DBus.Properties.GetAll',
      's',
      'org.kde.StatusNotifierItem',
    );
    // The icon's path is taken apart: `/a/icon.png` becomes the name `icon` and the theme path
    // `/a`.
    expect(properties).toMatchObject({
      IconName: { value: 'icon' },
      IconThemePath: { value: '/a' },
      Menu: { value: '/MenuBar' },
      ToolTip: { value: ['', [], 'Test', ''] },
    });
    await ask(item, '/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'ii', 0, 0);
    await vi.waitFor(() => expect(onClick).toHaveBeenCalledTimes(1));

    // Asks for the whole menu: 0 is the root, -1 sets no limit to the depth, and the empty list
    // means every property.
    const layout = async () =>
      JSON.stringify(await ask(item, '/MenuBar', 'com.canonical.dbusmenu.GetLayout', 'iias', 0, -1, []));
    const click = (id: number) =>
      ask(item, '/MenuBar', 'com.canonical.dbusmenu.Event', 'isvu', id, 'clicked', new dbus.Variant('i', 0), 0);
    // An underscore marks an access key in this menu protocol, so the label's own one has to
    // arrive doubled.
    expect(await layout()).toMatch(/Open my__app.*separator/);
    await click(1);
    // Entry 2 is the separator, whose click must reach no callback: `open` is expected once, from
    // entry 1.
    await click(2);
    await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(1));

    tray.setMenu([{ label: 'Pause', choose: pause }]);
    expect(await layout()).toContain('Pause');
    await click(1);
    await vi.waitFor(() => expect(pause).toHaveBeenCalledTimes(1));

    panel.StatusNotifierHostUnregistered();
    await vi.waitFor(() => expect(tell).toHaveBeenLastCalledWith(false));

    tray.destroy();
    // Repeats the call until it fails, because the item can stay reachable for a moment after
    // `destroy` returns.
    await vi.waitFor(() => expect(ask(item, '/MenuBar', 'org.freedesktop.DBus.Peer.Ping')).rejects.toThrow());
    expect(warn).not.toHaveBeenCalled();
  });

  it('shows notifications as plain text and hears which one was clicked', async () => {
    desktop.export('/org/freedesktop/Notifications', notifier);
    await desktop.requestName(NOTIFICATIONS, 0);
    const notifications = new Notifications(bus);
    await vi.waitFor(() => expect(notifications.supported).toBe(true));
    const first = vi.fn();
    const second = vi.fn();
    const notice = { title: 'Done', body: 'Saved to <b> & Co.', icon: '', application: 'Test', entry: 'test' };
    await notifications.show(notice, first);
    await notifications.show({ ...notice, title: 'Also done' }, second);
    // The service lists `body-markup`, so the body arrives escaped. The slice leaves out actions,
    // hints and timeout; the 0 says that no earlier notification is replaced.
    expect(notifier.shown[0]?.slice(0, 5)).toEqual(['Test', 0, '', 'Done', 'Saved to &lt;b&gt; &amp; Co.']);
    notifier.ActionInvoked(2, 'default');
    await vi.waitFor(() => expect(second).toHaveBeenCalledTimes(1));
    expect(first).not.toHaveBeenCalled();
  });
});
