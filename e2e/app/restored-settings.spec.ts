import { mkdirSync, readFileSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { letter } from '../runs/documents';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, automatic, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

it('asks before it runs what the settings from a backup call new, also if its drive comes days later', async () => {
  const drive = inHome('Drive');
  const results = inHome('Results');
  for (const folder of [drive, results]) mkdirSync(folder);
  const application = afterSetup(inHome('home'), {}, automatic(['Invoices', drive, results]));
  const settings = join(application.dataFolder, 'settings.json');
  const runNew = async (name: string) => {
    writeFileSync(join(drive, name), await letter(name));
    await eventually(() => readdirSync(results).includes(name), name);
  };
  try {
    await signIn(application, await application.open(), mouse);
    await runNew('1.pdf');
    await application.quit();
    const backup = readFileSync(settings);
    await application.open();
    await runNew('2.pdf');
    await application.quit();

    writeFileSync(settings, backup);
    renameSync(drive, inHome('Unplugged'));
    await application.open();
    // The page has asked once what arrived, which it does as soon as it is signed in.
    const hasAsked = () =>
      /seenInDoubt/.test(readFileSync(settings, 'utf8')) && !/mayBeOutdated/.test(readFileSync(settings, 'utf8'));
    await eventually(hasAsked, 'the end of the catch-up');
    await application.quit();

    renameSync(inHome('Unplugged'), drive);
    const later = await application.open();
    await later
      .getByText(/^Your settings come from a backup or another computer/)
      .first()
      .waitFor();
    await later.getByRole('button', { name: 'Run them', exact: true }).waitFor();
    expect(readdirSync(results).sort()).toEqual(['1.pdf', '2.pdf']);
  } finally {
    await application.quit();
  }
});
