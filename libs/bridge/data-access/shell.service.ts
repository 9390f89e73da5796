import { Injectable, inject } from '@angular/core';
import { BridgeService } from './bridge.service';

/** Opens files, folders and web pages outside the application, if the main process allows it. */
@Injectable({ providedIn: 'root' })
export class ShellService {
  private readonly bridge = inject(BridgeService);

  /** Opens a file with the system's default application. */
  openInOstrelPdf(filePath: string): void {
    this.bridge.send('shell:open-file', filePath);
  }

  /** Opens an https address in the system's browser; other addresses are ignored. */
  openExternal(url: string): void {
    this.bridge.send('shell:open-external', url);
  }

  /** Returns false if the folder or file doesn't exist. Never rejects. */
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
