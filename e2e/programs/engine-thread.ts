// Carries out each request that it is sent, as the engine's worker does, and tells what it cost.
import { bootSdk } from '../../host/local-engine/boot-sdk';
import { executeOp } from '../../host/local-engine/operations/execute-op';
import type { LocalOpRequest } from '../../host/local-engine';

export interface OperationCosts {
  milliseconds: number;
  /** The most that this process has held so far. */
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
