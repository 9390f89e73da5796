import { Injectable, signal } from '@angular/core';

interface ChosenFolder {
  readonly path: string;
  /** The number of files that a run can read; undefined until they are counted. */
  readonly fileCount?: number;
}

/** What was typed and chosen on Home for the next workflow. It waits while the person looks at other pages. */
@Injectable({ providedIn: 'root' })
export class HomeDraft {
  readonly prompt = signal('');
  readonly folder = signal<ChosenFolder | undefined>(undefined);
}
