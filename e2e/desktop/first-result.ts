import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { localFolder, root } from '../../scripts/setup.mjs';
import { letter } from '../runs/documents';
import { Computer } from './computer';
import type { DesktopKind, Release } from './computer';

type Browser = 'firefox-esr' | 'chromium';

/** What a person's login leaves of their key ring, and what the desktop then wants typed at the sign-in. */
const LOGINS = {
  'key ring': { isFirst: false, how: [], typed: [] },
  'first login': { isFirst: true, how: [], typed: ['secret', 'secret'] },
  'automatic login': { isFirst: true, how: ['--auto'], typed: ['secret', 'secret'] },
  'locked key ring': { isFirst: false, how: ['--auto'], typed: ['secret'] },
} as const;

/** Every two of release, desktop, browser and login meet in one of these, except for the last two logins. */
const DAYS: readonly (readonly [Release, DesktopKind, Browser, keyof typeof LOGINS])[] = [
  ['12', 'xfce', 'firefox-esr', 'key ring'],
  ['13', 'gnome', 'chromium', 'key ring'],
  ['13', 'xfce', 'chromium', 'first login'],
  ['12', 'gnome', 'firefox-esr', 'first login'],
  ['12', 'xfce', 'chromium', 'automatic login'],
  ['13', 'gnome', 'firefox-esr', 'locked key ring'],
];

/**
 * Takes fresh accounts on Debian computers from `git clone` to a first result, as README says:
 * `node e2e/run.mjs desktop/first-result MACHINE [WORD]`. MACHINE is the program that makes and operates the computers;
 * only the days with that word run. Takes root. The pictures are in `.local/desktop`.
 */
export async function main(machine: string, word = ''): Promise<void> {
  const days = DAYS.filter((day) => day.join(' ').includes(word));
  for (const day of days) {
    const name = day.join(' ');
    const started = Date.now();
    try {
      await liveThrough(machine, day, join(localFolder('desktop'), name));
      console.log(`${name}: a result after ${Math.round((Date.now() - started) / 1000)} s`);
    } catch (error) {
      console.error(`${name}: ${error instanceof Error ? error.message : String(error)}`);
      process.exitCode = 1;
    }
  }
}

async function liveThrough(machine: string, day: (typeof DAYS)[number], pictures: string): Promise<void> {
  const [release, kind, browser, login] = day;
  const folder = join(tmpdir(), 'ostrel-desktops', `${release}-${kind}`);
  const computer = await Computer.start(machine, folder, kind, release, pictures);
  try {
    computer.do('new-user', `u${Date.now()}`);
    const { isFirst, how, typed } = LOGINS[login];
    // The first login makes the key ring.
    if (!isFirst) computer.login();
    computer.login(...how);
    // GNOME begins with its overview.
    if (kind === 'gnome') computer.do('key', 'Escape');
    await bring(computer);
    computer.do('as-user', `xdg-settings set default-web-browser ${browser}.desktop`);
    await start(computer);
    await signIn(computer, browser, typed);
    await runWorkflow(computer);
    if (kind === 'gnome') await quitWithoutTray(computer);
  } catch (error) {
    computer.shot('failed');
    throw error;
  } finally {
    computer.do('stop');
  }
}

/** The project as it is committed, and two documents. */
async function bring(computer: Computer): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'first-result-'));
  try {
    execFileSync('git', ['clone', '--quiet', '--depth', '1', `file://${root}`, join(folder, 'clone')]);
    computer.do('put', join(folder, 'clone'), 'ostrel-orvend');
    for (const name of ['One.pdf', 'Two.pdf']) {
      writeFileSync(join(folder, name), await letter(name));
      computer.do('put', join(folder, name), `Invoices/${name}`);
    }
    computer.do('as-user', 'mkdir Archive');
  } finally {
    rmSync(folder, { recursive: true });
  }
}

async function start(computer: Computer): Promise<void> {
  // The port only tells where on the screen things are.
  computer.do('as-user', '{ cd ostrel-orvend; ORVEND_DEBUGGING_PORT=1 npm start; } > start.log 2>&1 &');
  await computer.until('grep -q "^Starting" start.log || { grep -q "ended with" start.log && cat start.log; }');
  await computer.window('— Ostrel Orvend');
  computer.shot('1 started');
  const command = computer.do('as-user', 'grep -o "apt-get install .*" start.log || true').trim();
  if (command) computer.do('as-root', `apt-get update -qq && ${command}`);
}

/** The key ring's service keeps an object while the desktop asks for a password. */
const QUESTION = 'busctl --user tree org.freedesktop.secrets | grep -q /prompt/';

async function signIn(computer: Computer, browser: Browser, typed: readonly string[]): Promise<void> {
  const answer = async (): Promise<void> => {
    await wait(3_000);
    computer.shot('key ring');
    computer.type(...typed);
  };
  computer.press('Get Started');
  computer.press('Sign in with Ostrel');
  // The browser may need the key ring before the application does.
  await computer.until(`xdotool search --onlyvisible --name "Sign in – Ostrel" || ${QUESTION}`);
  const wasAsked = computer.asks('as-user', QUESTION);
  if (wasAsked) await answer();
  await computer.window('Sign in – Ostrel');
  computer.shot('2 browser');
  computer.type('Ana Costa', 'ana.costa@example.com');
  await computer.window('Ostrel Authentication');
  computer.shot('3 may the browser open the application');
  computer.do('key', ...(browser === 'chromium' ? ['Tab', 'Return'] : ['Tab', 'Tab', 'Tab', 'Return']));
  if (typed.length > 0 && !wasAsked) {
    await computer.until(QUESTION);
    await answer();
  }
  computer.see('Connection confirmed.');
  computer.shot('4 signed in');
  computer.press('Continue');
  computer.press('Get Started');
}

/** GNOME has no tray: the window is closed once into the background, and there a second time for good. */
async function quitWithoutTray(computer: Computer): Promise<void> {
  const isRunning = 'pgrep -u "$USER" -f "[d]ist/host/main.js"';
  computer.do('as-user', 'wmctrl -c "Ostrel Orvend"');
  await wait(3_000);
  computer.shot('7 in the background');
  computer.do('as-user', isRunning);
  computer.do('as-user', 'wmctrl -c "Ostrel Orvend"');
  await computer.until(`! ${isRunning}`);
}

async function runWorkflow(computer: Computer): Promise<void> {
  computer.press('Archive invoices…');
  for (const [button, dialog, folder] of [
    ['Change documents folder', 'Choose the folder with your documents', 'Invoices'],
    ['Change results folder', 'Choose where to save results', 'Archive'],
  ] as const) {
    computer.press(button);
    await computer.chooseFolder(dialog, `${computer.do('as-user', 'pwd').trim()}/${folder}`);
  }
  computer.press('Edit step 3: Protect PDF');
  computer.press('Password for permissions', 'textbox');
  computer.do('type', 'secret');
  computer.press('Save');
  computer.shot('5 workflow');
  computer.press('Run workflow');
  computer.see('2 documents processed…');
  computer.shot('6 result');
  computer.do('as-user', 'test "$(ls Archive | wc -l)" = 2');
}
