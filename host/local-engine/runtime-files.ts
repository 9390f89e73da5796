import { createRequire } from 'node:module';
import { join } from 'node:path';

export const WASM_FILE_NAME = 'paxlin_engine.wasm';
export const SDK_MODULE_FILE_NAME = 'paxlin.es.js';

export interface SdkPathContext {
  readonly isPackaged: boolean;
  /** The folder of the main process's code. */
  readonly appPath: string;
  /** Where a packaged application keeps plain files; empty where the platform has no such folder. */
  readonly resourcesPath: string;
}

export const resolveWasmPath = (context: SdkPathContext): string => resolveRuntimeFile(context, WASM_FILE_NAME);

export const resolveSdkModulePath = (context: SdkPathContext): string =>
  resolveRuntimeFile(context, SDK_MODULE_FILE_NAME);

function resolveRuntimeFile({ isPackaged, appPath, resourcesPath }: SdkPathContext, name: string): string {
  if (isPackaged && resourcesPath) return join(resourcesPath, name);
  return createRequire(join(appPath, 'main.js')).resolve(`@orvend/paxlin/dist/${name}`);
}
