export interface FlagOptions {
  headless: boolean;
  /** Opens a debugging port on this machine, for tests only. */
  debuggingPort: boolean;
}

const ALWAYS = [
  // Otherwise a bar above the page warns the person of some of the flags below.
  '--test-type',
  // Otherwise the address of every link that the pointer crosses shows in the window's corner. Any id will do.
  '--force-app-mode',
  `--app-id=${'a'.repeat(32)}`,
  '--no-first-run',
  '--no-default-browser-check',
  // Otherwise Chromium asks for the password of the key store.
  '--password-store=basic',
  // Workflows run in the page, also while it is hidden; without these flags, a hidden page's timers run once a minute.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--disable-features=IntensiveWakeUpThrottling,CalculateNativeWinOcclusion,Translate',
  // The browser itself needs no network: the main process serves the page's files.
  '--host-resolver-rules=MAP * ~NOTFOUND',
  '--no-proxy-server',
  // The page's content policy doesn't cover WebRTC. This allows it only through a proxy, and there is none.
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-extensions',
  '--disable-breakpad',
  '--hide-crash-restore-bubble',
  '--deny-permission-prompts',
];

/** @param windowClass by which the desktop finds the entry that belongs to the window */
export function windowFlags(windowClass: string, options: FlagOptions): string[] {
  return [
    ...ALWAYS,
    `--class=${windowClass}`,
    ...rootFlags(),
    ...(options.headless ? ['--headless=new'] : []),
    ...(isOnX(options) ? ['--ozone-platform=x11'] : []),
    ...(options.debuggingPort ? ['--remote-debugging-port=0'] : []),
  ];
}

export const isRoot = (): boolean => process.getuid?.() === 0;

/** Chromium refuses to run as root unless its sandbox is off. Above web pages, a bar says that it is. */
export const rootFlags = (): string[] => (isRoot() ? ['--no-sandbox'] : []);

/** Preferred, since only under X can a minimised window be brought back by its own program. */
export const isOnX = ({ headless }: FlagOptions): boolean => !headless && Boolean(process.env['DISPLAY']);
