import { spawnSync } from 'node:child_process';

const SPEC = 'libs/assistant/data-access/agent/turns-in-any-order.spec.ts';

/** Tests more random sequences than the unit test: `node e2e/run.mjs stress/assistant-turns [sequences]` */
export function main(sequences = '2000'): void {
  const { status } = spawnSync(process.execPath, ['node_modules/@angular/cli/bin/ng.js', 'test', '--include', SPEC], {
    stdio: 'inherit',
    env: { ...process.env, ASSISTANT_SEQUENCES: sequences },
  });
  if (status !== 0) throw new Error('A sequence has failed; its seed stands above');
}
