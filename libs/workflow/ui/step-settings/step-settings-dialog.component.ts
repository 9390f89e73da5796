import type { TemplateRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { MatDialogActions, MatDialogContent } from '@angular/material/dialog';
import type { ApiBlock, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { DialogHeaderComponent } from '@orvend/shared-ui';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { openOwnedDialog } from '../owned-dialog';
import { StepFormState } from './step-form-state';
import { StepSettingsFormComponent } from './step-settings-form.component';

export interface StepSettingsResult {
  /** The whole draft, changed or not. */
  readonly parameterValues: ParameterValues;
  /** Passed on unchanged, like `reviewMergeOrder`, since no control shows them. */
  readonly pauseForReview: boolean;
  readonly reviewMergeOrder: boolean;
}

/** The window's title. This is the place to rename a single window. */
export const settingsWindowTitle = ({ name }: Pick<ApiBlock, 'name'>) => name;

const LOCKED_REASON = 'The workflow is running. You can change its steps once it has finished.';

/** The first field to fill in or the option chosen there, or else Cancel. Never a "Remove" button. */
const FIRST_FOCUS =
  "mat-dialog-content :is(input:enabled:not([type=radio]), input:checked, button:enabled:not([aria-label^='Remove ']), [role=combobox][aria-disabled=false]), " +
  'mat-dialog-actions button';

const DATA_FILE = 'dataSourcePath';

/** Edits a draft of one step's settings. The host stores the draft and closes the window. */
@Component({
  selector: 'orvend-step-settings-dialog',
  templateUrl: './step-settings-dialog.component.html',
  styles: `
    .locked {
      flex: 1;
      color: var(--color-text-secondary);
      font: var(--font-line);
    }
  `,
  imports: [DialogHeaderComponent, MatDialogActions, MatDialogContent, StepSettingsFormComponent],
  providers: [StepFormState],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepSettingsDialogComponent {
  readonly step = input.required<WorkflowStep>();
  /** True during a run, when the settings can only be viewed. */
  readonly readonly = input(false);
  readonly dataPreview = input<DataSourcePreview>();
  /** The watermark as a data URL. */
  readonly imagePreview = input<string>();

  readonly saved = output<StepSettingsResult>();
  readonly cancelled = output();
  /** The parameter whose file is asked for; the chosen path comes back through `setValue`. */
  readonly fileBrowseRequested = output<string>();

  protected readonly state = inject(StepFormState);
  private readonly content = viewChild.required<TemplateRef<unknown>>('content');
  private readonly body = viewChild<string, ElementRef<HTMLElement>>('body', { read: ElementRef });
  private readonly injector = inject(Injector);

  protected readonly lockedReason = LOCKED_REASON;
  protected readonly title = computed(() => settingsWindowTitle(this.step().block));
  private readonly reviews = computed(() => {
    const { pauseForReview = false, reviewMergeOrder = false } = this.step();
    return { pauseForReview, reviewMergeOrder };
  });
  protected readonly draft = computed<WorkflowStep>(() => ({
    ...this.step(),
    ...this.reviews(),
    parameterValues: this.state.values(),
  }));
  protected readonly errors = computed(
    () => new Map([...(this.state.showRequired() ? this.state.missing() : []), ...this.state.liveErrors()]),
  );

  constructor() {
    this.state.onBrowse = (parameterName) => this.fileBrowseRequested.emit(parameterName);
    effect(() => {
      const { block, parameterValues } = this.step();
      untracked(() => this.state.start(block, parameterValues));
    });
    // Apart from the effect that starts the draft: previews arrive later, when the person may have typed already.
    effect(() => {
      const dataFile = this.step().parameterValues[DATA_FILE] ?? '';
      // Another file is only read once it is saved. Until then nothing is known of its columns.
      this.state.dataPreview.set(this.state.value(DATA_FILE) === dataFile ? this.dataPreview() : undefined);
    });
    effect(() => this.state.imagePreview.set(this.imagePreview()));

    const dialog = openOwnedDialog(this.content, { autoFocus: FIRST_FOCUS }, () => this.cancelled.emit());
    effect(() => dialog()?.updateSize(this.step().block.id === 'extract-pii' ? '620px' : '560px'));
  }

  /** Called by the host, for example with the path of the chosen file. */
  setValue(name: string, value: string): void {
    this.state.set(name, value);
  }

  protected save(): void {
    if (this.readonly()) return;
    this.state.showRequired.set(true);
    if (this.state.hasLiveError() || this.state.missing().size > 0) {
      afterNextRender(() => this.goToError(), { injector: this.injector });
      return;
    }
    this.saved.emit({ parameterValues: this.state.values(), ...this.reviews() });
  }

  /** Some boxes need the key themselves, and so does an input method that composes a word. */
  protected saveFromBox(event: Event): void {
    const isTyped = event.target instanceof HTMLInputElement && event.target.matches('.box');
    if (!isTyped || event.defaultPrevented || (event instanceof KeyboardEvent && event.isComposing)) return;
    // The key would also press what has the focus once the window has closed.
    event.preventDefault();
    this.save();
  }

  /** Moves the focus to the first error, which may be out of sight in a long form. */
  private goToError(): void {
    const field = this.body()?.nativeElement.querySelector('.field.wrong');
    field?.querySelector<HTMLElement>('[aria-invalid], button')?.focus({ preventScroll: true });
    field?.scrollIntoView({ block: 'nearest' });
  }
}
