/*
 * Runs the Linux desktop shell against a real X server, window manager and Chromium window, and
 * checks the results from outside with `wmctrl`, `xprop` and `xdotool`. The setup starts the
 * display, points the environment at it, and then starts `openbox` and opens one window. The tests
 * share that window, its id and the mocked rules, so a test that hides or hangs the window has to
 * bring it back for the next one. Effects in other processes arrive late, so most expectations are
 * polled until they hold.
 */
import type { ChildProcess } from 'node:child_process';
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { processesWhere, untilAtRest } from '../../../scripts/processes.mjs';
import type { AppWindow, Desktop, WindowRules } from '../index';
import { openDesktop } from './index';
import { fixtureWindow } from './testing/fixture-window';

const root = mkdtempSync(join(tmpdir(), 'display-'));
const until = { interval: 20 };
/**
 * Throws when the command exits with a non-zero code, so inside `vi.waitFor` a failing command
 * just leads to another attempt.
 */
const run = (command: string, ...args: string[]) => execFileSync(command, args, { encoding: 'utf8', stdio: 'pipe' });
/** Id, place and size of every window, as the window manager lists them. */
const windows = () =>
  run('wmctrl', '-lG')
    .trim()
    .split('\n')
    .filter(Boolean)
    .map((line) => line.split(/\s+/));

/** Waits until the dialog with this title has the keyboard, and has done what follows its window: reading the files. */
async function answerable(title: string): Promise<void> {
  await vi.waitFor(() => expect(run('xdotool', 'getactivewindow', 'getwindowname').trim()).toBe(title), until);
  // The title must match as a whole argument, in the form in which `runDialog` callers pass it. If
  // no process matches, the wait below ends at once.
  const dialogs = processesWhere(([command, ...args]) => command === 'zenity' && args.includes(`--title=${title}`));
  await Promise.all(dialogs.map(untilAtRest));
}

