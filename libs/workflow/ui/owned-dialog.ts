import { hasModifierKey } from '@angular/cdk/keycodes';
import type { Signal, TemplateRef } from '@angular/core';
import { DestroyRef, afterNextRender, inject, signal } from '@angular/core';
import type { MatDialogRef } from '@angular/material/dialog';
import { MatDialog, MatDialogConfig } from '@angular/material/dialog';

/**
 * Shows a part of the calling component as a window that stays exactly as long as the component. The window's own ways
 * to close it only ask; a click beside it does nothing, since that would lose what was typed.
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
    // The focus comes at once: after the window has faded in, it would leave a field in which somebody types already.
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
    // At once: a window that follows this one gives the focus back to where it finds it.
    if (opener instanceof HTMLElement) opener.focus();
  });
  return opened.asReadonly();
}
