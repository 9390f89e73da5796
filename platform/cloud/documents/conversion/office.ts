import { copyFile, mkdir, readdir, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { DocumentError } from '../methods/method';
import { runEnclosed } from './enclosure';

interface OfficeTask {
  path: string;
  /** Extension of the uploaded file, which helps LibreOffice to recognise its format. */
  extension: string;
  to: 'pdf' | 'pptx';
  /** Names the program's way of reading the file, where it has several. */
  importFilter?: string;
}

const SETTINGS = [
  // No macros, and nothing from addresses or files that a document names.
  ['Office.Common/Security/Scripting', 'BlockUntrustedRefererLinks', 'true'],
  ['Office.Common/Security/Scripting', 'DisableMacrosExecution', 'true'],
  ['Office.Common/Security/Scripting', 'MacroSecurityLevel', '3'],
  ['Office.Writer/Content/Update', 'Link', '0'],
  ['Office.Calc/Content/Update', 'Link', '1'],
  // LibreOffice tests its graphics for some seconds after an update, and treats a new profile as one.
  ['Setup/Product', 'ooSetupLastVersion', '99.0'],
].map(
  ([path, name, value]) =>
    `<item oor:path="/org.openoffice.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
);

const PROFILE = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${SETTINGS.join('\n')}
</oor:items>`;

/** Converts with LibreOffice and answers where the result lies. */
export async function convertOffice({ path, extension, to, importFilter }: OfficeTask): Promise<string> {
  // Each call gets a profile of its own: with one in use, LibreOffice does nothing and reports success.
  const folder = join(tmpdir(), randomUUID());
  const results = join(folder, 'results');
  const profile = await newProfile(join(folder, 'profile'));
  const document = join(folder, `document${extension}`);
  await copyFile(path, document);

  const output = await runEnclosed('soffice', [
    profile,
    ...['--headless', '--norestore', '--nolockcheck'],
    ...(importFilter ? [`--infilter=${importFilter}`] : []),
    ...['--convert-to', to, '--outdir', results, document],
  ]);
  // LibreOffice reports success for a document that it can't read: only the missing result tells.
  const [result] = await readdir(results).catch((): string[] => []);
  if (result) return join(results, result);
  console.error('cloud: LibreOffice made no result:', output.trim());
  throw new DocumentError('DocumentFailed', 'The document could not be opened: it is damaged or of another kind.');
}

/** Makes a profile for LibreOffice and answers the option that selects it. */
export async function newProfile(folder: string): Promise<string> {
  await mkdir(join(folder, 'user'), { recursive: true });
  await writeFile(join(folder, 'user', 'registrymodifications.xcu'), PROFILE);
  return `-env:UserInstallation=${pathToFileURL(folder).href}`;
}
