/*
 * Starts the application on a settings file that breaks off inside a JSON string, and checks that
 * a toast reports it without adding barriers or making the page taller than the window.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { Application } from './application';
import { barriers } from './barriers';

const inHome = useTempFolder();

it('tells of damaged settings in a toast that moves nothing', async () => {
  const application = new Application(inHome());
  // The application hasn't run yet, so its data folder is made here first.
  mkdirSync(application.dataFolder, { recursive: true });
  writeFileSync(join(application.dataFolder, 'settings.json'), '{ "theme": "da');
  try {
    const page = await application.open();
    await page.locator('.toast').waitFor();
    expect(await barriers(page)).toEqual([]);
    // Hidden texts for screen readers must not make the page scroll.
    expect(await page.evaluate(() => document.documentElement.scrollHeight - window.innerHeight)).toBe(0);
  } finally {
    await application.quit();
  }
});