/** Tests that need a window manager or file dialogs, on a display of their own. */
describe('on a display', () => {
  // Order matters: the display server is at index 0 and the window manager at index 1, where a
  // test below takes it out.
  const helpers: ChildProcess[] = [];
  let desktop: Desktop;
  let window: AppWindow;
  let id = '';
  const rules = {
    firstPaint: vi.fn(),
    loaded: vi.fn(),
    closed: vi.fn(),
    mayNavigate: vi.fn(() => true),
    popupRefused: vi.fn(),
    mayClose: vi.fn(() => {
      // `window` is assigned after these rules are built, which works because it is read when the
      // rule is called. Returning false keeps the window alive, merely hidden.
      window.hide();
      return false;
    }),
    pageGone: vi.fn(),
    message: vi.fn<WindowRules['message']>(),
    request: vi.fn(async () => null),
  } satisfies WindowRules;

  beforeAll(async () => {
    // With `-displayfd 1` the server picks a free display number and writes it to its standard
    // output, so parallel runs don't collide.
    const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    helpers.push(display);
    const [number] = await once(display.stdout, 'data');
    // Output such as "99\n" becomes ":99". The variables must be set before `openbox` and the
    // desktop start, since child processes inherit them.
    vi.stubEnv('DISPLAY', `:${String(number).trim()}`);
    // `dataDir()` joins this folder and the name, which gives `Display test` inside `root`.
    vi.stubEnv('XDG_CONFIG_HOME', root);
    vi.stubEnv('LC_ALL', 'xx_XX.UTF-8'); // a language that the system lacks; file names must stay Unicode all the same
    vi.stubEnv('HOME', join(root, 'home'));
    mkdirSync(join(root, 'home'), { recursive: true });
    for (const name of ['Größe & Co.pdf', 'C.PDF', 'other.txt']) writeFileSync(join(root, 'home', name), '');
    helpers.push(spawn('openbox', { stdio: 'ignore' }));
    // `wmctrl -m` fails until a window manager has taken over the display.
    await vi.waitFor(() => run('wmctrl', '-m'), until);

    desktop = openDesktop({ name: 'Display test', version: '1', packaged: false });
    // The page reports each change of its visibility through the bridge; it reaches
    // `rules.message` as the second argument.
    const bridge = `(link) => {
      window.bridge = link;
      document.addEventListener('visibilitychange', () => link.message(document.visibilityState));
    }`;
    window = desktop.openWindow({ ...fixtureWindow(root), bridge }, rules);
    await vi.waitFor(() => expect(rules.firstPaint).toHaveBeenCalled(), until);
    await vi.waitFor(() => expect(windows()).toHaveLength(1), until);
    id = windows()[0]?.[0] ?? '';
  });
  // Forgets recorded calls but keeps the implementations, so `mayClose` goes on hiding the window.
  beforeEach(() => vi.clearAllMocks());
  afterAll(async () => {
    // Replaces the hiding implementation, so that this close really destroys the window.
    rules.mayClose.mockReturnValue(true);
    window.close();
    await vi.waitFor(() => expect(window.destroyed).toBe(true), until);
    // Reversed, so that the window manager ends before the display it runs on.
    for (const helper of helpers.reverse()) helper.kill();
    vi.unstubAllEnvs();
    rmSync(root, { recursive: true, force: true });
  });

  it('hides when the person closes it, and comes back in front', async () => {
    const noticed = (state: string) => vi.waitFor(() => expect(rules.message.mock.lastCall?.[1]).toBe(state), until);
    for (const close of [() => run('wmctrl', '-ic', id), () => run('xdotool', 'key', 'ctrl+w')]) {
      // `xdotool key` types into whichever window has the focus, so the shortcut would be lost
      // without this wait.
      await vi.waitFor(() => expect(window.focused).toBe(true), until);
      close();
      await vi.waitFor(() => expect(run('xprop', '-id', id, 'WM_STATE')).toContain('Iconic'), until);
      expect([window.minimized, window.focused, window.destroyed]).toEqual([true, false, false]);
      // The page notices a little later that it is hidden, and must do so before its window comes back.
      await noticed('hidden');
      window.restore();
      window.show();
      window.focus();
      await noticed('visible');
    }
    expect(rules.mayClose).toHaveBeenCalledTimes(2);
  });

  it('comes back as soon as the desktop lets it', async () => {
    window.hide();
    await vi.waitFor(() => expect(run('xprop', '-id', id, 'WM_STATE')).toContain('Iconic'), until);
    // Takes `openbox` out of the list; its successor is pushed below and so lands at index 1
    // again.
    const [manager] = helpers.splice(1, 1);
    await new Promise((resolve) => manager?.once('exit', resolve).kill());
    window.show();
    // Leaves the shown window without a manager for a while, so it has to reappear once the new
    // one runs.
    await new Promise((resolve) => setTimeout(resolve, 500));
    helpers.push(spawn('openbox', { stdio: 'ignore' }));
    await vi.waitFor(() => expect(run('xprop', '-id', id, 'WM_STATE')).toContain('Normal'), until);
  });

  it('grows back to its smallest size', async () => {
    run('wmctrl', '-ir', id, '-e', '0,50,50,500,400');
    // The columns are id, desktop, x, y, width and height, so `slice(4, 6)` is the size: 500 by
    // 400 was requested, 1024 by 680 must result.
    await vi.waitFor(() => expect(windows()[0]?.slice(4, 6)).toEqual(['1024', '680']), until);
  });

  it('opens no browser window, whatever key is pressed', async () => {
    const keys = ['ctrl+n', 'ctrl+shift+n', 'ctrl+t', 'ctrl+u', 'ctrl+o', 'ctrl+h', 'ctrl+j', 'F1', 'F12', 'F5'];
    run('xdotool', 'key', '--delay', '50', ...keys);
    // The keys of N, T and R on a Russian keyboard, with which Chromium does the same.
    run('setxkbmap', 'ru');
    run('xdotool', 'key', '--delay', '50', 'ctrl+Cyrillic_te', 'ctrl+Cyrillic_ie', 'ctrl+Cyrillic_ka');
    run('setxkbmap', 'us');
    // An absence can't be polled for, so this gives an unwanted window or reload time to show up.
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(windows()).toHaveLength(1);
    expect(rules.loaded).not.toHaveBeenCalled();
  });

  it('asks whether to close it when its page hangs, and then closes it as always', async () => {
    // Not awaited, because the page stops answering; the rejection is swallowed so that it doesn't
    // count as unhandled.
    void window.push('hang', null).catch(() => undefined);
    await answerable('Display test');
    // Return presses "Close", so `zenity` exits with 0 and `#askToClose` yields true.
    run('xdotool', 'key', 'Return');
    await vi.waitFor(() => expect(run('xprop', '-id', id, 'WM_STATE')).toContain('Iconic'), until);
    await vi.waitFor(() => expect(rules.pageGone).toHaveBeenCalledWith('crashed', expect.any(Number)), until);
    // Gives the following test a live page and a visible window again.
    window.reload();
    window.show();
    await vi.waitFor(() => expect(rules.loaded).toHaveBeenCalled(), until);
  });

  it('asks for files, a folder and a target in front of the window', async () => {
    const answer = async (title: string, ...keys: string[]) => {
      await answerable(title);
      if (keys.length > 0) run('xdotool', 'key', '--delay', '50', ...keys);
    };
    const pdf = [{ name: 'PDF Files', extensions: ['pdf'] }];

    // On a busy machine the dialog may have read only a part of the files.
    await vi.waitFor(async () => {
      // Each attempt opens a new dialog, so a partial selection is discarded and tried afresh.
      const files = desktop.pickFiles(window, pdf);
      await answer('Open', 'ctrl+a', 'Return');
      // `C.PDF` must match the filter `pdf` despite its capitals, while `other.txt` must be left
      // out.
      expect((await files).sort()).toEqual([join(root, 'home', 'C.PDF'), join(root, 'home', 'Größe & Co.pdf')]);
    }, until);

    const folder = desktop.pickFolder(window, 'Choose the results folder');
    await answer('Choose the results folder', 'Return');
    expect(await folder).toBe(join(root, 'home'));

    const target = desktop.pickSaveTarget(window, 'My workflow.json', []);
    await answer('Save', 'Return');
    expect(await target).toBe(join(root, 'home', 'My workflow.json'));

    const replaced = desktop.pickFolder(window, 'First');
    // Passes no keys: it just waits until the first dialog is open, so that the next one has
    // something to replace.
    await answer('First');
    const cancelled = desktop.pickFiles(window, pdf);
    await answer('Open', 'Escape');
    expect(await cancelled).toEqual([]);
    // The replaced dialog resolves to null, like a cancelled one, instead of staying pending.
    expect(await replaced).toBeNull();
  });
});
