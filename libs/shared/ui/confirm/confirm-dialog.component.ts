import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { MatDialogActions, MatDialogContent, MatDialogRef } from '@angular/material/dialog';
import { DialogHeaderComponent } from '../dialog-header.component';

export interface ConfirmDialogConfig {
  readonly mode: 'confirm' | 'prompt';
  readonly title: string;
  readonly message?: string | undefined;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  readonly destructive: boolean;
  readonly initialValue?: string | undefined;
  readonly placeholder?: string | undefined;
}

/** The result of a confirmed prompt. An object tells an empty text from a dialog that was closed without an answer. */
export interface PromptAcceptedResult {
  readonly promptValue: string;
}

@Component({
  selector: 'orvend-confirm-dialog',
  templateUrl: './confirm-dialog.component.html',
  styleUrl: './confirm-dialog.component.scss',
  imports: [DialogHeaderComponent, MatDialogActions, MatDialogContent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ConfirmDialogComponent {
  private readonly dialog = inject<MatDialogRef<ConfirmDialogComponent, true | PromptAcceptedResult>>(MatDialogRef);

  protected readonly config = signal<ConfirmDialogConfig>({
    mode: 'confirm',
    title: '',
    confirmLabel: 'Confirm',
    cancelLabel: 'Cancel',
    destructive: false,
  });
  protected readonly text = signal('');

  init(config: ConfirmDialogConfig): void {
    this.config.set(config);
    this.text.set(config.initialValue ?? '');
  }

  protected cancel(): void {
    this.dialog.close();
  }

  protected onKeyDown(event: KeyboardEvent): void {
    // While an input method composes a word, Enter belongs to it.
    if (event.key !== 'Enter' || event.isComposing) return;
    // Without animations the dialog is gone at once, and the key would press what has the focus then.
    event.preventDefault();
    this.accept();
  }

  protected accept(): void {
    this.dialog.close(this.config().mode === 'prompt' ? { promptValue: this.text() } : true);
  }
}
