import { Injectable, signal } from '@angular/core';

interface ChosenFolder {
  readonly path: string;
  /** The number of files that a run can read; undefined until they are counted. */
  readonly fileCount?: number;
}

/** The text and folder entered on Home for a new workflow. They are kept while the person visits other pages. */
@Injectable({ providedIn: 'root' })
export class HomeDraft {
  readonly prompt = signal('');
  readonly folder = signal<ChosenFolder | undefined>(undefined);
}
