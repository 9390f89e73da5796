import { Injectable, signal } from '@angular/core';

export type SidePanelMode = 'templates' | 'tools';

/** What the builder's step library shows. It is remembered while the builder is closed. */
@Injectable({ providedIn: 'root' })
export class SidePanelModeService {
  readonly mode = signal<SidePanelMode>('templates');
}
