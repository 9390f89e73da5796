/*
 * Draws a plain list of file names, with an optional note beside a name. It keeps no state and
 * takes its rows ready-made from the parent, as the failure group does with its step notes. Long
 * names and notes carry their full text as a tooltip.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFileLinesOutline } from '@orvend/shared-utils';

export interface ListedFile {
  readonly name: string;
  /**
   * An empty text counts as no note, because the template tests it for truth.
   */
  readonly note?: string;
}

/** Documents by name, in a card. */
@Component({
  selector: 'orvend-file-list',
  template: `
    <ul>
      @for (file of files(); track $index) {
        <li>
          <orvend-icon [icon]="icon | faToSvgIcon" />
          <span class="cut" [title]="file.name">{{ file.name }}</span>
          @if (file.note) {
            <small [title]="file.note">{{ file.note }}</small>
          }
        </li>
      }
    </ul>
  `,
  styles: `
    :host {
      display: block;
    }
    ul {
      padding: 5px 0;
    }
    li {
      display: flex;
      align-items: center;
      gap: 20px;
      height: 28px;
      padding: 0 15px 0 23px;
      font: var(--font-line);
    }
    .icon {
      color: var(--color-text-tertiary);
    }
    .cut {
      flex: 1;
      min-width: 0;
    }
    small {
      max-width: 60%;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
      color: var(--color-text-secondary);
      font: inherit;
    }
  `,
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FileListComponent {
  /**
   * Rows are tracked by position, so two files of the same name may stand in one list.
   */
  readonly files = input.required<readonly ListedFile[]>();

  protected readonly icon = faFileLinesOutline;
}
