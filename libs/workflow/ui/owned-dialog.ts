import { hasModifierKey } from '@angular/cdk/keycodes';
import type { Signal, TemplateRef } from '@angular/core';
import { DestroyRef, afterNextRender, inject, signal } from '@angular/core';
import type { MatDialogRef } from '@angular/material/dialog';
import { MatDialog, MatDialogConfig } from '@angular/material/dialog';

/**
 * Shows a template of the calling component in a window that stays open exactly as long as the component lives. Escape
 * and the window's close button only call `onCloseAsked`. A click beside the window does nothing, since it would lose
 * typed text.
 */
export function openOwnedDialog(
  content: Signal<TemplateRef<unknown>>,
  config: Pick<MatDialogConfig, 'autoFocus' | 'width' | 'height'>,
  onCloseAsked: () => void,
): Signal<MatDialogRef<unknown> | undefined> {
  const dialogs = inject(MatDialog);
  const opened = signal<MatDialogRef<unknown> | undefined>(undefined);
  let isClosing = false;
  let opener: Element | null = null;

  afterNextRender(() => {
    opener = document.activeElement;
    const closePredicate = () => {
      if (!isClosing) onCloseAsked();
      return isClosing;
    };
    // Focus at once: after the window's animation it would be taken from a field in which somebody already types.
    const fixed = { disableClose: true, delayFocusTrap: false, closePredicate };
    const dialog = dialogs.open(content(), Object.assign(new MatDialogConfig(), config, fixed));
    dialog.keydownEvents().subscribe((event) => {
      if (event.key === 'Escape' && !hasModifierKey(event)) dialog.close();
    });
    opened.set(dialog);
  });
  inject(DestroyRef).onDestroy(() => {
    isClosing = true;
    opened()?.close();
    // Return the focus at once, since a window that opens next remembers the focused element as its own opener.
    if (opener instanceof HTMLElement) opener.focus();
  });
  return opened.asReadonly();
}
