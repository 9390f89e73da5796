import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCircleExclamationOutline } from '@orvend/shared-utils';

let nextId = 0;

/** A control with its label above it, and below it help, or the error in its place. */
@Component({
  selector: 'orvend-settings-field',
  template: `
    @if (label()) {
      <label class="label" [id]="labelId" [attr.for]="for() || null">{{ label() }}</label>
    }
    <ng-content />
    @if (error()) {
      <span class="help" role="alert" [attr.data-help]="help()">
        <orvend-icon class="small" [icon]="errorIcon | faToSvgIcon" />
        <span class="lines">{{ error() }}</span>
      </span>
    } @else if (help() || error() !== undefined) {
      <span class="help"
        ><span class="lines">{{ help() }}</span></span
      >
    }
  `,
  styles: `
    /* A field without a help text keeps the same distance to the next one. */
    :host:not(:has(> .help), :last-child) {
      margin-bottom: var(--space-2);
    }
    .help {
      overflow-wrap: anywhere;
      text-wrap: balance;
    }
    /* Long errors and texts with hundreds of columns are cut, so that the window keeps its size. */
    .lines {
      display: -webkit-box;
      overflow: hidden;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 4;
    }
    /* An error takes at least the height of the help text that it replaces, or the window would jump while typing. */
    [data-help]::after {
      flex: none;
      width: 100%;
      max-height: 4lh;
      overflow: hidden;
      margin-left: -100%;
      visibility: hidden;
      content: attr(data-help);
    }
    /* In a list of fields the label stands before the control, and a button after it. */
    :host(.inline) {
      display: grid;
      grid-template-columns: 52px 1fr 22px;
      align-items: center;
      column-gap: var(--space-2);
    }
    :host(.inline) > .label {
      margin: 0;
    }
    :host(.inline) > .help {
      grid-column: 2 / -1;
    }
  `,
  host: { class: 'field', '[class.wrong]': '!!error()' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsFieldComponent {
  readonly label = input('');
  readonly help = input('');
  /** If this is bound, even to "", room for one line stays reserved, so that an error moves nothing. */
  readonly error = input<string>();
  /** Id of the control that the label belongs to. */
  readonly for = input('');

  /** For `aria-labelledby` of the control. */
  readonly labelId = `orvend-field-${++nextId}`;
  protected readonly errorIcon = faCircleExclamationOutline;
}
