import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFolderOpen } from '@orvend/shared-utils';
import { SettingsFieldComponent } from '../../fields/settings-field.component';
import { ParameterLabelComponent } from './parameter-label.component';

/** Shows the path of a file and asks the host to let the person choose another; the host sets the new value. */
@Component({
  selector: 'orvend-file-picker-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <div class="beside">
      <input
        class="box"
        readonly
        placeholder="No file selected"
        [value]="value()"
        [title]="value()"
        [attr.aria-label]="parameter().label"
        [attr.aria-description]="field?.error() || field?.help() || null"
      />
      <button
        type="button"
        class="button"
        [attr.aria-label]="'Browse for ' + parameter().label"
        (click)="browseRequested.emit()"
      >
        <orvend-icon class="small" [icon]="browseIcon | faToSvgIcon" />
        Browse
      </button>
    </div>
  `,
  styles: `
    .beside {
      display: flex;
      gap: var(--space-2);
    }
    .box {
      flex: 1;
      min-width: 0;
      text-overflow: ellipsis;
    }
  `,
  imports: [FaToSvgIconPipe, IconComponent, ParameterLabelComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FilePickerParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly valueChange = output<string>();
  readonly browseRequested = output();

  protected readonly field = inject(SettingsFieldComponent, { optional: true });
  protected readonly browseIcon = faFolderOpen;
}
