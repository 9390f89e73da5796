import { lstat, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';

/** Preferences with which the browser stores no input, offers no services and asks no questions. */
const QUIET = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  payments: { can_make_payment_enabled: false },
  translate: { enabled: false },
};

/** Databases with people's input, which a profile without these preferences may have stored. */
const KEPT = ['Login Data', 'Login Data For Account', 'Web Data', 'Account Web Data'];

/** Folders in which the browser saves open windows with the text typed there. A file of that name prevents it. */
const SESSIONS = ['Sessions', 'Sessions_Encrypted'];

/** Where the browser would report crashes, with memory of the page. A file in place of a folder in it prevents that. */
export const crashReportsIn = (profile: string): string => join(profile, 'Crash Reports');

type Members = Readonly<Record<string, unknown>>;
const members = z.record(z.string(), z.unknown());

/** Prepares a folder as a browser's profile. A prepared one stays as it is, since a browser may be using it. */
export async function prepareProfile(folder: string): Promise<void> {
  const data = join(folder, 'Default');
  for (const made of [data, crashReportsIn(folder)]) await mkdir(made, { recursive: true, mode: 0o700 });
  await Promise.all([...SESSIONS.map((name) => join(data, name)), join(crashReportsIn(folder), 'new')].map(keepEmpty));
  const file = join(data, 'Preferences');
  const before = await readMembers(file);
  const preferences = merged(before, QUIET);
  if (JSON.stringify(preferences) === JSON.stringify(before)) return;
  const databases = KEPT.flatMap((name) => [name, `${name}-journal`]);
  await Promise.all(databases.map((name) => rm(join(data, name), { force: true })));
  // Written last, so that an interrupted preparation starts again next time.
  await writeFile(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 });
  await rename(`${file}.new`, file);
}

async function keepEmpty(path: string): Promise<void> {
  if ((await lstat(path).catch(() => null))?.isFile()) return;
  await rm(path, { recursive: true, force: true });
  await writeFile(path, '');
}

/** Empty for a missing or damaged file, which the browser itself would replace too. */
async function readMembers(file: string): Promise<Members> {
  try {
    return members.parse(JSON.parse(await readFile(file, 'utf8')));
  } catch {
    return {};
  }
}

/** Adds members without changing the order of the existing ones. */
function merged(before: Members, wanted: Members): Members {
  const changed = Object.entries(wanted).map(([name, value]): [string, unknown] => {
    const inner = members.safeParse(value).data;
    return [name, inner ? merged(members.catch({}).parse(before[name]), inner) : value];
  });
  return { ...before, ...Object.fromEntries(changed) };
}
