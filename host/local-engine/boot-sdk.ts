/*
 * Loads the library's module from a path given at run time and turns it into a typed context for
 * the operations. The checks run in the order in which their results are needed: the entry point
 * before it is called, then the started instance, then the two constructors. A failed check
 * throws, and the worker reports that as a boot error.
 */
import { pathToFileURL } from 'node:url';
import type { PaxlinEngineInstance, SdkContext, SdkModuleExports } from './paxlin';
import type { LocalWorkerBootData } from './worker-messages';

/** The export of the library's module that starts the library. */
interface SdkEntry {
  readonly PaxlinEngine: { getInstance(wasmPath: string): Promise<unknown> };
}

/** Starts the library; each thread has one instance. */
export async function bootSdk({ wasmPath, sdkModulePath }: LocalWorkerBootData): Promise<SdkContext> {
  // `import()` would read a Windows path such as `C:\lib\x.js` as a URL with the scheme `c:`, so
  // the path becomes a file URL first.
  const module: unknown = await import(pathToFileURL(sdkModulePath).href);
  if (!isSdkEntry(module)) {
    const names = Object.keys(module ?? {}).join(', ');
    throw new Error(`SDK module has no PaxlinEngine.getInstance export (got: ${names})`);
  }
  const sdk = await module.PaxlinEngine.getInstance(wasmPath);
  if (!isEngineInstance(sdk)) {
    throw new Error("The PaxlinEngine instance does not expose the library's raw module in its field sdk");
  }
  if (!hasConstructors(module)) throw new Error('SDK module is missing the Document/CustomContent exports');
  return { sdk, module, raw: sdk.sdk };
}

const isSdkEntry = (module: unknown): module is SdkEntry =>
  typeof fieldOf(fieldOf(module, 'PaxlinEngine'), 'getInstance') === 'function';

const isEngineInstance = (instance: unknown): instance is PaxlinEngineInstance => {
  const raw = fieldOf(instance, 'sdk');
  return Boolean(fieldOf(raw, 'PasswordType') && fieldOf(raw, 'FileTypeHint'));
};

const hasConstructors = (module: unknown): module is SdkModuleExports =>
  typeof fieldOf(module, 'Document') === 'function' && typeof fieldOf(module, 'CustomContent') === 'function';

function fieldOf(value: unknown, name: string): unknown {
  // Functions count as well, since a class with a static `getInstance` is one. `Reflect.get`
  // throws for null and primitives, which give undefined here instead.
  const hasFields = (typeof value === 'object' && value !== null) || typeof value === 'function';
  return hasFields ? Reflect.get(value, name) : undefined;
}
