import { Injectable, inject } from '@angular/core';
import { MatDialog, MatDialogConfig } from '@angular/material/dialog';
import { firstValueFrom } from 'rxjs';
import { ConfirmDialogComponent } from './confirm-dialog.component';
import type { ConfirmDialogConfig, PromptAcceptedResult } from './confirm-dialog.component';

export interface ConfirmOptions {
  readonly title: string;
  readonly message: string;
  /** "Confirm" unless given. */
  readonly confirmLabel?: string;
  /** "Cancel" unless given. */
  readonly cancelLabel?: string;
  /** Draws the accept button in the error colour and puts the first focus on Cancel. */
  readonly destructive?: boolean;
}

export interface PromptTextOptions {
  readonly title: string;
  readonly message?: string;
  readonly initialValue?: string;
  /** "OK" unless given. */
  readonly confirmLabel?: string;
  readonly placeholder?: string;
}

/** Asks the person; Escape, the close button and a click beside the dialog all count as "no". */
@Injectable({ providedIn: 'root' })
export class ConfirmService {
  private readonly dialogs = inject(MatDialog);

  /** True only when the accept button was pressed. */
  async confirm(options: ConfirmOptions): Promise<boolean> {
    const { title, message, confirmLabel = 'Confirm', cancelLabel = 'Cancel', destructive = false } = options;
    const result = await this.open(
      { mode: 'confirm', title, message, confirmLabel, cancelLabel, destructive },
      destructive ? '.confirm-cancel-btn' : '.confirm-accept-btn',
    );
    return result === true;
  }

  /** The text as typed, not trimmed and possibly empty; null when the person backed out. */
  async promptText(options: PromptTextOptions): Promise<string | null> {
    const { title, message, initialValue, confirmLabel = 'OK', placeholder } = options;
    const result = await this.open(
      {
        mode: 'prompt',
        title,
        message,
        confirmLabel,
        cancelLabel: 'Cancel',
        destructive: false,
        initialValue,
        placeholder,
      },
      '.confirm-input',
    );
    return isPromptAcceptedResult(result) ? result.promptValue : null;
  }

  private open(config: ConfirmDialogConfig, firstFocus: string): Promise<true | PromptAcceptedResult | undefined> {
    const dialog = this.dialogs.open<ConfirmDialogComponent, never, true | PromptAcceptedResult>(
      ConfirmDialogComponent,
      Object.assign(new MatDialogConfig<never>(), {
        panelClass: 'orvend-confirm',
        width: '440px',
        maxWidth: '92vw',
        autoFocus: firstFocus,
      }),
    );
    dialog.componentInstance.init(config);
    return firstValueFrom(dialog.afterClosed());
  }
}

function isPromptAcceptedResult(result: unknown): result is PromptAcceptedResult {
  return typeof result === 'object' && result !== null && 'promptValue' in result;
}
