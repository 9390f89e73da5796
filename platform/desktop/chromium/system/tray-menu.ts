/*
 * Answers a panel's D-Bus calls about the entries of a tray menu. The panel reads them with a
 * revision number; replacing them raises that number and sends a signal, so that the panel can
 * read again. Clicks come back as ids, which are looked up in the current entries. The signatures
 * registered below the class have to match what its methods take and return.
 */
import * as dbus from 'dbus-next';
import type { TrayEntry } from '../../index';

type Properties = Record<string, dbus.Variant>;
type Layout = [id: number, properties: Properties, children: dbus.Variant[]];

const ROOT = 0;
/**
 * The D-Bus signature of Layout: a number, a dictionary of variants and an array of variants.
 */
const LAYOUT = '(ia{sv}av)';

/** The tray icon's menu in the form that the panel reads. An entry's id is its position, starting at 1. */
export class TrayMenu extends dbus.interface.Interface {
  readonly Version = 3;
  readonly Status = 'normal';
  readonly TextDirection = 'ltr';
  #revision = 1;

  constructor(private entries: TrayEntry[]) {
    super('com.canonical.dbusmenu');
  }

  replace(entries: TrayEntry[]): void {
    this.entries = entries;
    this.#revision++;
    // Calling a configured signal method sends its return value to the bus, so the revision has to
    // be raised before this.
    this.LayoutUpdated();
  }

  /**
   * The call also carries a depth and property names; both are ignored, and the answer is
   * complete.
   */
  GetLayout(parent: number): [number, Layout] {
    const children = this.entries.map(
      (entry, index) => new dbus.Variant<Layout>(LAYOUT, [index + 1, describe(entry), []]),
    );
    const root: Layout = [ROOT, { 'children-display': new dbus.Variant('s', 'submenu') }, children];
    // The root's id 0 looks up position -1 and finds nothing, so the root is returned, as for an
    // unknown id.
    const entry = this.entries[parent - 1];
    return [this.#revision, entry ? [parent, describe(entry), []] : root];
  }

  GetGroupProperties(ids: number[]): [number, Properties][] {
    return this.entries
      .map((entry, index): [number, Properties] => [index + 1, describe(entry)])
      .filter(([id]) => ids.length === 0 || ids.includes(id));
  }

  GetProperty(id: number, name: string): dbus.Variant {
    const entry = this.entries[id - 1];
    // The reply must hold a variant, so an unknown entry or property gives an empty string.
    return (entry && describe(entry)[name]) ?? new dbus.Variant('s', '');
  }

  Event(id: number, event: string): void {
    const entry = this.entries[id - 1];
    if (event !== 'clicked' || !entry || entry === 'separator') return;
    // Waits until the call is answered: the host may quit, and the bus can't be closed during a call.
    setImmediate(() => entry.choose());
  }

  EventGroup(events: [number, string][]): number[] {
    for (const [id, event] of events) this.Event(id, event);
    return [];
  }

  AboutToShow(): boolean {
    // No update is needed before the menu opens, since replace() has already announced each
    // change.
    return false;
  }

  AboutToShowGroup(): [number[], number[]] {
    return [[], []];
  }

  LayoutUpdated(): [number, number] {
    return [this.#revision, ROOT];
  }
}
TrayMenu.configureMembers({
  properties: {
    Version: { signature: 'u', access: 'read' },
    Status: { signature: 's', access: 'read' },
    TextDirection: { signature: 's', access: 'read' },
  },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: `u${LAYOUT}` },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    GetProperty: { inSignature: 'is', outSignature: 'v' },
    Event: { inSignature: 'isvu' },
    EventGroup: { inSignature: 'a(isvu)', outSignature: 'ai' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
    AboutToShowGroup: { inSignature: 'ai', outSignature: 'aiai' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
});

/** Underscores are doubled, since a single one would mark the next letter as a shortcut. */
function describe(entry: TrayEntry): Properties {
  // For example, "my_file" is sent as "my__file" and shown with one underscore.
  return entry === 'separator'
    ? { type: new dbus.Variant('s', 'separator') }
    : { label: new dbus.Variant('s', entry.label.replace(/_/g, '__')) };
}
