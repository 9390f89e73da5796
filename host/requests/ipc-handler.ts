/*
 * Routes what the page sends to the handler registered for its kind. `registerHandlers` lets each
 * group of handlers enter itself through `handle` and `on`, and then makes this object the
 * receiver of the windows' traffic. From then on `request` and `message` check the sender first
 * and look up the kind second. Handlers reply through the returned promise or push to the page
 * unasked.
 */
import type { BridgePushes, MessageKind, PushKind, RequestKind } from '@orvend/bridge-contract';
import type { AppWindow, Desktop } from '@orvend/platform-desktop';
import type { AuthManager } from '../auth';
import type { ApiProxy, LlmClient } from '../cloud';
import type { Drives } from '../files/drives';
import type { FolderWatcherService } from '../folder-watcher';
import type { LocalPdfEngine } from '../local-engine';
import type { PathGuard } from '../files/path-guard';
import { pushTo } from '../window/push';
import type { MessageHandler, RequestHandler, RequestRegistry } from './request-registry';
import { registerAnalyticsHandlers } from './analytics-requests';
import { registerAppHandlers } from './app-requests';
import { registerLlmHandlers } from './assistant-requests';
import { registerAuthHandlers } from './auth-requests';
import { registerApiHandlers } from './cloud-requests';
import { registerDiagnosticsHandlers } from './diagnostics-requests';
import { registerDialogHandlers } from './dialog-requests';
import { registerPathHandlers } from './path-requests';
import { registerLocalEngineHandlers } from './local-engine-requests';
import { registerLogHandlers } from './log-requests';
import { registerNotificationHandlers } from './notification-requests';
import { registerSettingsHandlers } from './settings-requests';
import { registerShellHandlers } from './shell-requests';
import { registerWatchHandlers } from './watch-requests';
import type { SettingsStore } from '../settings-store';
import type { PageTraffic, WindowManager } from '../window/window-manager';

/** Answers requests and messages of the main window's page; those of any other page are refused. */
export class IpcHandler implements RequestRegistry, PageTraffic {
  /**
   * Keyed by plain strings, since the kind that arrives is not checked against the contract
   * beforehand.
   */
  readonly #requests = new Map<string, RequestHandler<RequestKind>>();
  readonly #messages = new Map<string, MessageHandler>();
  /**
   * Null until the page reports a valid step; the analytics handlers set it through the callback
   * below.
   */
  #lastOnboardingStepIndex: number | null = null;

  constructor(
    private readonly settings: SettingsStore,
    private readonly api: ApiProxy,
    private readonly auth: AuthManager,
    private readonly llm: LlmClient,
    private readonly windows: WindowManager,
    private readonly guard: PathGuard,
    private readonly drives: Drives,
    private readonly watcher: FolderWatcherService,
    private readonly engine: LocalPdfEngine,
    private readonly desktop: Desktop,
  ) {}

  /** The setup wizard's step that the page showed last in this launch. */
  get lastOnboardingStepIndex(): number | null {
    return this.#lastOnboardingStepIndex;
  }

  /** Called once, before the window exists. */
  registerHandlers(): void {
    const dataFolder = this.desktop.dataDir();
    // Looks up the main window at each push, so that a window created later is reached as well.
    const push = <Kind extends PushKind>(kind: Kind, payload: BridgePushes[Kind]): void =>
      pushTo(this.windows.getMainWindow(), kind, payload);

    registerSettingsHandlers(this, this.settings, this.api, this.guard);
    registerApiHandlers(this, this.api);
    // Subscribes to sign-in changes before the other services do, so that the page learns of each change first.
    registerAuthHandlers(this, this.auth, this.api, push);
    registerLlmHandlers(this, this.llm);
    registerDialogHandlers(this, this.desktop, this.guard, this.drives);
    registerPathHandlers(this, this.guard, this.drives.looks, dataFolder, this.settings);
    registerShellHandlers(this, this.desktop, this.guard, this.drives.looks);
    registerLogHandlers(this, dataFolder, this.windows.pageFolder);
    registerAnalyticsHandlers(this, (stepIndex) => {
      this.#lastOnboardingStepIndex = stepIndex;
    });
    registerDiagnosticsHandlers(this, this.desktop, this.settings, this.engine);
    registerAppHandlers(this, this.desktop, push);
    registerWatchHandlers(this, this.watcher, this.windows, this.settings);
    registerNotificationHandlers(this, this.desktop, this.windows, this.settings);
    registerLocalEngineHandlers(this, this.engine, push, this.drives.looks);
    // Comes last, so that no request arrives while handlers are still being entered.
    this.windows.setTraffic(this);
  }

  handle<Kind extends RequestKind>(kind: Kind, handler: RequestHandler<Kind>): void {
    // A later handler for the same kind replaces the earlier one, which makes a repeated
    // registration harmless.
    this.#requests.set(kind, handler);
  }

  on(kind: MessageKind, handler: MessageHandler): void {
    this.#messages.set(kind, handler);
  }

  /**
   * Every refusal reaches the caller as a rejected promise, as does an error of the handler,
   * whether it throws at once or later. The handler also gets the sender, so that it can push to
   * the page that asked.
   */
  async request(from: AppWindow, kind: string, argument: unknown): Promise<unknown> {
    if (!this.#isTrustedSender(from)) throw new Error('Untrusted IPC sender');
    const handler = this.#requests.get(kind);
    if (!handler) throw new Error(`Invalid invoke channel: ${kind}`);
    return await handler(argument, from);
  }

  /**
   * Nobody waits for an answer here, so a message from a wrong sender or of an unknown kind is
   * dropped silently.
   */
  message(from: AppWindow, kind: string, argument: unknown): void {
    if (this.#isTrustedSender(from)) this.#messages.get(kind)?.(argument, from);
  }

  /** Also checks the address, since the main window may show another page than the application's. */
  #isTrustedSender(from: AppWindow): boolean {
    // The order matters: the address is read only from a window that is the main one and still
    // exists. Without a main window the first comparison fails for every sender.
    return from === this.windows.getMainWindow() && !from.destroyed && this.windows.isOwnPage(from.address);
  }
}
