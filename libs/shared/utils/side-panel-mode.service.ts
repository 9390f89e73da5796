import { Injectable, signal } from '@angular/core';

export type SidePanelMode = 'templates' | 'tools';

/** What the builder's step library shows; survives leaving and re-entering the builder. */
@Injectable({ providedIn: 'root' })
export class SidePanelModeService {
  readonly mode = signal<SidePanelMode>('templates');
}
