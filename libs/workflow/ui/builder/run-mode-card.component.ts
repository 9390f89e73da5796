/*
 * Shows how a workflow starts, with a button for each mode and a line that says what to expect.
 * The mode belongs to the parent: a press only emits the wanted mode, and the card changes once
 * `runMode` comes back with it. Watching is likewise only displayed here, through two inputs that
 * shape the line.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { IconComponent } from '@orvend/shared-ui';
import type { WorkflowMode } from '@orvend/shared-utils';
import { FaToSvgIconPipe, faPlayOutline } from '@orvend/shared-utils';

/**
 * The buttons appear in this order. `mode` is also the key by which the template tracks them, so
 * it has to be unique.
 */
const MODES: readonly { readonly mode: WorkflowMode; readonly label: string; readonly tooltip: string }[] = [
  {
    mode: 'manual',
    label: 'Manual',
    tooltip: 'Manual: runs only when you click Run workflow, on the files in the documents folder.',
  },
  {
    mode: 'auto',
    label: 'Automatic',
    tooltip: 'Automatic: runs by itself on new files that land in the documents folder, while the app is open.',
  },
];

/**
 * Shown as the tooltip of the line only while watching is paused; otherwise the tooltip's text is
 * empty.
 */
const PAUSED_REASON =
  "Watching is paused — this workflow has steps that require the Ostrel cloud and can't run in Local only mode. " +
  'It resumes automatically when you switch to Hybrid or Online only.';

/** Chooses whether the person or new files start the workflow. Choosing "Automatic" doesn't switch watching on yet. */
@Component({
  selector: 'orvend-run-mode-card',
  template: `
    <div class="row">
      <span class="tile"><orvend-icon [icon]="icon | faToSvgIcon" /></span>
      <div class="words">
        <div class="name">{{ runMode() === 'auto' ? 'When new files arrive' : 'When I click Run' }}</div>
        <div class="line" [matTooltip]="watchPaused() ? pausedReason : ''">{{ line() }}</div>
      </div>
      <div class="segments">
        @for (choice of modes; track choice.mode) {
          <button
            type="button"
            matTooltipPosition="above"
            [attr.aria-pressed]="choice.mode === runMode()"
            [disabled]="readonly()"
            [matTooltip]="choice.tooltip"
            (click)="onMode(choice.mode)"
          >
            {{ choice.label }}
          </button>
        }
      </div>
    </div>
  `,
  styleUrl: './run-mode-card.component.scss',
  host: { class: 'card' },
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RunModeCardComponent {
  readonly runMode = input.required<WorkflowMode>();
  /**
   * Matters only in automatic mode while watching isn't paused, as `line` tests the other two
   * cases first.
   */
  readonly watchEnabled = input(false);
  /**
   * Changes the line and its tooltip, but leaves the mode buttons usable.
   */
  readonly watchPaused = input(false);
  /**
   * Disables both mode buttons; the line keeps following the other inputs.
   */
  readonly readonly = input(false);
  readonly runModeChanged = output<WorkflowMode>();

  protected readonly icon = faPlayOutline;
  protected readonly modes = MODES;
  protected readonly pausedReason = PAUSED_REASON;
  /**
   * The order of the tests sets which message wins. A pause comes before the mode, so even a
   * manual workflow shows it if `watchPaused` is set. Automatic mode with watching off gives
   * "Nothing runs until you switch it on at the top".
   */
  protected readonly line = computed(() => {
    if (this.watchPaused()) return 'Watching is paused in Local only mode';
    if (this.runMode() === 'manual') return 'Runs once on the files in the folder';
    return this.watchEnabled()
      ? 'Runs by itself on files added to the folder while the app is open'
      : 'Nothing runs until you switch it on at the top';
  });

  protected onMode(mode: WorkflowMode): void {
    // The button of the current mode stays enabled, so a second press on it must not be reported
    // as a change.
    if (mode !== this.runMode()) this.runModeChanged.emit(mode);
  }
}
