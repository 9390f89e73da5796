// Runs the desktop layer with a window for the given folder, or with a prepared window that is never opened.
import { setTimeout as wait } from 'node:timers/promises';
import { openDesktop } from '../../index';
import { fixtureWindow } from '../fixture-window';

const desktop = openDesktop({ name: 'Quit test', version: '1', packaged: false });
if (!(await desktop.claimSingleInstance())) process.exit();
let close = (): void => undefined;
/**
 * Resolves when the window has closed, so `saved` is printed only after that.
 */
const closed = new Promise<void>((resolve) => (close = resolve));
const work = new AbortController();
desktop.on('beforeQuit', () => {
  console.log('before quit');
  // Rejects a `work` request that is still waiting, instead of letting it run for its full minute.
  work.abort();
  return closed.then(() => console.log('saved'));
});
const no = (): false => false;
const [, , folder = '', neverComes] = process.argv;
const options = fixtureWindow(folder);
desktop.prepareWindow(options);
// No window will report its end here, so without this call `beforeQuit` would wait forever.
if (neverComes) close();
else {
  desktop.openWindow(options, {
    firstPaint: () => console.log('painted'),
    loaded: no,
    closed: () => close(),
    mayNavigate: no,
    popupRefused: no,
    mayClose: no,
    pageGone: no,
    message: (_, kind) => kind !== 'hello' && console.log(kind),
    // Other kinds, such as `echo`, get 0 at once, which lets the page go on to `hello`.
    request: (_, kind) => (kind === 'work' ? wait(60_000, 0, { signal: work.signal }) : Promise.resolve(0)),
  });
}
