/*
 * Draws one card for a group of documents that share a reason: a header with tone, icon, title and
 * count, and below it the file list. Everything shown is computed from the `group` input, so a new
 * group redraws the whole card. The component carries out no fix itself; a press on the button is
 * passed to the parent through `action`.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { RunFailureGroup, RunProblemFile } from '@orvend/core-utils';
import { currentBlockName } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCircleInfo, faCircleXmark, faTriangleExclamation } from '@orvend/shared-utils';
import { FileListComponent } from './file-list.component';

/**
 * The keys `failed` and `skipped` must match the values of a group's `outcome`, because `look`
 * uses that value as the index.
 */
const LOOKS = {
  failed: { tone: 'error', icon: faCircleXmark },
  skipped: { tone: 'warning', icon: faTriangleExclamation },
  informational: { tone: 'neutral', icon: faCircleInfo },
};

/** The documents of a run that share a reason, and what there is to do about it. */
@Component({
  selector: 'orvend-failure-group',
  template: `
    <header [attr.data-tone]="look().tone">
      <orvend-icon class="large" [icon]="look().icon | faToSvgIcon" />
      <span class="words">
        <b class="name">{{ group().title }}</b> · {{ count() }}
        @if (group().serviceSentence; as sentence) {
          <span class="sentence" dir="auto">{{ sentence }}</span>
        }
      </span>
      @if (group().actionLabel; as label) {
        <button
          type="button"
          class="button small"
          [attr.aria-description]="[group().title, group().serviceSentence].join('. ')"
          [disabled]="disabled()"
          (click)="action.emit()"
        >
          {{ label }}
        </button>
      }
    </header>
    <orvend-file-list [files]="files()" />
  `,
  styles: `
    :host {
      display: block;
    }
    header {
      display: flex;
      align-items: center;
      gap: 18px;
      min-height: 46px;
      padding: 8px 15px 8px 21px;
      border-bottom: 1px solid var(--color-border);
    }
    header > .icon {
      color: var(--tone);
    }
    .words {
      color: var(--color-text-secondary);
    }
    .name {
      color: var(--color-text);
    }
    .sentence {
      display: block;
      overflow-wrap: anywhere;
    }
  `,
  host: { class: 'card' },
  imports: [FaToSvgIconPipe, FileListComponent, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FailureGroupComponent {
  readonly group = input.required<RunFailureGroup>();
  /** The run had more problems than it has room for, and nobody knows which of them belong here. */
  readonly isListCut = input(false);
  /** Its fix can't be carried out. */
  readonly disabled = input(false);
  /**
   * Carries no value, so the parent has to know which group it bound the handler to. The button
   * exists only for a group with an `actionLabel`.
   */
  readonly action = output();

  /**
   * `informational` wins over the outcome: a skipped group that is informational gets the neutral
   * tone, not the warning.
   */
  protected readonly look = computed(() => LOOKS[this.group().informational ? 'informational' : this.group().outcome]);
  /**
   * Three files give "3 files", or "3 files listed" when the list is cut, since the true number
   * may be higher.
   */
  protected readonly count = computed(() => {
    const { length } = this.group().files;
    return `${length} ${length === 1 ? 'file' : 'files'}${this.isListCut() ? ' listed' : ''}`;
  });
  protected readonly files = computed(() =>
    this.group().files.map((file) => ({ name: file.fileName, note: stepOf(file) })),
  );
}

function stepOf({ stepIndex, stepName }: RunProblemFile): string {
  // Compared with undefined because 0 is a valid index: the first step has index 0 and reads "Step
  // 1". The empty text makes the file list leave the note out.
  if (stepIndex === undefined) return '';
  return stepName ? `Step ${stepIndex + 1} · ${currentBlockName(stepName)}` : `Step ${stepIndex + 1}`;
}
