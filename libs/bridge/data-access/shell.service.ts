import { Injectable, inject } from '@angular/core';
import { BridgeService } from './bridge.service';

/** Opens things outside the window, as far as the main process allows it. */
@Injectable({ providedIn: 'root' })
export class ShellService {
  private readonly bridge = inject(BridgeService);

  /** Opens a file with the system's default application. */
  openInOstrelPdf(filePath: string): void {
    this.bridge.send('shell:open-file', filePath);
  }

  /** Opens an https address in the system's browser; any other is ignored. */
  openExternal(url: string): void {
    this.bridge.send('shell:open-external', url);
  }

  /** False when there was nothing to show; never fails, so that a click never stays without an answer. */
  async showInFolder(folder: string, fileName?: string): Promise<boolean> {
    try {
      const result = await this.bridge.invoke('shell:show-in-folder', {
        folder,
        ...(fileName && { fileName }),
      });
      return result.ok;
    } catch {
      return false;
    }
  }
}
