import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal } from '@angular/core';
import { faRotateOutline, faRotateRightOutline } from '@orvend/shared-utils';
import { FIELD_ERROR_MESSAGES, parsePageNumbers } from '@orvend/workflow-utils';
import type { IconTile } from '../fields/icon-tiles.component';
import { IconTilesComponent } from '../fields/icon-tiles.component';
import type { OptionCard } from '../fields/option-cards.component';
import { OptionCardsComponent } from '../fields/option-cards.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { TextBoxComponent } from '../fields/text-box.component';
import { StepFormState } from '../step-form-state';

const PAGE = 'page_index';
const ALL_PAGES = '-1';

const TURNS: readonly IconTile[] = [
  { value: '90', title: '90° right', icon: faRotateRightOutline },
  { value: '180', title: '180°', icon: faRotateOutline },
  { value: '270', title: '90° left', icon: faRotateRightOutline, flip: true },
];

/** Chooses all pages or a single one, and the direction in which they turn. */
@Component({
  selector: 'orvend-rotate-form',
  template: `
    <orvend-settings-field label="Pages" [error]="state.errorFor(page)">
      <orvend-option-cards [name]="page" [options]="cards()" [value]="choice()" (valueChange)="choose($event)">
        <orvend-text-box label="Page number" placeholder="e.g. 1" [value]="text()" (valueChange)="type($event)" />
      </orvend-option-cards>
    </orvend-settings-field>
    <orvend-settings-field label="Rotate by">
      <orvend-icon-tiles
        name="amount"
        ariaLabel="Rotate by"
        [tiles]="turns"
        [value]="state.value('amount') || '90'"
        (valueChange)="state.set('amount', $event)"
      />
    </orvend-settings-field>
  `,
  styleUrl: './settings-form.scss',
  imports: [IconTilesComponent, OptionCardsComponent, SettingsFieldComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RotateFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly page = PAGE;
  protected readonly turns = TURNS;

  /** A missing value means all pages. An empty one means "One page" without a page number yet. */
  private readonly stored = computed(() => (this.state.values()[PAGE] ?? ALL_PAGES).trim());
  private readonly typed = linkedSignal({ source: this.state.seed, computation: () => '' });

  protected readonly choice = computed(() => (this.stored() === ALL_PAGES ? 'all' : 'one'));
  protected readonly text = computed(
    () => this.typed() || (/^\d+$/.test(this.stored()) ? `${Number(this.stored()) + 1}` : ''),
  );
  protected readonly cards = computed<readonly OptionCard[]>(() => [
    { value: 'all', title: 'All pages' },
    {
      value: 'one',
      title: 'One page',
      nested: true,
      ...(this.choice() === 'all' && { caption: 'Page number, e.g. 1' }),
    },
  ]);

  protected choose(choice: string): void {
    // A click beside the text box in the chosen card chooses the card again, and must not empty the box.
    if (choice === 'one' && this.choice() === 'one') return;
    this.state.setLiveError(PAGE);
    this.typed.set('');
    this.state.set(PAGE, choice === 'all' ? ALL_PAGES : '');
  }

  /** Anything but one page leaves the last good one in the draft. */
  protected type(text: string): void {
    this.typed.set(text);
    const page = readPage(text.trim());
    this.state.setLiveError(PAGE, page === undefined ? FIELD_ERROR_MESSAGES.onePageEmpty : undefined);
    if (page !== undefined) this.state.set(PAGE, page);
  }
}

/** The page's stored form, which counts from 0; undefined for a list, a range or a word. */
function readPage(text: string): string | undefined {
  if (!text) return '';
  const page = /^\d+$/.test(text) ? parsePageNumbers(text).pages?.[0] : undefined;
  return page === undefined ? undefined : `${page - 1}`;
}
