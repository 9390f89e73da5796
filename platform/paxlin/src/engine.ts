/*
 * Starts PDFium and the SVG support once and hands out the engine object through which documents
 * are opened.
 */
import { readFile } from 'node:fs/promises';
import { Document } from './document';
import { startSvg } from './images/svg';
import { PermissionVector } from './permission-vector';
import { Pdfium } from './pdfium';
import { AuthenticationResult, ContentDepth, FileTypeHint, FlipMode, PasswordType, Permission } from './surface';
import type { PaxlinEngineInstance, RawSdkModule } from './surface';
import packageJson from '../package.json' with { type: 'json' };

/**
 * Holds the promise rather than the engine, so calls that arrive during the start share it instead
 * of starting a second one.
 */
let booted: Promise<PaxlinEngineInstance> | undefined;

export class PaxlinEngine implements PaxlinEngineInstance {
  readonly sdk: RawSdkModule = {
    AuthenticationResult,
    ContentDepth,
    FileTypeHint,
    FlipMode,
    PasswordType,
    Permission,
    PermissionVector,
  };

  private constructor() {}

  /** Starts the engine; each thread has one instance. */
  static getInstance(engineFile: string): Promise<PaxlinEngineInstance> {
    // Both parts start side by side, and the engine exists only when both are ready. The path
    // counts only in the first call; later ones get the same promise.
    booted ??= Promise.all([readFile(engineFile).then((bytes) => Pdfium.boot(bytes)), startSvg()]).then(
      () => new PaxlinEngine(),
    );
    return booted;
  }

  getVersion(): string {
    return packageJson.version;
  }

  openDocument(bytes: Uint8Array): Document {
    return new Document(bytes);
  }
}
