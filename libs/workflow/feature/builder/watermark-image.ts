import { Injectable, effect, inject, signal, untracked } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { MAX_WATERMARK_PREVIEW_BYTES, watermarkPreviewMimeType } from '@orvend/workflow-utils';
import { StepEditing } from './step-editing';

export const WATERMARK_IMAGE_PARAMETER = 'secondFilePath';

/** The watermark of the step in the settings window. It is held only while the window shows it. */
@Injectable()
export class WatermarkImage {
  private readonly editing = inject(StepEditing);
  private readonly bridge = inject(BridgeService);

  private readonly shown = signal<string | undefined>(undefined);
  /** As a data URL; undefined if the image can't be shown. */
  readonly preview = this.shown.asReadonly();
  private lastRead = 0;

  constructor() {
    effect(() => {
      const path = this.editing.opened()?.parameterValues[WATERMARK_IMAGE_PARAMETER] ?? '';
      untracked(() => void this.show(path));
    });
  }

  async show(path: string): Promise<void> {
    const read = ++this.lastRead;
    this.shown.set(undefined);
    // Without a picture the window shows a plain mark; the run reads the image anew.
    const image = await this.read(path).catch(() => undefined);
    if (read === this.lastRead) this.shown.set(image);
  }

  private async read(path: string): Promise<string | undefined> {
    const type = watermarkPreviewMimeType(path);
    const size = type ? await this.bridge.invoke('file:size', path) : 0;
    if (size === 0 || size > MAX_WATERMARK_PREVIEW_BYTES) return undefined;
    const content = await this.bridge.invoke('file:read-bytes', path);
    return content ? `data:${type};base64,${content}` : undefined;
  }
}
