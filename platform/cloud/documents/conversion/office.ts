import { existsSync, realpathSync } from 'node:fs';
import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { DocumentError } from '../method';
import { ProgramError, missingPackage, programPath, startProgram } from '../programs';
import { officeBridge } from '../packages.mjs';
import { REGION } from './region';
import { usePlainSigns } from './similar-fonts';

const SETTINGS = [
  // No macros, and nothing from addresses or files that a document names.
  ['Office.Common/Security/Scripting', 'BlockUntrustedRefererLinks', 'true'],
  ['Office.Common/Security/Scripting', 'DisableMacrosExecution', 'true'],
  ['Office.Common/Security/Scripting', 'MacroSecurityLevel', '3'],
  ['Office.Writer/Content/Update', 'Link', '0'],
  ['Office.Calc/Content/Update', 'Link', '1'],
  // LibreOffice tests its graphics for some seconds after an update, and treats a new profile as one.
  ['Setup/Product', 'ooSetupLastVersion', '99.0'],
  // Excel leaves it to the computer how dates and amounts are written, and in which currency.
  ['Setup/L10N', 'ooSetupSystemLocale', process.env[REGION] ?? ''],
].map(
  ([path, name, value]) =>
    `<item oor:path="/org.openoffice.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
);

const PROFILE = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${SETTINGS.join('\n')}
</oor:items>`;

const PRINT_SCRIPT = fileURLToPath(new URL('./print-office.py', import.meta.url));
/** How the script ends when LibreOffice can't read the document. */
const UNREADABLE = 3;

/**
 * LibreOffice, which takes seconds to start and a moment for each document: whoever knows early that something will be printed
 * makes one at once. It ends with the request.
 */
export class Office {
  readonly #folder = join(tmpdir(), randomUUID());
  readonly #printer = this.#start();
  #count = 0;

  constructor() {
    // Whoever prints hears of it.
    this.#printer.catch(() => undefined);
  }

  /** Makes a PDF and answers where it lies. The document may print its name, whose end tells the format. */
  async print(path: string, name: string): Promise<string> {
    const { child, ended, answers } = await this.#printer;
    this.#count += 1;
    const folder = join(this.#folder, String(this.#count));
    await mkdir(folder);
    const document = join(folder, name);
    const result = join(folder, 'result.pdf');
    await copyFile(path, document);
    child.stdin.write(`${[document, result].map((place) => pathToFileURL(place).href).join(' ')}\n`);
    try {
      if ((await answers.next()).done) await ended;
      return result;
    } catch (error) {
      if (!(error instanceof ProgramError) || error.code !== UNREADABLE) throw error;
      throw new DocumentError('DocumentFailed', 'The document could not be opened: it is damaged or of another kind.');
    }
  }

  async #start() {
    const program = realpathSync(programPath('soffice'));
    if (!existsSync(officeBridge)) throw missingPackage('LibreOffice can’t be told here what to print.', 'python3-uno');
    // Each one gets a profile of its own: with one in use, LibreOffice does nothing and reports success.
    const profile = await newProfile(this.#folder);
    await usePlainSigns();
    const script = join(this.#folder, 'print.py');
    await copyFile(PRINT_SCRIPT, script);
    const { child, ended } = startProgram('/usr/bin/python3', [script, program, profile]);
    ended.catch(() => undefined);
    const answers = createInterface({ input: child.stdout })[Symbol.asyncIterator]();
    return { child, ended, answers };
  }
}

/** Makes a profile for LibreOffice and answers the option that selects it. */
export async function newProfile(folder: string): Promise<string> {
  await mkdir(join(folder, 'user'), { recursive: true });
  await writeFile(join(folder, 'user', 'registrymodifications.xcu'), PROFILE);
  return `-env:UserInstallation=${pathToFileURL(folder).href}`;
}
