/*
 * Edits two passwords and the list of permissions that readers get. The password fields are bound
 * by setting name, while the checkboxes are computed from the comma list `permissions` in
 * `StepFormState`. A click runs `toggle`, which writes a new list to the state, and the checkboxes
 * follow from there. `whyAllAllowed` compares the same settings to explain when the boxes have no
 * effect.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { VariableTextFieldComponent } from '../fields/variable-text-field.component';
import { readCommaList } from '../parameter-values';
import { StepFormState } from '../step-form-state';

/** Simpler labels than those of the catalogue, by permission. */
const PERMISSION_LABELS: ReadonlyMap<string, string> = new Map([
  ['print', 'Print'],
  ['modify', 'Edit'],
  ['copy', 'Copy text and images'],
  ['annotate', 'Add comments'],
  ['form', 'Fill forms and sign'],
  ['assemble', 'Reorder pages'],
  ['print-hq', 'Print high quality'],
]);

const ALL_ALLOWED = 'Without a password for permissions, everyone who opens the file can do all of this.';
const SAME_PASSWORD = 'With the same password for both, everyone who opens the file can do all of this.';

/** Sets the passwords of the files, and what readers may do with them. */
@Component({
  selector: 'orvend-protect-form',
  template: `
    <orvend-settings-note>After this step, other steps can’t change the files, so put it last.</orvend-settings-note>
    <orvend-variable-text-field
      name="userPassword"
      label="Password to open"
      [masked]="true"
      [help]="
        hasColumns()
          ? 'Optional. People need it to open the file. Use { } to take it from a column when each file has its own.'
          : 'Optional. People need it to open the file.'
      "
    />
    <orvend-variable-text-field
      name="ownerPassword"
      label="Password for permissions"
      [masked]="true"
      [help]="
        hasColumns()
          ? 'Needed for the permissions below. Use { } to take it from a column.'
          : 'Needed for the permissions below.'
      "
    />
    <orvend-settings-field label="What people can do without it" [help]="whyAllAllowed()">
      <div class="permissions" role="group" aria-label="What people can do without it">
        @for (permission of permissions(); track permission.value) {
          <label class="tick">
            <input class="check" type="checkbox" [checked]="permission.isAllowed" (change)="toggle(permission.value)" />
            {{ permission.label }}
          </label>
        }
      </div>
    </orvend-settings-field>
  `,
  styleUrl: './settings-form.scss',
  styles: `
    .permissions {
      display: grid;
      grid-template-columns: 1fr 1fr;
    }
  `,
  imports: [SettingsFieldComponent, SettingsNoteComponent, VariableTextFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProtectFormComponent {
  private readonly state = inject(StepFormState);

  protected readonly hasColumns = computed(() => this.state.columns().length > 0);
  /**
   * Built from the options of the state, so a stored value without an option, such as `fax`, gets
   * no checkbox but stays in the stored string until something is toggled.
   */
  protected readonly permissions = computed(() => {
    const allowed = readCommaList(this.state.value('permissions'));
    return this.state.optionsOf('permissions').map(({ value, label }) => ({
      value,
      label: PERMISSION_LABELS.get(value) ?? label,
      isAllowed: allowed.includes(value),
    }));
  });

  /** What isn't ticked looks forbidden, but only a password for permissions can forbid, and only others than its own. */
  protected readonly whyAllAllowed = computed(() => {
    const toOpen = this.state.value('userPassword');
    const forPermissions = this.state.value('ownerPassword');
    // Comes first, so that two empty passwords don't count as the same password.
    if (!toOpen) return '';
    if (toOpen === forPermissions) return SAME_PASSWORD;
    // With permissions ticked but no password for them, no hint is shown here: Save reports that
    // case as an error. The hint is left for an empty list, where Save goes through.
    return forPermissions || this.state.value('permissions') ? '' : ALL_ALLOWED;
  });

  /** Stores them in the order in which they are shown. */
  protected toggle(permission: string): void {
    // Keeps what is allowed, except that the clicked permission is turned round. With `print`
    // allowed, a click on `modify` keeps `print` (true against false) and adds `modify` (false
    // against true), while `copy` stays out (false against false). A click on `print` drops it
    // (true against true).
    const allowed = this.permissions().filter(({ value, isAllowed }) => isAllowed !== (value === permission));
    // Replaces the whole string, so stored values without a checkbox are dropped here. With
    // nothing left it becomes empty, which means no permission.
    this.state.set('permissions', allowed.map(({ value }) => value).join(','));
  }
}
