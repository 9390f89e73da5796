import type { Desktop } from '../index';
import { LinuxDesktop } from './linux-desktop';
import type { DesktopOptions } from './linux-desktop';

/** The desktop shell on Linux. Creating it has no effect outside of this process. */
export function openDesktop(options: DesktopOptions): Desktop {
  return new LinuxDesktop(options);
}
