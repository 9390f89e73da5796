import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { connectControl } from '../../platform/cloud';
import { readDeployment } from '../../scripts/deployment.mjs';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { startServices } from '../app/application';
import { SecretSearch } from '../secrets/search';
import { SecretivePerson, TWENTY_SECRETS } from '../secrets/secretive-person';

const { issuer } = readDeployment('local') as { issuer: string };
/** About as long as one round of work takes, so that it is cut off anywhere in it. */
const ROUND_MS = 10_000;

/**
 * Works with twenty secrets, is killed at random moments, and then looks for them in every file, argument and
 * environment. Requires a built application. `node e2e/run.mjs stress/secrets [rounds]`
 */
export async function main(rounds = '30'): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'secrets-'));
  const search = new SecretSearch(TWENTY_SECRETS);
  const found = new Set<string>();
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    const services = await startServices('--control');
    const person = new SecretivePerson(home, TWENTY_SECRETS, connectControl(issuer));
    const watch = setInterval(() => {
      for (const place of search.inProcesses(person.application.pid)) found.add(place);
    }, 200);
    try {
      await person.prepare();
      for (let round = 0; round < Number(rounds); round++) {
        const page = await person.open(round === 0);
        // Every third round may come to its end.
        const isCutOff = round % 3 !== 2;
        const work = person.work(page).then(
          () => 'done',
          (error: unknown) => (isCutOff ? 'cut off' : String(error)),
        );
        const end = await (isCutOff ? Promise.race([work, wait(Math.random() * ROUND_MS, 'cut off')]) : work);
        for (const place of search.inFolder(home)) found.add(place);
        await person.application[isCutOff ? 'kill' : 'quit']();
        await work;
        for (const place of search.inFolder(home)) found.add(place);
        console.log(`Round ${round + 1} ${end}; found ${found.size}`, ...found);
      }
    } finally {
      clearInterval(watch);
      await person.application.kill();
      await services.stop();
      rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
    }
  });
  console.log([...found].join('\n') || 'No secret anywhere');
  if (found.size > 0) process.exitCode = 1;
}
