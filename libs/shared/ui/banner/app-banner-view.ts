/** "success": everything was done; "warning": something failed; "error": nothing was saved; "neutral": a notice. */
export type AppBannerTone = 'success' | 'warning' | 'error' | 'neutral';

export interface AppBannerAction {
  /** Comes back from the banner when the button is pressed; unique within its row. */
  readonly id: string;
  readonly label: string;
  /** A filled, outlined or flat button. Without a value it is outlined in the first row, and flat in the second. */
  readonly emphasis?: 'primary' | 'secondary' | 'quiet';
  /** Only shown in the first row. */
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
