/*
 * Checks the limits the application keeps around itself: it stays a single running instance, opens
 * no listening port, and holds its page to its own address and channels. The tests look from
 * outside, at the browser's window state, the process tree and the ports, and from inside, by
 * running code in the page. Each test starts its own application and quits it at the end.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { Application, eventually } from './application';
import { Panel } from './panel';
import { isRunning, listeningPorts, processTree } from './processes';

const inHome = useTempFolder();

it('stays one application: closed it works on, started again or from the tray it comes back, quit it is gone', async () => {
  const panel = await Panel.open();
  const application = new Application(inHome());
  try {
    const page = await application.open();
    await page.getByRole('button', { name: 'Get Started' }).waitFor();
    // A counter in the page rises every 100 milliseconds and shows later whether the page still
    // runs at full speed.
    await page.evaluate(() => {
      Object.assign(globalThis, { ticks: 0 });
      setInterval(() => ((globalThis as unknown as { ticks: number }).ticks += 1), 100);
    });
    const ticks = () => page.evaluate(() => (globalThis as unknown as { ticks: number }).ticks);
    const worksOn = async () => {
      const before = await ticks();
      await wait(1000);
      // At full speed a second brings about 10 ticks, so 5 leaves room for a busy machine, while a
      // page slowed to one tick a second fails.
      return (await ticks()) - before >= 5;
    };
    const browser = await page.context().newCDPSession(page);
    const becomes = (state: string) =>
      expect.poll(async () => (await browser.send('Browser.getWindowForTarget')).bounds.windowState).toBe(state);

    // Asks the page to close as a person would. The page stays, only minimized, so the same page
    // and session serve the rest of the test.
    await page.close({ runBeforeUnload: true });
    await becomes('minimized');
    // A page that the browser has slowed down never gets there; on a busy machine it may take some seconds.
    await expect.poll(worksOn).toBe(true);

    expect(await application.startAgain()).toBe(0);
    await becomes('normal');
    await page.close({ runBeforeUnload: true });
    await becomes('minimized');
    await panel.choose('Open Ostrel Orvend');
    await becomes('normal');

    // The list is taken before quitting, because the tree can't be followed from a process that is
    // gone. The minimum length keeps the last check from passing on a nearly empty list.
    const everything = processTree(application.pid);
    expect(everything.length).toBeGreaterThan(3);
    await panel.choose('Quit Ostrel Orvend');
    await eventually(() => !everything.some(isRunning), 'the end of every process');
  } finally {
    await application.quit();
    panel.close();
  }
});

it('listens on no network port', async () => {
  const application = new Application(inHome());
  try {
    application.openSealed();
    const running = await eventually(() => {
      const pids = processTree(application.pid);
      // Yields false until more than four processes run, and then the list itself, which the wait
      // hands back.
      return pids.length > 4 && pids;
    }, 'the window');
    await wait(1000);
    // The tree is read again to include processes that started during the last second.
    expect(listeningPorts([...running, ...processTree(application.pid)])).toBe(0);
  } finally {
    await application.quit();
  }
});

it('keeps its page in: no other address, no network, no unlisted channel', async () => {
  const application = new Application(inHome());
  try {
    const page = await application.open();
    await page.getByRole('button', { name: 'Get Started' }).waitFor();
    const home = page.url();
    const attempts = await page.evaluate(async () => {
      const { orvendAPI } = globalThis as unknown as { orvendAPI: { invoke(kind: string): Promise<unknown> } };
      // Turns a rejection into its text, so one refused attempt doesn't end the script before the
      // others are tried.
      const outcome = (attempt: Promise<unknown>) => attempt.then(() => 'allowed', String);
      location.href = 'https://ostrel.example/';
      return {
        popup: globalThis.open('https://ostrel.example/') === null,
        network: await outcome(fetch('https://ostrel.example/')),
        channel: await outcome(orvendAPI.invoke('settings:delete')),
      };
    });
    expect(attempts.popup).toBe(true);
    expect(attempts.network).toMatch(/Failed to fetch/);
    expect(attempts.channel).toMatch(/Invalid invoke channel: settings:delete/);
    // Leaving the page would not happen at once, so the address is compared only after half a
    // second.
    await wait(500);
    expect(page.url()).toBe(home);
  } finally {
    await application.quit();
  }
});
