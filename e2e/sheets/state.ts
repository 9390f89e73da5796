import type { Page } from 'playwright-core';
import type { Answers } from './stand-in';

export interface State {
  /** The page's address; without one, the page with all shared components is shown. */
  readonly at?: string;
  /** The name of a scene of the builder's components, shown in place of a page. */
  readonly builder?: string;
  /** Answers of the main process in addition to those in `ORDINARY`. */
  readonly answers?: Answers;
  /** What to do on the page before the picture is taken. */
  readonly then?: (page: Page) => Promise<unknown>;
}
