import * as dbus from 'dbus-next';
import { run } from './commands';
import type { SessionBus } from './session-bus';

const PATH = '/Actions';

/** The application's one action, in the form that GNOME reads; its protocol defines the names of the members. */
class Actions extends dbus.interface.Interface {
  constructor(private readonly quit: () => void) {
    super('org.gtk.Actions');
  }

  DescribeAll(): Record<string, [enabled: boolean, parameter: string, state: never[]]> {
    return { quit: [true, '', []] };
  }

  Activate(name: string): void {
    // Waits until the call is answered, since the bus can't be closed during a call.
    if (name === 'quit') setImmediate(this.quit);
  }
}
Actions.configureMembers({
  methods: {
    DescribeAll: { outSignature: 'a{s(bgav)}' },
    Activate: { inSignature: 'sava{sv}' },
  },
});

/** Makes "Quit" in the menu of GNOME's dock quit. Otherwise it only closes the window, and the application works on. */
export class QuitMenu {
  readonly #name = `orvend.quit-${process.pid}`;
  #offered: Promise<unknown> | null = null;

  constructor(
    private readonly bus: SessionBus,
    private readonly quit: () => void,
  ) {}

  /** Writes on the X windows of this class where the action is found. */
  async showFor(windowClass: string): Promise<void> {
    if (!(await this.bus.isRunning('org.gnome.Shell'))) return;
    await (this.#offered ??= this.bus.offer(this.#name, { [PATH]: new Actions(this.quit) }));
    const marks = {
      _GTK_UNIQUE_BUS_NAME: this.#name,
      _GTK_APPLICATION_OBJECT_PATH: PATH,
      // Last, since GNOME reads the others when this one changes.
      _GTK_APPLICATION_ID: windowClass,
    };
    const { output } = await run('xprop', ['-root', '_NET_CLIENT_LIST']);
    for (const window of output.match(/0x[\da-f]+/g) ?? []) {
      if (!(await run('xprop', ['-id', window, 'WM_CLASS'])).output.includes(`"${windowClass}"`)) continue;
      for (const [name, value] of Object.entries(marks)) {
        await run('xprop', ['-id', window, '-f', name, '8u', '-set', name, value]);
      }
    }
  }
}
