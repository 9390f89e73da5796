import { readFile } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import { Document } from './document';
import { startSvg } from './images/svg';
import { PermissionVector } from './permission-vector';
import { Pdfium } from './pdfium';
import { AuthenticationResult, ContentDepth, FileTypeHint, FlipMode, PasswordType, Permission } from './surface';
import type { PaxlinEngineInstance, RawSdkModule } from './surface';
import packageJson from '../package.json' with { type: 'json' };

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

  /** The one instance of this thread. */
  static getInstance(engineFile: string): Promise<PaxlinEngineInstance> {
    booted ??= readEngine(engineFile).then(async (bytes) => {
      await Promise.all([Pdfium.boot(bytes), startSvg()]);
      return new PaxlinEngine();
    });
    return booted;
  }

  getVersion(): string {
    return packageJson.version;
  }

  openDocument(bytes: Uint8Array): Document {
    return new Document(bytes);
  }
}

/** A thread that presents itself as a window serves the engine file through its own `fetch`. */
async function readEngine(engineFile: string): Promise<ArrayBuffer> {
  if ('type' in process && process.type === 'renderer') {
    const response = await fetch(pathToFileURL(engineFile).href);
    if (!response.ok) throw new Error(`The engine file could not be read (${response.status})`);
    return response.arrayBuffer();
  }
  const bytes = await readFile(engineFile);
  return new Uint8Array(bytes).buffer;
}
