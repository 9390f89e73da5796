/*
 * Checks first that the secret search finds what is planted, and then that the application leaves
 * nothing for it to find. The second test depends on the first, as an empty finding means little
 * from a search that misses things. A simulated person works with twenty secrets while the page is
 * crashed and the application killed, once at a random moment. Processes are searched while they
 * run, folders also after everything has ended.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { deflateRawSync, deflateSync, gzipSync } from 'node:zlib';
import { spawn } from 'node:child_process';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { connectControl } from '../../platform/cloud';
import { readDeployment } from '../../scripts/deployment.mjs';
import { processesWhere } from '../../scripts/processes.mjs';
import { formsOf, SecretSearch } from '../secrets/search';
import { SecretivePerson, TWENTY_SECRETS } from '../secrets/secretive-person';
import { startServices } from './application';
import { processTree } from './processes';

const { issuer } = readDeployment('local') as { issuer: string };
const inHome = useTempFolder();

it('finds a secret in each form, also where it is packed, and in programs', () => {
  const [secret = '', ...others] = TWENTY_SECRETS;
  const search = new SecretSearch([secret]);
  mkdirSync(inHome('deep/er'), { recursive: true });
  // The other secrets are on disk but not searched for, so the search has to stay silent about
  // them.
  writeFileSync(inHome('others'), others.join());
  expect(search.inFolder(inHome())).toEqual([]);
  for (const [form, bytes] of Object.entries(formsOf(secret))) {
    const text = Buffer.concat([Buffer.from('… '), bytes, Buffer.from(' …')]);
    // A zip entry's header has 30 bytes: the signature of 4 and 26 more, here all zero. The packed
    // data follows directly, and the header gives no size for it.
    const entry = Buffer.concat([Buffer.from('PK\x03\x04'), Buffer.alloc(26), deflateRawSync(text)]);
    // The zero bytes after the packed data check that the search copes with a stream that is
    // followed by something else.
    const stream = Buffer.concat([Buffer.from('%PDF stream\n'), deflateSync(text), Buffer.alloc(30)]);
    // The last one is packed twice. All use the same file, so a finding can't come from an earlier
    // one.
    for (const planted of [text, gzipSync(text), entry, stream, gzipSync(entry)]) {
      writeFileSync(inHome('deep/er/file'), planted);
      expect(search.inFolder(inHome()).join(), form).toContain(form);
    }
  }
  // The secret is in the child's environment and not in its arguments. Searching from the test's
  // own process has to reach it.
  const program = spawn('sleep', ['60'], { env: { PASSWORD: secret } });
  expect(search.inProcesses(process.pid).join()).toContain('environ of a process');
  program.kill();
});

it('leaves no secret in any file or program, whoever quotes it and wherever the work is cut off', async () => {
  const services = await startServices('--control');
  const search = new SecretSearch(TWENTY_SECRETS);
  const person = new SecretivePerson(inHome(), TWENTY_SECRETS, connectControl(issuer));
  const found: string[] = [];
  try {
    await person.prepare();
    await person.work(await person.open(true));
    // This has to come before the crash and the kill, while there are processes to search.
    found.push(...search.inProcesses(person.application.pid), ...search.inFolder(inHome()));
    await crashPage(person.application.pid);
    await person.application.kill();
    // The kill below interrupts this work, so its failure is expected. It is caught at once, since
    // nothing awaits the promise until after the kill.
    const again = person.work(await person.open(false)).catch(() => undefined);
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 5_000));
    await person.application.kill();
    await again;
  } finally {
    await person.application.kill();
    await services.stop();
  }
  const reports = readdirSync(inHome(), { recursive: true }).filter((name) => String(name).endsWith('.dmp'));
  // A crash report counts as a finding by its mere existence, whatever the search sees in it.
  found.push(...search.inFolder(inHome()), ...reports.map(String));
  expect(found).toEqual([]);
});

/** A report of the crash would contain memory of the page, and so by chance a secret. */
async function crashPage(application: number): Promise<void> {
  const tree = processTree(application);
  // Limited to the application's own descendants, so that other browsers on the machine are left
  // alone.
  const pages = processesWhere((parts) => parts.join(' ').includes('--type=renderer')).filter((pid) =>
    tree.includes(pid),
  );
  // Without a page to crash, the test would pass without having tried anything.
  expect(pages).not.toEqual([]);
  for (const page of pages) process.kill(page, 'SIGSEGV');
  await new Promise((resolve) => setTimeout(resolve, 1_000));
}
