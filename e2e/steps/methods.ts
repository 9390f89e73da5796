import { run } from '../../scripts/setup.mjs';

/** Tests every document method with all of its options: `node e2e/run.mjs steps/methods [part of a case's title]`. */
export function main(wanted = ''): void {
  const spec = 'platform/cloud/documents/methods/methods.spec.ts';
  const env = { ...process.env, ORVEND_ALL_CASES: '1' };
  run('npx', ['vitest', 'run', spec, '--reporter=verbose', '--testTimeout=300000', '-t', wanted], env);
}
