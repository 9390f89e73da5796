/*
 * Shows one of two states, decided by `path`: a tile with the file's name and a Change button, or
 * a single button that invites the person to choose a file. Both buttons raise the same `browsed`
 * event and do nothing else. The parent has to find the file and pass its path back in, which then
 * switches the state.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { getFileName } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import type { IconDefinition } from '@orvend/shared-utils';
import { FaToSvgIconPipe } from '@orvend/shared-utils';

/** Chooses a file that a step needs, and shows its name. */
@Component({
  selector: 'orvend-file-choice',
  template: `
    @if (path()) {
      <div class="file">
        <span class="tile"><orvend-icon [icon]="icon() | faToSvgIcon" /></span>
        <div class="words">
          <p class="name cut" [title]="path()">{{ fileName() }}</p>
          @if (about()) {
            <p class="line">{{ about() }}</p>
          }
        </div>
        <button type="button" class="button small" (click)="browsed.emit()">Change</button>
      </div>
    } @else {
      <button type="button" class="button" (click)="browsed.emit()">
        <orvend-icon [icon]="icon() | faToSvgIcon" />
        {{ invitation() }}
      </button>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    .file {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      padding: 7px 9px 7px 7px;
      border: 1px solid var(--color-border);
      border-radius: var(--radius-lg);
    }
    .line {
      margin: 0;
    }
  `,
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FileChoiceComponent {
  /**
   * An empty string means that no file is chosen. Otherwise the whole path is the tooltip of the
   * shortened name.
   */
  readonly path = input.required<string>();
  readonly icon = input.required<IconDefinition>();
  /** The button's label while no file is chosen. */
  readonly invitation = input.required<string>();
  /** A line under the file's name. */
  readonly about = input('');
  /**
   * Carries no path, because the choice is still to be made when it is raised.
   */
  readonly browsed = output();

  protected readonly fileName = computed(() => getFileName(this.path()));
}
