/*
 * Runs the desktop layer with a real Chromium and watches its processes through /proc. The first
 * suite opens one window in this process and drives its page with Playwright over the debugging
 * port. Its tests share that window and run in order: the page crashes, gives way to a plain
 * document and is closed for good at the end. The second suite launches a small program in a
 * process of its own for each test, each with its own home folder, to check signals, exit codes,
 * output and leftover processes.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { bundleForTest } from '../../../scripts/bundle.mjs';
import type { AppWindow, PageLink, WindowRules } from '../index';
import { openDesktop } from './index';
import { fixtureWindow } from './testing/fixture-window';

// Variables of the fixture page, for functions that run in the page.
declare const bridge: PageLink;
declare const pushes: string[];
declare const ticks: number;

/**
 * All profiles lie below this folder, so its path in a command line marks a process as one of
 * these tests.
 */
const root = mkdtempSync(join(tmpdir(), 'chromium-desktop-'));
const start = pathToFileURL(join(root, 'site', 'index.html')).href;
/**
 * How often a condition is tried again, in milliseconds.
 */
const until = { interval: 10 };

afterAll(() => rmSync(root, { recursive: true, force: true }));

/** All processes that were started for this folder, also those whose parent has ended. */
function processes(folder: string): { pid: number; commandLine: string }[] {
  // Linux shows each process as a folder named by its number. Parents play no part in the search,
  // so orphans are found as well.
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((pid) => ({ pid: Number(pid), commandLine: commandLineOf(pid) }))
    .filter(({ commandLine }) => commandLine.includes(folder));
}

function commandLineOf(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return ''; // the process has just ended
  }
}

