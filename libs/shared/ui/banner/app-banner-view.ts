/** How far things got: done, something did not make it, nothing was saved, or a fact that is no error. */
export type AppBannerTone = 'success' | 'warning' | 'error' | 'neutral';

export interface AppBannerAction {
  /** Comes back from the banner when the button is pressed; unique within its row. */
  readonly id: string;
  readonly label: string;
  /** Filled, outlined (as without a value) or flat. */
  readonly emphasis?: 'primary' | 'secondary' | 'quiet';
  /** Main row only. */
  readonly icon?: 'folder' | 'file';
}

export interface AppBannerView {
  readonly tone: AppBannerTone;
  readonly title: string;
  readonly body?: string;
  readonly actions?: readonly AppBannerAction[];
  readonly dismissible?: boolean;
  readonly secondRow?: { readonly title: string; readonly actions: readonly AppBannerAction[] };
}
