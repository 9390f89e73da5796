import { existsSync, realpathSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Desktop } from '@orvend/platform-desktop';
import { closeToOthers } from '@orvend/platform-tools';
import {
  AnalyticsEventName,
  analytics,
  configureAnalytics,
  drainAnalyticsSpool,
  flushAnalyticsToDisk,
} from './analytics';
import { OrvendApp } from './app';
import { DEEP_LINK_SCHEME, deepLinkRouter, findDeepLinkArg } from './auth';
import { ReadableError } from './tools/error-message';
import { logger } from './tools/logger';
import { reportMainError } from './main-error';
import { sinceLaunchMs } from './tools/uptime';

export type HostProcess = Pick<NodeJS.Process, 'on' | 'exit' | 'argv' | 'execPath' | 'platform' | 'env'>;

/** The longest that a quit waits for a token's renewal: the window is closed, and the next launch has to wait. */
const QUIT_PATIENCE_MS = 3_000;

/** Runs the application in this process, unless another one runs already and takes the launch over. */
export async function launch(desktop: Desktop, codeFolder: string, host: HostProcess = process): Promise<void> {
  if (!(await desktop.claimSingleInstance())) {
    desktop.quit();
    // Ends with the exit code that the desktop has set if something went wrong.
    host.exit();
    return;
  }

  const report = (source: string, error: unknown, headline: string): void =>
    reportMainError(source, error, headline, desktop.appVersion);
  // An unhandled error is only logged, since ending the process would lose the page's work.
  host.on('uncaughtException', (error) => report('main:uncaughtException', error, 'Uncaught exception'));
  host.on('unhandledRejection', (reason) => report('main:unhandledRejection', reason, 'Unhandled rejection'));

  // Must come first, since the data folder's path depends on the name.
  desktop.setName('Ostrel Orvend');
  const dataFolder = desktop.dataDir();
  const isClosed = closeToOthers(dataFolder);
  logger.open(dataFolder);
  warnOfMissingProtection(desktop, isClosed);
  configureAnalytics({ dataFolder, version: desktop.appVersion, packaged: desktop.packaged });
  registerDeepLinkScheme(desktop, codeFolder, host);

  const startedAfterMs = sinceLaunchMs();
  logger.info('App starting', {
    version: desktop.appVersion,
    platform: host.platform,
    sinceLaunchMs: startedAfterMs,
  });
  void analytics().appLaunched(startedAfterMs);
  const launchedAt = Date.now();

  const app = new OrvendApp(desktop, codeFolder, host.platform);

  desktop.on('ready', () => {
    drainAnalyticsSpool();
    app.onReady().then(
      () => logger.info('App ready', { sinceLaunchMs: sinceLaunchMs() }),
      (error: unknown) => {
        report('main:onReady', error, 'App failed to initialize on ready');
        if (error instanceof ReadableError) desktop.giveUp(error.message);
      },
    );
  });
  desktop.on('allWindowsClosed', () => {
    if (app.shouldQuitOnAllWindowsClosed()) desktop.quit();
  });
  // Saves usage events, settings and log lines, whatever else goes wrong at the end.
  const flush = (): void => {
    flushAnalyticsToDisk();
    app.flushSettings();
    logger.flushSync();
  };
  desktop.on('beforeQuit', () => {
    try {
      const ended = app.onBeforeQuit();
      void analytics().track(AnalyticsEventName.ApplicationQuit, { session_duration_ms: Date.now() - launchedAt });
      return Promise.race([ended, wait(QUIT_PATIENCE_MS, undefined, { ref: false })]);
    } finally {
      flush();
    }
  });
  // Runs once more at the end, for what the page saved while its window closed.
  host.on('exit', flush);
  desktop.on('openUrl', (url) => {
    if (deepLinkRouter.dispatch(url)) app.focusMainWindow();
  });
  desktop.on('secondLaunch', (args) => {
    const link = findDeepLinkArg(args);
    if (link) deepLinkRouter.dispatch(link);
    app.focusMainWindow();
  });
  desktop.on('activate', () => app.onActivate());
}

/** Whoever goes on without a protection has to know it. */
function warnOfMissingProtection(desktop: Desktop, isClosed: boolean): void {
  const warn = (text: string): void => {
    logger.warn(text);
    process.emitWarning(text);
  };
  if (process.getuid?.() === 0) {
    warn(
      'Root has started the application, so Chromium shows its pages without a sandbox. Start it as an ordinary user.',
    );
  }
  if (isClosed) return;
  const title = 'Others can read your data';
  const text = 'The disk that holds it doesn’t close folders to other users.';
  warn(`${title}. ${text}`);
  desktop.on('ready', () => void desktop.notify(title, text, () => undefined));
}

/** Registered at each launch, since an update may install the application in another folder. */
function registerDeepLinkScheme(desktop: Desktop, codeFolder: string, host: HostProcess): void {
  const icon = join(codeFolder, 'assets/icon.png');
  const script = host.argv[1];
  const startedByPath = script !== undefined && existsSync(script) && dirname(realpathSync(script)) === codeFolder;
  if (!startedByPath) {
    desktop.claimUrlScheme(DEEP_LINK_SCHEME, [host.execPath], icon);
    return;
  }
  // macOS binds a scheme to a bundle, and a development run would take it from the installed application.
  if (host.platform === 'darwin' && host.env.OSTREL_CLAIM_DEEP_LINK !== 'true') return;
  desktop.claimUrlScheme(DEEP_LINK_SCHEME, [host.execPath, resolve(script)], icon);
}
