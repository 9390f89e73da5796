import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  untracked,
} from '@angular/core';
import { FIELD_ERROR_MESSAGES, fromPageIndices, parsePageNumbers, toPageIndices } from '@orvend/workflow-utils';
import { StepFormState } from '../step-form-state';
import type { OptionCard } from './option-cards.component';
import { OptionCardsComponent } from './option-cards.component';
import { SettingsFieldComponent } from './settings-field.component';
import { TextBoxComponent } from './text-box.component';

/** Chooses all pages of a document or a typed selection. Reads and writes the draft of the settings window. */
@Component({
  selector: 'orvend-pages-field',
  template: `
    <orvend-settings-field [label]="label()" [error]="state.errorFor(name())">
      <orvend-option-cards [name]="name()" [options]="cards()" [value]="choice()" (valueChange)="choose($event)">
        <orvend-text-box
          [label]="label()"
          [placeholder]="'e.g. ' + example()"
          [value]="text()"
          (valueChange)="type($event)"
        />
      </orvend-option-cards>
    </orvend-settings-field>
  `,
  imports: [OptionCardsComponent, SettingsFieldComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PagesFieldComponent {
  readonly name = input.required<string>();
  /** How the pages are stored: as a list that counts from 0, or as the typed text. */
  readonly mode = input<'indices' | 'expression'>('indices');
  readonly example = input.required<string>();
  readonly label = input('Pages');

  protected readonly state = inject(StepFormState);

  private readonly stored = computed(() => this.state.value(this.name()));
  private readonly typed = linkedSignal<number, string | undefined>({
    source: this.state.seed,
    computation: () => undefined,
  });
  /** Emptying the box must not choose "All pages". */
  private readonly isHeld = linkedSignal({
    source: this.state.seed,
    computation: () => untracked(this.stored).trim() !== '',
  });

  protected readonly choice = computed(() => (this.isHeld() || this.stored().trim() ? 'specific' : 'all'));
  protected readonly text = computed(
    () => this.typed() ?? (this.mode() === 'indices' ? fromPageIndices(this.stored()) : this.stored()),
  );
  protected readonly cards = computed<readonly OptionCard[]>(() => [
    { value: 'all', title: 'All pages' },
    {
      value: 'specific',
      title: 'Specific pages',
      nested: true,
      ...(this.choice() === 'all' && { caption: `e.g. ${this.example()}` }),
    },
  ]);

  constructor() {
    effect(() => {
      // Reading `seed` runs this effect again for each step that the window is given.
      this.state.seed();
      // A text of commas names no page, and would be stored as all pages.
      const isMissing = this.choice() === 'specific' && /^[\s,]*$/.test(this.text());
      this.state.setRequiredError(this.name(), isMissing ? FIELD_ERROR_MESSAGES.pagesOrAllEmpty : undefined);
    });
  }

  protected choose(choice: string): void {
    if (choice === this.choice()) return;
    this.isHeld.set(choice === 'specific');
    if (choice === 'specific') return;
    this.typed.set(undefined);
    this.state.setLiveError(this.name());
    this.state.set(this.name(), '');
  }

  /** Text that can't be read leaves the last good pages in the draft. */
  protected type(text: string): void {
    this.typed.set(text);
    const { pages = [], error } = parsePageNumbers(text);
    this.state.setLiveError(this.name(), error);
    if (!error) this.state.set(this.name(), this.mode() === 'indices' ? toPageIndices(pages) : text.trim());
  }
}
