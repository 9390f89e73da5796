/*
 * Converts example documents through the real service and compares each result with its original.
 * The examples come from a fixed list or from a folder, pass one at a time through `convert`, and
 * end as pairs on one sheet. Service and browser are shared by all conversions and closed at the
 * end, even after an error.
 */
import { readdir, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { chromium } from 'playwright-core';
import { ServiceCaller } from '../../platform/cloud/documents/testing/service-caller';
import { localFolder } from '../../scripts/setup.mjs';
import { convert } from './conversions/conversion';
import type { ConversionName, Example, Pair } from './conversions/conversion';
import { DOCUMENTS } from './conversions/documents';
import { debianFile } from './conversions/files';
import { drawSheet } from './conversions/sheet';

/**
 * Draws one sheet with documents before and after each conversion, and fails where a word or a picture is lost, or a number
 * is new:
 * `node e2e/run.mjs steps/conversions [FOLDER with documents of one's own]`.
 */
export async function main(folder?: string): Promise<void> {
  // Comes before the service and the browser start, so a folder that can't be read fails while
  // there is nothing to close.
  const examples = folder === undefined ? fromDebian() : await fromFolder(folder);
  const service = await ServiceCaller.start();
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
  try {
    const pairs: Pair[] = [];
    // One by one, for times that say something.
    for (const example of examples) {
      const name = `${example.conversion.padEnd(12)} ${example.title.padEnd(30)}`;
      try {
        const pair = await convert(service, browser, example);
        pairs.push(pair);
        console.log(name, `${pair.seconds.toFixed(1)} s`.padStart(7), ...pair.missing, ...pair.faults);
      } catch (error) {
        // An example that throws is missing from the sheet, but the others go on. It still counts
        // in `examples.length`, so the command fails.
        console.log(name, String(error));
      }
    }
    const file = join(localFolder('conversions'), 'conversions.png');
    await writeFile(file, await drawSheet(browser, pairs));
    const flawless = pairs.filter(({ missing, faults }) => missing.length + faults.length === 0).length;
    console.log(
      `${flawless} of ${examples.length} without a missing word or picture, or a number that no page has: ${file}`,
    );
    // Sets the code without ending the process, so that `finally` can still close browser and
    // service.
    if (flawless < examples.length) process.exitCode = 1;
  } finally {
    await browser.close();
    await service.close();
  }
}

const fromDebian = (): Example[] =>
  DOCUMENTS.map(([conversion, name, file, page, title]) => ({
    ...{ conversion, page, title },
    path: debianFile(name, file),
  }));

async function fromFolder(folder: string): Promise<Example[]> {
  // Leaves out names without an extension, which most subfolders are.
  const names = (await readdir(folder)).filter((name) => extname(name));
  return names.flatMap((name) =>
    conversionsOf(name).map((conversion) => ({ conversion, page: 1, title: name, path: join(folder, name) })),
  );
}

/**
 * A PDF is converted in five ways, so it gives five examples. The pattern for office files has no
 * end, so "doc" also covers "docx".
 */
function conversionsOf(name: string): ConversionName[] {
  if (/\.pdf$/i.test(name)) return ['word', 'excel', 'powerpoint', 'images', 'archive'];
  if (/\.(doc|xls|ppt)/i.test(name)) return ['office'];
  return [/\.(png|jpe?g|gif|tiff?|svg)$/i.test(name) ? 'pictures' : 'other'];
}
