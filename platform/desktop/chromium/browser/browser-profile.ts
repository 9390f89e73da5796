import { lstat, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';

/** The browser keeps nothing that people type, offers nothing of its own and asks them nothing. */
const QUIET = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  payments: { can_make_payment_enabled: false },
  translate: { enabled: false },
};

/** What people typed, as it was kept by profiles that weren't quiet. */
const KEPT = ['Login Data', 'Login Data For Account', 'Web Data', 'Account Web Data'];

/** Folders for restoring windows, with all that stood in text fields. The browser does without where a file has the name. */
const SESSIONS = ['Sessions', 'Sessions_Encrypted'];

type Members = Readonly<Record<string, unknown>>;
const members = z.record(z.string(), z.unknown());

/** Makes a folder ready to be a browser's profile. A quiet one stays as it is, so that a running browser may have it. */
export async function prepareProfile(folder: string): Promise<void> {
  const data = join(folder, 'Default');
  await mkdir(data, { recursive: true, mode: 0o700 });
  await Promise.all(SESSIONS.map((name) => keepEmpty(join(data, name))));
  const file = join(data, 'Preferences');
  const before = await readMembers(file);
  const preferences = merged(before, QUIET);
  if (JSON.stringify(preferences) === JSON.stringify(before)) return;
  const databases = KEPT.flatMap((name) => [name, `${name}-journal`]);
  await Promise.all(databases.map((name) => rm(join(data, name), { force: true })));
  // Last: a start that ends before it cleans up again.
  await writeFile(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 });
  await rename(`${file}.new`, file);
}

async function keepEmpty(path: string): Promise<void> {
  if ((await lstat(path).catch(() => null))?.isFile()) return;
  await rm(path, { recursive: true, force: true });
  await writeFile(path, '');
}

/** None for a file that is missing or damaged, which the browser would replace as well. */
async function readMembers(file: string): Promise<Members> {
  try {
    return members.parse(JSON.parse(await readFile(file, 'utf8')));
  } catch {
    return {};
  }
}

/** Members that are there stay in their places. */
function merged(before: Members, wanted: Members): Members {
  const changed = Object.entries(wanted).map(([name, value]): [string, unknown] => {
    const inner = members.safeParse(value).data;
    return [name, inner ? merged(members.catch({}).parse(before[name]), inner) : value];
  });
  return { ...before, ...Object.fromEntries(changed) };
}
