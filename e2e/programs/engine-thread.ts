// Runs operations like the engine's worker, and reports the time and memory that each has needed.
import { bootSdk } from '../../host/local-engine/boot-sdk';
import { executeOp } from '../../host/local-engine/operations/execute-op';
import type { LocalOpRequest } from '../../host/local-engine';

export interface OperationCosts {
  milliseconds: number;
  /** The largest amount of memory that this process has used so far. */
  megabytes: number;
}

const [wasmPath = '', sdkModulePath = ''] = process.argv.slice(2);
const context = await bootSdk({ wasmPath, sdkModulePath });
process.on('message', (request) => {
  const start = performance.now();
  executeOp(context, request as LocalOpRequest, () => undefined);
  const milliseconds = performance.now() - start;
  const costs: OperationCosts = { milliseconds, megabytes: process.resourceUsage().maxRSS / 1024 };
  process.send?.(costs);
});
