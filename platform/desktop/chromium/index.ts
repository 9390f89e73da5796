import type { Desktop } from '../index';
import { LinuxDesktop } from './linux-desktop';

export interface DesktopOptions {
  /** The product's name as people read it; also names its data folder, desktop entry and key-store entry. */
  name: string;
  version: string;
  /**
   * False lets tests set `ORVEND_HEADLESS=1`, for a window without a display, and `ORVEND_DEBUGGING_PORT=1`, for a port
   * that they find in `browser/DevToolsActivePort` of the data folder.
   */
  packaged: boolean;
  /** Told about troubles that nobody waits for, such as a notification that could not be shown. */
  warn?: (message: string, data?: Record<string, unknown>) => void;
}

/** The desktop shell on Linux. Touches nothing outside of this process until it is asked to. */
export function openDesktop(options: DesktopOptions): Desktop {
  return new LinuxDesktop(options);
}
