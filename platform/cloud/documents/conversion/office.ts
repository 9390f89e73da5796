import { existsSync } from 'node:fs';
import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { DocumentError } from '../methods/method';
import { ProgramError } from '../methods/programs';
import { runEnclosed } from './enclosure';
import { PRINT_MACRO, printMacro } from './print-macro';

const SETTINGS = [
  // No macros, and nothing from addresses or files that a document names.
  ['Office.Common/Security/Scripting', 'BlockUntrustedRefererLinks', 'true'],
  ['Office.Common/Security/Scripting', 'DisableMacrosExecution', 'true'],
  ['Office.Common/Security/Scripting', 'MacroSecurityLevel', '3'],
  ['Office.Writer/Content/Update', 'Link', '0'],
  ['Office.Calc/Content/Update', 'Link', '1'],
  // LibreOffice tests its graphics for some seconds after an update, and treats a new profile as one.
  ['Setup/Product', 'ooSetupLastVersion', '99.0'],
  // Otherwise it puts its own empty macros in the place of ours.
  ['Setup/Office', 'ooSetupInstCompleted', 'true'],
].map(
  ([path, name, value]) =>
    `<item oor:path="/org.openoffice.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
);

const PROFILE = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${SETTINGS.join('\n')}
</oor:items>`;

/** Makes a PDF with LibreOffice and answers where it lies. `extension` helps to recognise the document's format. */
export async function printOffice(path: string, extension: string): Promise<string> {
  const folder = join(tmpdir(), randomUUID());
  const document = join(folder, `document${extension}`);
  const result = join(folder, 'document.pdf');
  // Each call gets a profile of its own: with one in use, LibreOffice does nothing and reports success.
  const profile = await newProfile(folder);
  await copyFile(path, document);
  const macro = printMacro(pathToFileURL(document).href, pathToFileURL(result).href);
  for (const [name, content] of Object.entries(macro)) {
    const file = join(folder, 'user/basic', name);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, content);
  }
  const args = [profile, '--headless', '--norestore', '--nolockcheck', PRINT_MACRO];
  const output = await runEnclosed('soffice', args).catch((error: unknown) => {
    if (error instanceof ProgramError) return error.said;
    throw error;
  });
  // LibreOffice reports success for a document that it can't read: only the missing result tells.
  if (existsSync(result)) return result;
  console.error('cloud: LibreOffice made no result:', output.trim());
  throw new DocumentError('DocumentFailed', 'The document could not be opened: it is damaged or of another kind.');
}

/** Makes a profile for LibreOffice and answers the option that selects it. */
export async function newProfile(folder: string): Promise<string> {
  await mkdir(join(folder, 'user'), { recursive: true });
  await writeFile(join(folder, 'user', 'registrymodifications.xcu'), PROFILE);
  return `-env:UserInstallation=${pathToFileURL(folder).href}`;
}
