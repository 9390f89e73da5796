import { copyFile, mkdir, readdir, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { DocumentError } from '../methods/method';
import { runEnclosed } from './enclosure';

export interface OfficeTask {
  path: string;
  /** Of the file as it came; it helps the program to find out what it is. */
  extension: string;
  to: 'pdf' | 'pptx';
  /** Names the program's way of reading the file, where it has several. */
  importFilter?: string;
}

/** No macros, and nothing from addresses or files that a document names. */
const SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${[
  ['Common/Security/Scripting', 'BlockUntrustedRefererLinks', true],
  ['Common/Security/Scripting', 'DisableMacrosExecution', true],
  ['Common/Security/Scripting', 'MacroSecurityLevel', 3],
  ['Writer/Content/Update', 'Link', 0],
  ['Calc/Content/Update', 'Link', 1],
]
  .map(
    ([path, name, value]) =>
      `<item oor:path="/org.openoffice.Office.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
  )
  .join('\n')}
</oor:items>`;

/** Converts with LibreOffice and answers where the result lies. */
export async function convertOffice({ path, extension, to, importFilter }: OfficeTask): Promise<string> {
  // With a profile in use the program does nothing and reports success.
  const folder = join(tmpdir(), randomUUID());
  const profile = join(folder, 'profile');
  const results = join(folder, 'results');
  await mkdir(join(profile, 'user'), { recursive: true });
  await writeFile(join(profile, 'user', 'registrymodifications.xcu'), SETTINGS);
  const document = join(folder, `document${extension}`);
  await copyFile(path, document);

  const output = await runEnclosed('soffice', [
    `-env:UserInstallation=${pathToFileURL(profile).href}`,
    ...['--headless', '--norestore', '--nolockcheck'],
    ...(importFilter ? [`--infilter=${importFilter}`] : []),
    ...['--convert-to', to, '--outdir', results, document],
  ]);
  // A document that it can't read is no failure to the program.
  const [result] = await readdir(results).catch((): string[] => []);
  if (result) return join(results, result);
  console.error('cloud: LibreOffice made no result:', output.trim());
  throw new DocumentError('DocumentFailed', 'The document could not be opened: it is damaged or of another kind.');
}
