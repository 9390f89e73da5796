import { Injectable, signal } from '@angular/core';

/** What was typed for the assistant and not sent yet. It waits while the panel is closed. */
@Injectable({ providedIn: 'root' })
export class ComposerDraft {
  readonly text = signal('');
}