describe('a window', () => {
  let window: AppWindow;
  let browser: Browser;
  let page: Page;
  // Read at each attempt to close: while true, the window hides and the close is refused. The last
  // test of the suite sets it to false.
  let hideOnClose = true;
  const allClosed = vi.fn();
  const rules = {
    firstPaint: vi.fn(),
    loaded: vi.fn(),
    closed: vi.fn(),
    mayNavigate: vi.fn((address: string) => address.startsWith(start)),
    popupRefused: vi.fn(),
    mayClose: vi.fn(() => {
      if (hideOnClose) window.hide();
      return !hideOnClose;
    }),
    pageGone: vi.fn(() => window.reload()),
    message: vi.fn(),
    request: vi.fn(async (_from: AppWindow, kind: string, argument: unknown) => {
      // The code has to reach the page along with the message.
      if (kind === 'fail') throw Object.assign(new Error('No such file'), { code: 'ENOENT' });
      // Each ä is one character but two bytes in UTF-8, so 5,000,000 of them make 10 MB. Other
      // kinds come back as they were sent.
      return kind === 'large' ? 'ä'.repeat(Number(argument)) : argument;
    }),
  } satisfies WindowRules;

  /** Connects to the page; needed again after each crash, which ends the connection. */
  async function connect(): Promise<void> {
    // The browser picks a free port and writes it on the first line of this file. A restarted
    // browser has another, so the file is read for each connection.
    const port = readFileSync(join(root, 'Window test', 'browser', 'DevToolsActivePort'), 'utf8').split('\n')[0];
    browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    page = browser.contexts()[0]!.pages()[0]!;
    page.on('dialog', () => undefined); // without a listener, Playwright answers the page's question whether to leave
  }

  beforeAll(async () => {
    // Puts the profile below the temporary folder, where connect looks for the port.
    vi.stubEnv('XDG_CONFIG_HOME', root);
    vi.stubEnv('ORVEND_HEADLESS', '1');
    vi.stubEnv('ORVEND_DEBUGGING_PORT', '1');
    const desktop = openDesktop({ name: 'Window test', version: '1.2.3', packaged: false });
    desktop.on('allWindowsClosed', allClosed);
    window = desktop.openWindow(fixtureWindow(root), rules);
    // The browser has to be running with its page before Playwright can find either.
    await vi.waitFor(() => expect(rules.loaded).toHaveBeenCalled(), until);
    await connect();
  });
  // Forgets the calls but keeps what the mocks do, so each test counts from zero; the first load
  // isn't counted either.
  beforeEach(() => vi.clearAllMocks());
  afterAll(async () => {
    // Playwright didn't start this browser, so this only ends the connection.
    await browser.close();
    vi.unstubAllEnvs();
  });

  it('shows the page under its policy and gives it nothing but the bridge', async () => {
    // Playwright must see this reload too, or it takes the event for that of its own reload below.
    const loaded = page.waitForEvent('load');
    window.reload();
    await loaded;
    await vi.waitFor(() => expect(rules.loaded).toHaveBeenCalled(), until);
    await vi.waitFor(() => expect(rules.message).toHaveBeenCalledWith(window, 'hello', []), until);
    expect(window.address).toBe(start);
    const response = await page.reload();
    expect(response?.headers()['content-security-policy']).toBe("default-src 'self'");
  });

  it('carries requests, failures and pushes of any size', async () => {
    // Asks from within the page. Texts come back as their length and first three characters, and
    // errors as one line, so that Playwright needn't carry megabytes or error objects.
    const ask = (kind: string, argument?: unknown) =>
      page.evaluate(
        ([kind, argument]) =>
          bridge.request(kind, argument).then(
            (value: unknown) => (typeof value === 'string' ? `${value.length} ${value.slice(0, 3)}` : value),
            (error: unknown) =>
              `failed: ${error instanceof Error ? `${error.message} (${Reflect.get(error, 'code')})` : ''}`,
          ),
        [kind, argument] as const,
      );
    expect(await ask('echo', { list: [1, null, 'ö'], deep: { yes: true } })).toEqual({
      list: [1, null, 'ö'],
      deep: { yes: true },
    });
    // Within a list, undefined arrives as null, as in JSON. As the whole argument it stays
    // undefined, which the next request shows.
    const list = [1, undefined, 'ö', { deep: [null] }];
    expect(await ask('echo', list)).toEqual([1, null, 'ö', { deep: [null] }]);
    expect(await ask('echo')).toBeUndefined();
    expect(await ask('large', 5_000_000)).toBe('5000000 äää');
    expect(await ask('fail')).toBe('failed: No such file (ENOENT)');
    // Long messages are sent in parts, and no part may end within a character.
    const isWhole = (text: string) =>
      page.evaluate(async (sent) => (await bridge.request('echo', sent)) === sent, text);
    // Each emoji takes two UTF-16 units. The leading letter shifts them all by one, so a cut at a
    // fixed place, even or odd, would split an emoji in one of the two texts.
    expect([await isWhole('🙂'.repeat(50_000)), await isWhole(`a${'🙂'.repeat(50_000)}`)]).toEqual([true, true]);

    const large = 'x'.repeat(1_000_000);
    // The pushes start without waiting for each other. The lengths below show that the short ones
    // don't overtake the long one.
    const taken = await Promise.all([large, 'second', 'third'].map((payload) => window.push('known', payload)));
    expect(taken).toEqual([true, true, true]);
    expect(await page.evaluate(() => pushes.map((text) => text.length))).toEqual([1_000_000, 6, 5]);
    // The result tells whether the page took the message.
    expect(await window.push('unknown', 1)).toBe(false);

    // One request after another, so each time is that of a single round trip.
    const times = await page.evaluate(async () => {
      const times: number[] = [];
      for (let i = 0; i < 100; i++) {
        const start = performance.now();
        await bridge.request('echo', i);
        times.push(performance.now() - start);
      }
      return times;
    });
    // The quickest, since a busy machine holds up the others.
    expect(Math.min(...times)).toBeLessThan(100);
  });

  it('keeps the page where it is: no other address, window or connection', async () => {
    // Clicks within the page, since Playwright's own click waits for the navigation.
    const click = (id: string, ctrlKey = false) =>
      page.evaluate(
        ([id, ctrlKey]) => {
          // The event bubbles and can be cancelled like a real click, so handlers further up the
          // page can step in. With Ctrl, a link asks for a new tab.
          const event = new MouseEvent('click', { bubbles: true, cancelable: true, composed: true, ctrlKey });
          document.getElementById(id)?.dispatchEvent(event);
        },
        [id, ctrlKey] as const,
      );
    const refused = ['https://example.com/x', 'mailto:someone@example.com', '/page.js', 'data:text/html,x'];
    for (const address of refused) {
      // The navigation may cut off the evaluation, which is no failure here. Without void, the
      // evaluation would also return the address.
      await page.evaluate((address) => void (location.href = address), address).catch(() => undefined);
    }
    await click('out');
    // This attempt came last, so the earlier ones are checked without waiting.
    await vi.waitFor(() => expect(rules.mayNavigate).toHaveBeenCalledWith('https://example.com/out'), until);
    expect(rules.mayNavigate).toHaveBeenCalledWith('https://example.com/x');
    // The page asked for '/page.js' under its own address; the host is asked about the file beside
    // index.html.
    expect(rules.mayNavigate).toHaveBeenCalledWith(start.replace('index.html', 'page.js'));

    // A refused window is null to the page.
    expect(await page.evaluate(() => open('https://example.com/opened'))).toBeNull();
    await click('new');
    await click('out', true);
    // One each for open, the link that wants a new window and the click with Ctrl.
    await vi.waitFor(() => expect(rules.popupRefused).toHaveBeenCalledTimes(3), until);
    // Every call has one argument, so flattening the calls gives the addresses in order.
    expect(rules.popupRefused.mock.calls.flat()).toEqual(
      ['opened', 'new', 'out'].map((name) => `https://example.com/${name}`),
    );
    expect(await page.evaluate(() => fetch('https://example.com').catch(() => 'refused'))).toBe('refused');
    const waysToAnotherBrowser = await page.evaluate(async () => {
      const call = new RTCPeerConnection();
      // Without a channel or media, the offer would start no search for addresses, and the check
      // below would hold for nothing.
      call.createDataChannel('out');
      await call.setLocalDescription(await call.createOffer());
      // A computer without a network never ends this search.
      while (navigator.onLine && call.iceGatheringState !== 'complete') {
        await new Promise((resolve) => setTimeout(resolve, 10));
      }
      // Each candidate line would be an address at which another browser could reach this one. The
      // match is null when there are none.
      return call.localDescription?.sdp.match(/^a=candidate.*/gm);
    });
    expect(waysToAnotherBrowser).toBeNull();
    // Nothing opened a second page, moved this one or was taken for a close.
    expect(browser.contexts()[0]!.pages()).toHaveLength(1);
    expect(page.url()).toBe('https://app.invalid/');
    expect(rules.mayClose).not.toHaveBeenCalled();
  });

  it('hides instead of closing, works on while hidden, and comes back', async () => {
    // Without this option, Playwright would close the page without asking it first.
    await page.close({ runBeforeUnload: true });
    await vi.waitFor(() => expect(rules.mayClose).toHaveBeenCalledTimes(1), until);
    // Playwright makes the page believe that it is always visible, so the browser is asked for the window's state.
    const protocol = await page.context().newCDPSession(page);
    const windowState = async () => (await protocol.send('Browser.getWindowForTarget')).bounds.windowState;
    // The host is asked before the window is minimised, so the state may lag behind the call
    // above.
    await vi.waitFor(async () => expect(await windowState()).toBe('minimized'), until);
    expect([window.minimized, window.focused, window.destroyed]).toEqual([true, false, false]);
    // Reads the counter and the clock together, so the rate holds however long the wait really
    // took: 8 ticks in 1.25 seconds are 6.4 a second.
    const now = () => page.evaluate(() => ({ ticks, seconds: performance.now() / 1000 }));
    await vi.waitFor(async () => {
      const before = await now();
      await new Promise((resolve) => setTimeout(resolve, 1_000));
      const after = await now();
      // A throttled page would reach one or two in a second.
      expect((after.ticks - before.ticks) / (after.seconds - before.seconds)).toBeGreaterThan(5);
    }, until);

    window.restore();
    window.show();
    window.focus();
    await vi.waitFor(async () => expect(await windowState()).toBe('normal'), until);
    expect(window.minimized).toBe(false);
    // Waited for on its own, since focus may come later than the normal state.
    await vi.waitFor(() => expect(window.focused).toBe(true), until);
  });

  it('reports a crash of the page and of the whole browser, and loads again after either', async () => {
    const crash = await page.context().newCDPSession(page);
    // Not awaited, since the page that should answer is gone.
    void crash.send('Page.crash').catch(() => undefined);
    // The mock for pageGone reloads the window, so a new load shows that the page came back.
    await vi.waitFor(() => expect(rules.loaded).toHaveBeenCalledTimes(1), until);
    expect(rules.pageGone).toHaveBeenCalledWith('crashed', expect.any(Number));

    // All processes but the browser's first one say what they are for. The lowest number needn't be the first's.
    const main = processes(root).find(({ commandLine }) => !commandLine.includes('--type='));
    // Without its first process the whole browser ends, so a new one has to start for the second
    // load.
    process.kill(main!.pid, 'SIGKILL');
    await vi.waitFor(() => expect(rules.loaded).toHaveBeenCalledTimes(2), until);
    // The number of SIGKILL is 9.
    expect(rules.pageGone).toHaveBeenLastCalledWith('killed', 9);
    expect(await window.push('known', 1)).toBe(true);
    // The new browser has another port, and the next test still needs the page.
    await connect();
  });

  it('shows a document without the bridge, which still hides when it is closed', async () => {
    window.loadDocument('<!doctype html><title>Fatal</title><h1>It kept crashing</h1>');
    // The window's call returns before the document is there, so its title is awaited.
    await page.waitForFunction(() => document.title === 'Fatal');
    expect(await page.evaluate(() => 'bridge' in globalThis)).toBe(false);
    expect(window.address).toMatch(/^data:text\/html/);
    // Without the bridge, nothing in the page can take a message.
    expect(await window.push('known', 1)).toBe(false);
    // This document has no script that could help, yet the host must still be asked, and its rule
    // hides the window.
    window.close();
    await vi.waitFor(() => expect(window.minimized).toBe(true), until);
  });

  it('really closes when the host agrees, and leaves no process', async () => {
    // From here on the host agrees, and the window is gone afterwards, so no test of this suite
    // can follow.
    hideOnClose = false;
    window.close();
    await vi.waitFor(() => expect(allClosed).toHaveBeenCalledTimes(1), until);
    expect(rules.closed).toHaveBeenCalledTimes(1);
    expect(window.destroyed).toBe(true);
    expect(await window.push('known', 1)).toBe(false);
    // The processes may outlast the event by a moment.
    await vi.waitFor(() => expect(processes(root)).toEqual([]), until);
  });
});

