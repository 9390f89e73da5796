/*
 * Offers an export of diagnostics and shows the app's version. `DiagnosticsService` answers with a
 * sentence for success, cancelling and failure alike, so the press handler needs no error path and
 * only decides whether the sentence is still wanted.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { DiagnosticsService } from '@orvend/settings-data-access';
import { FormRowComponent, SectionComponent } from '@orvend/shared-ui';

/**
 * Keyed by Node's platform names. A platform that is not listed is shown under its raw name.
 */
const PLATFORM_LABELS: Readonly<Record<string, string>> = { darwin: 'macOS', win32: 'Windows', linux: 'Linux' };

@Component({
  selector: 'orvend-help-section',
  template: `
    <orvend-section heading="Help">
      <div class="card">
        <orvend-form-row
          label="Export diagnostics for support"
          hint="Saves a file with the app’s logs to send to Ostrel support."
        >
          <p class="line message" rowDetail role="status">{{ diagnosticsMessage() }}</p>
          <button type="button" class="button" (click)="onExportDiagnostics()">Export…</button>
        </orvend-form-row>
        <orvend-form-row label="Version" [hint]="version()" />
      </div>
    </orvend-section>
  `,
  styles: `
    /* The paragraph stays in the page while it is empty, so that screen readers announce its text. */
    p:empty {
      margin: 0;
    }
  `,
  imports: [FormRowComponent, SectionComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HelpSectionComponent {
  private readonly bridge = inject(BridgeService);
  private readonly diagnostics = inject(DiagnosticsService);

  protected readonly diagnosticsMessage = signal('');
  /**
   * The number of the latest press. The template doesn't read it, so it need not be a signal.
   */
  private lastExport = 0;

  /**
   * For version 1.2.3 on `darwin` this gives "Ostrel Orvend 1.2.3 · macOS".
   */
  protected readonly version = computed(() => {
    const platform = PLATFORM_LABELS[this.bridge.platform] ?? this.bridge.platform;
    return `Ostrel Orvend ${this.bridge.version()} · ${platform}`;
  });

  protected async onExportDiagnostics(): Promise<void> {
    // The first press takes 1 and a second one 2. When the first export then answers, 1 no longer
    // equals `lastExport` and its sentence is dropped.
    const current = ++this.lastExport;
    // Otherwise the outcome of the last export would stand there while the new one is running.
    this.diagnosticsMessage.set('');
    const outcome = await this.diagnostics.export();
    // A second press opens the dialog anew, which cancels the first.
    if (current === this.lastExport) this.diagnosticsMessage.set(outcome);
  }
}
