import type { Desktop } from '../index';
import { LinuxDesktop } from './linux-desktop';

export interface DesktopOptions {
  /** The product's name as people read it; also names its data folder, desktop entry and key-store entry. */
  name: string;
  version: string;
  /**
   * Must be false for tests that set `ORVEND_HEADLESS=1`, to need no display, or `ORVEND_DEBUGGING_PORT=1`, to open a
   * port whose number is in the data folder's file `browser/DevToolsActivePort`.
   */
  packaged: boolean;
  /** Called for failures that no caller waits for, such as that of a notification. */
  warn?: (message: string, data?: Record<string, unknown>) => void;
}

/** The desktop shell on Linux. Creating it has no effect outside of this process. */
export function openDesktop(options: DesktopOptions): Desktop {
  return new LinuxDesktop(options);
}
