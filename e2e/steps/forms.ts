import { run } from '../../scripts/setup.mjs';
import { withSessionServices } from '../../scripts/session-services.mjs';

/**
 * Tries every option of every step's settings window in the built application, and runs the step:
 * `node e2e/run.mjs steps/forms [part of a case's name]`.
 */
export async function main(wanted = ''): Promise<void> {
  const options = ['--config', 'e2e/vitest.config.ts', '--reporter=verbose', '-t', wanted];
  await withSessionServices((env: NodeJS.ProcessEnv) =>
    run('npx', ['vitest', 'run', 'e2e/app/step-forms.spec.ts', ...options], { ...env, ORVEND_ALL_CASES: '1' }),
  );
}
