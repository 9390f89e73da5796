import { readdir, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { chromium } from 'playwright-core';
import { mapAtOnce } from '../../platform/cloud/documents/at-once';
import { ServiceCaller } from '../../platform/cloud/documents/testing/service-caller';
import { localFolder } from '../../scripts/setup.mjs';
import { convert } from './conversions/conversion';
import type { ConversionName, Example } from './conversions/conversion';
import { DOCUMENTS } from './conversions/documents';
import { debianPackage } from './conversions/files';
import { drawSheet } from './conversions/sheet';

const AT_ONCE = 3;

/**
 * Draws one sheet with documents before and after each conversion, and fails where a word is lost:
 * `node e2e/run.mjs steps/conversions [FOLDER with documents of one's own]`.
 */
export async function main(folder?: string): Promise<void> {
  const examples = folder === undefined ? fromDebian() : await fromFolder(folder);
  const service = await ServiceCaller.start();
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
  try {
    const results = await mapAtOnce(examples, AT_ONCE, async (example) => {
      const name = `${example.conversion.padEnd(12)} ${example.title.padEnd(40)}`;
      try {
        const pair = await convert(service, browser, example);
        console.log(name, `${pair.seconds.toFixed(1)} s`.padStart(7), ...pair.missing);
        return [pair];
      } catch (error) {
        console.log(name, String(error));
        return [];
      }
    });
    const pairs = results.flat();
    const file = join(localFolder('conversions'), 'conversions.png');
    await writeFile(file, await drawSheet(browser, pairs));
    const flawless = pairs.filter(({ missing }) => missing.length === 0).length;
    console.log(`${flawless} of ${examples.length} without a missing word: ${file}`);
    if (flawless < examples.length) process.exitCode = 1;
  } finally {
    await browser.close();
    await service.close();
  }
}

const fromDebian = (): Example[] =>
  DOCUMENTS.map(([conversion, name, path, page, title]) => ({
    ...{ conversion, page, title },
    path: join(debianPackage(name), path),
  }));

async function fromFolder(folder: string): Promise<Example[]> {
  const names = (await readdir(folder)).filter((name) => extname(name));
  return names.flatMap((name) =>
    conversionsOf(name).map((conversion) => ({ conversion, page: 1, title: name, path: join(folder, name) })),
  );
}

function conversionsOf(name: string): ConversionName[] {
  if (/\.pdf$/i.test(name)) return ['word', 'excel', 'powerpoint', 'images', 'archive'];
  if (/\.(doc|xls|ppt)/i.test(name)) return ['office'];
  return [/\.(png|jpe?g|gif|tiff?|svg)$/i.test(name) ? 'pictures' : 'other'];
}
