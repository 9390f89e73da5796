import { spawnSync } from 'node:child_process';

const SPEC = 'libs/assistant/data-access/agent/turns-in-any-order.spec.ts';

/** `node e2e/run.mjs stress/assistant-turns [sequences of what people and the assistant do]` */
export function main(sequences = '2000'): void {
  const { status } = spawnSync(process.execPath, ['node_modules/@angular/cli/bin/ng.js', 'test', '--include', SPEC], {
    stdio: 'inherit',
    env: { ...process.env, ASSISTANT_SEQUENCES: sequences },
  });
  if (status !== 0) throw new Error('A sequence has failed; its seed stands above');
}