describe('quitting', () => {
  let program: Awaited<ReturnType<typeof bundleForTest>>;
  beforeAll(async () => {
    // Bundled once, since every launch below can run the same script.
    program = await bundleForTest(['platform/desktop/chromium/testing/programs/desktop.ts']);
  });
  afterAll(() => program.remove());

  /** Runs the desktop layer in a process of its own, as the application does. */
  function launch(home: string, env: NodeJS.ProcessEnv, ...more: string[]) {
    const script = join(program.folder, 'desktop.js');
    // As an argument, the home folder becomes part of the command line, by which processes finds
    // the program as well as its browser.
    const child = spawn(process.execPath, [script, home, ...more], {
      env: { ...process.env, XDG_CONFIG_HOME: home, ...env },
    });
    // Filled while the program runs, so a caller that keeps this object sees later output too.
    const said = { output: '', errors: '' };
    child.stdout.on('data', (chunk) => (said.output += String(chunk)));
    child.stderr.on('data', (chunk) => (said.errors += String(chunk)));
    // The wait begins at once, so an exit before the caller awaits it isn't missed.
    return { child, said, exit: once(child, 'exit') };
  }

  it('says what is wrong when it can not become the running instance', async () => {
    const home = join(root, 'no-lock');
    mkdirSync(join(home, 'Quit test'), { recursive: true });
    // An empty file takes the name under which the program wants to make a folder, hence EEXIST.
    writeFileSync(join(home, 'Quit test', 'instances'), '');
    const { said, exit } = launch(home, { DISPLAY: '' });
    // The event carries the code and the signal; the first is the code.
    expect((await exit)[0]).toBe(1);
    expect(said).toEqual({ output: '', errors: expect.stringMatching(/^Quit test could not start\. EEXIST.*\n$/) });
  });

  it.each(['SIGTERM', 'SIGKILL'] as const)('leaves no process after %s', async (signal) => {
    // One home for each signal, so the two runs share no profile.
    const home = join(root, signal);
    const { child, said, exit } = launch(home, { ORVEND_HEADLESS: '1' });
    await vi.waitFor(() => expect(said.output).toContain('painted'), until);
    // The program, the browser and its helpers. This also proves that the search finds them,
    // without which the empty list at the end would mean nothing.
    expect(processes(home).length).toBeGreaterThan(2);
    child.kill(signal);
    const [code] = await exit;
    // SIGKILL gives the program no chance to say or save anything. Its browser then has to end by
    // itself, when the pipe closes.
    if (signal === 'SIGTERM') expect([code, said.output]).toEqual([0, 'painted\nbefore quit\nlast words\nsaved\n']);
    await vi.waitFor(() => expect(processes(home)).toEqual([]), until);
  });

  it('ends the browser of a window that never came', async () => {
    const home = join(root, 'never-came');
    const { child, said, exit } = launch(home, { ORVEND_HEADLESS: '1' }, 'never comes');
    // No page will report that it is painted, so the processes are the only sign that the browser
    // has started.
    await vi.waitFor(() => expect(processes(home).length).toBeGreaterThan(2), until);
    child.kill('SIGTERM');
    expect([(await exit)[0], said.output]).toEqual([0, 'before quit\nsaved\n']);
    await vi.waitFor(() => expect(processes(home)).toEqual([]), until);
  });

  it('ends with the reason when there is no display for its window', async () => {
    // An empty DISPLAY counts as none, so no flag asks for X. Chromium then looks for a display
    // itself, and its error output gives the reason.
    const { said, exit } = launch(join(root, 'no-display'), { DISPLAY: '', WAYLAND_DISPLAY: '' });
    expect((await exit)[0]).toBe(1);
    expect(said).toEqual({ output: 'before quit\nsaved\n', errors: expect.stringContaining('found no display') });
  });

  it.each(['ends', 'says nothing more'])('is not held up by a browser that %s before it shows a page', async (then) => {
    const home = join(root, then);
    // The fake browser makes this file once it has been asked something that it won't answer.
    const asked = join(home, 'asked');
    mkdirSync(home);
    // A fake Chromium that reads commands from descriptor 3 and answers on 4, as BrowserProcess
    // lays its pipes. It answers the question for the version, so the first step of the start
    // succeeds. At the next command it either exits or stays silent, so a later step has to
    // notice.
    writeFileSync(
      join(home, 'chromium'),
      `#!${process.execPath}
      const { createReadStream, writeFileSync, writeSync } = require('node:fs');
      createReadStream('', { fd: 3 }).on('data', (commands) => {
        if (String(commands).includes('getVersion')) return writeSync(4, '{"id":1,"result":{}}\\0');
        if (${then === 'ends'}) process.exit();
        writeFileSync(${JSON.stringify(asked)}, '');
      });`,
      { mode: 0o755 },
    );
    // The home comes first in PATH, so the fake is found before an installed Chromium.
    const { child, said, exit } = launch(home, { DISPLAY: '', PATH: `${home}:${process.env['PATH']}` });
    if (then !== 'ends') {
      // The signal has to come while a step is waiting for its answer, not before.
      await vi.waitFor(() => expect(existsSync(asked)).toBe(true), until);
      child.kill('SIGTERM');
    }
    // A browser that ends is a failed start, with code 1 and a reason. Giving up a silent one on
    // SIGTERM is an orderly end with code 0.
    expect((await exit)[0]).toBe(then === 'ends' ? 1 : 0);
    expect(said.errors).toContain(then === 'ends' ? 'could not be reached' : '');
    await vi.waitFor(() => expect(processes(home)).toEqual([]), until);
  });

  it('opens its window though the computer had another name when the last one was killed', async () => {
    const home = join(root, 'renamed');
    const profile = join(home, 'Quit test', 'browser');
    mkdirSync(profile, { recursive: true });
    // The lock is a link whose target names the computer and the process, here 4242. It points to
    // nothing, which is enough, since only its text is read. That process doesn't use this
    // profile, so only the link is removed.
    symlinkSync('another-name-4242', join(profile, 'SingletonLock'));
    const { child, said, exit } = launch(home, { ORVEND_HEADLESS: '1' });
    // A question to the person about the lock would keep the page from being painted.
    await vi.waitFor(() => expect(said.output).toContain('painted'), until);
    child.kill('SIGTERM');
    // The program has to be gone before the folder is removed.
    await exit;
  });
});
