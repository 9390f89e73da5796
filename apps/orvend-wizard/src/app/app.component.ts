/*
 * Starts the services that last as long as the window and passes events of the frame on to the
 * session, the assistant's host and the analytics. The constructor sets this going without waiting
 * for the start, so the frame is drawn while settings are still being read. The rest mostly looks
 * after the focus: when a page or the assistant's panel goes and takes the focus with it, a
 * remaining element receives it and screen readers are told.
 */
import { LiveAnnouncer } from '@angular/cdk/a11y';
import type { ElementRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  afterNextRender,
  afterRenderEffect,
  computed,
  inject,
  viewChild,
} from '@angular/core';
import { RouterOutlet } from '@angular/router';
import { AssistantStore } from '@orvend/assistant-data-access';
import { AssistantPanelComponent } from '@orvend/assistant-feature';
import type { AssistantFixOffer, AssistantProblemAction } from '@orvend/assistant-utils';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { NotificationStore, ThemeService } from '@orvend/core-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import {
  AppBannerComponent,
  AssistantFabComponent,
  NotificationOutletComponent,
  SidebarComponent,
} from '@orvend/shared-ui';
import type { WorkflowCreatedDetail } from '@orvend/shared-ui';
import { WORKFLOW_IMPORT_HANDLER } from '@orvend/shared-utils';
import { AssistantHostService } from './assistant-host.service';
import { keepDoubleClicksTogether } from './double-clicks';
import { pressOnceWhileHeld } from './held-keys';
import { SessionService } from './session.service';
import { StartUpService } from './start-up.service';
import { TopBannerService } from './top-banner/top-banner.service';

/** The whole window: the frame around every page, and the start of everything that lives as long as it. */
@Component({
  selector: 'orvend-root',
  templateUrl: './app.component.html',
  styleUrl: './app.component.scss',
  host: { '(document:focusin)': 'onFocusIn($event)' },
  imports: [
    AppBannerComponent,
    AssistantFabComponent,
    AssistantPanelComponent,
    NotificationOutletComponent,
    RouterOutlet,
    SidebarComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppComponent {
  private readonly analytics = inject(AnalyticsService);
  private readonly session = inject(SessionService);
  /**
   * Null when nobody provides a handler; a request to import then does nothing.
   */
  private readonly importWorkflow = inject(WORKFLOW_IMPORT_HANDLER, { optional: true });

  protected readonly settings = inject(SettingsStore).settings;
  protected readonly navigationEnabled = computed(() => this.settings().onboardingCompleted);
  protected readonly topBanner = inject(TopBannerService);
  protected readonly notifications = inject(NotificationStore);
  protected readonly assistant = inject(AssistantStore);
  protected readonly assistantHost = inject(AssistantHostService);

  private readonly injector = inject(Injector);
  private readonly announcer = inject(LiveAnnouncer);
  private readonly main = viewChild.required<ElementRef<HTMLElement>>('main');
  private readonly assistantButton = viewChild(AssistantFabComponent);
  /**
   * The state after the last render. Comparing with it finds the change from open to closed, so a
   * panel that was never open moves no focus.
   */
  private wasAssistantOpen = false;
  private lastFocused: EventTarget | null = null;

  constructor() {
    // Injected only to create it; nothing here uses the instance.
    inject(ThemeService);
    keepDoubleClicksTogether(document);
    pressOnceWhileHeld(document);
    void inject(StartUpService).run();
    // Runs after the render, when the panel has left the page and its button may be back, so the
    // focus can be judged and moved.
    afterRenderEffect(() => {
      const isOpen = this.assistant.isOpen();
      if (this.wasAssistantOpen && !isOpen) this.onAssistantClosed();
      this.wasAssistantOpen = isOpen;
    });
  }

  /** Screen readers on Linux say nothing of a button that takes over the focus from something that is gone. */
  protected onFocusIn({ target }: FocusEvent): void {
    // Has to be worked out before `lastFocused` is overwritten. For example, the panel's text
    // field is removed and the assistant's button gets the focus: the field is no longer
    // connected, so the button is announced.
    const isHeir = this.lastFocused instanceof Element && !this.lastFocused.isConnected;
    this.lastFocused = target;
    if (!isHeir || !(target instanceof HTMLButtonElement)) return;
    void this.announcer.announce(`${target.getAttribute('aria-label') ?? target.textContent.trim()}, button`);
  }

  /** The focus is lost with the page that had it; without this, Tab would start again at the top of the window. */
  protected onPageLeft(main: HTMLElement): void {
    // Browsers fall back to the body when the focused element is removed. A focus elsewhere, such
    // as on a link of the sidebar, is left alone.
    if (document.activeElement === document.body) main.focus();
    const tellPage = () => this.announcer.announce(`${main.querySelector('h1')?.textContent.trim() ?? ''}, page`);
    // The heading is read only after the next render, since the new page isn't in place when the
    // old one leaves. Outside the constructor, `afterNextRender` needs the injector passed to it.
    afterNextRender(() => void tellPage(), { injector: this.injector });
  }

  protected onTopBannerAction(action: string): void {
    void this.topBanner.act(action, () => void this.session.signIn());
  }

  protected onAssistantProblemAction(action: AssistantProblemAction): void {
    if (action === 'sign-in') void this.session.signIn();
  }

  protected onAssistantFix(fix: AssistantFixOffer): void {
    this.assistantHost.acceptFix(fix);
  }

  protected onImportRequested(): void {
    void this.importWorkflow?.();
  }

  protected onWorkflowCreated({ workflowId, librarySizeAfter, inheritedFolders }: WorkflowCreatedDetail): void {
    this.analytics.track(AnalyticsEventName.WorkflowCreated, {
      workflow_id: workflowId,
      library_size_after: librarySizeAfter,
      inherited_folders: inheritedFolders,
    });
  }

  /** The closed panel had the focus; the button that opens it again takes it over. */
  private onAssistantClosed(): void {
    // The button is missing when, for example, the builder isn't open; the main area then takes
    // the focus. If the person has already moved it elsewhere, it stays there.
    if (document.activeElement === document.body) (this.assistantButton() ?? this.main().nativeElement).focus();
  }
}
