import { readFile } from 'node:fs/promises';

/** The numbers of people's accounts; the others belong to services. */
const FIRST = 1_000;
const LAST = 60_000;

/**
 * Without a graphics card, the browser shares the window's pixels with the display in memory that every user of the
 * computer can read. This variable ends that. A whole window then takes up to ten times as long to draw, so it is set
 * only where others can log in. Root's windows aren't protected in other ways either.
 */
export async function privateDrawing(
  own = process.getuid?.() ?? 0,
  accounts = '/etc/passwd',
): Promise<{ QT_X11_NO_MITSHM?: '1' }> {
  const lines = (await readFile(accounts, 'utf8').catch(() => '')).split('\n');
  const ids = lines.filter((line) => !/\/(?:nologin|false)$/.test(line)).map((line) => Number(line.split(':')[2]));
  const isAlone = ids.includes(own) && !ids.some((id) => id !== own && id >= FIRST && id <= LAST);
  // An account that isn't listed belongs to a company's directory, with those of others.
  return own === 0 || isAlone ? {} : { QT_X11_NO_MITSHM: '1' };
}
