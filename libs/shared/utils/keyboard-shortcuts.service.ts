import { DOCUMENT, DestroyRef, Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';

export type ShortcutAction = 'run' | 'deselect';

interface ShortcutBinding {
  readonly key: string;
  readonly ctrlOrMeta: boolean;
  readonly shift: boolean;
  readonly action: ShortcutAction;
}

const SHORTCUT_BINDINGS: readonly ShortcutBinding[] = [
  { key: 'Enter', ctrlOrMeta: true, shift: false, action: 'run' },
  { key: 'Escape', ctrlOrMeta: false, shift: false, action: 'deselect' },
];

/** Dialogs, menus, drop-downs and popovers handle their own Enter and Escape; tooltips and toasts don't count. */
const OVERLAYS = [
  ...['dialog', 'alertdialog', 'menu', 'listbox'].map((role) => `.cdk-overlay-container [role="${role}"]`),
  '.popover',
].join();

/** The shortcuts of the whole window. They stand down while the user types or an overlay is open. */
@Injectable({ providedIn: 'root' })
export class KeyboardShortcutsService {
  private readonly document = inject(DOCUMENT);
  private readonly raised = new Subject<ShortcutAction>();

  readonly shortcuts = this.raised.asObservable();

  constructor() {
    const onKeyDown = (event: KeyboardEvent) => this.handle(event);
    // Captured, so that an overlay which the key closes is still found, and no tooltip has stopped the event.
    this.document.addEventListener('keydown', onKeyDown, { capture: true });
    inject(DestroyRef).onDestroy(() => {
      this.document.removeEventListener('keydown', onKeyDown, { capture: true });
      this.raised.complete();
    });
  }

  private handle(event: KeyboardEvent): void {
    const ctrlOrMeta = event.ctrlKey || event.metaKey;
    const binding = SHORTCUT_BINDINGS.find(
      ({ key, ctrlOrMeta: wanted, shift }) => key === event.key && wanted === ctrlOrMeta && shift === event.shiftKey,
    );
    if (!binding || isTypingTarget(event.target) || this.isOverlayOpen()) return;
    event.preventDefault();
    this.raised.next(binding.action);
  }

  private isOverlayOpen(): boolean {
    return [...this.document.querySelectorAll<HTMLElement>(OVERLAYS)].some(
      (overlay) => overlay.getClientRects().length > 0 || overlay.offsetParent !== null,
    );
  }
}

function isTypingTarget(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    target.closest('input, textarea, select, [contenteditable]:not([contenteditable="false"])') !== null
  );
}
