/*
 * Lets the person type page numbers, stores them as indices, and shows a sentence about the
 * result. Typed text is parsed at each change: the error goes to the draft state, and readable
 * pages go into the draft. The box shows the typed text if there is some, and the stored pages
 * otherwise.
 */
import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFileLinesOutline } from '@orvend/shared-utils';
import { describePages, fromPageIndices, parsePageNumbers, toPageIndices } from '@orvend/workflow-utils';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { TextBoxComponent } from '../fields/text-box.component';
import { StepFormState } from '../step-form-state';

/**
 * The draft value and its error share this key, so reading and writing must both use it.
 */
const NAME = 'pageIndices';

/** Chooses the pages to delete, and says in words what that means for each document. */
@Component({
  selector: 'orvend-delete-pages-form',
  template: `
    <orvend-settings-field
      label="Pages to delete"
      help="Page numbers as they appear in the document, separated by commas. Use ranges like 3–5."
      [error]="state.errorFor(name)"
    >
      <orvend-text-box
        label="Pages to delete"
        placeholder="e.g. 1, 3–5"
        [value]="text()"
        (valueChange)="type($event)"
      />
    </orvend-settings-field>
    <!-- The paragraph keeps its height while it is empty, so that nothing moves while the pages are typed. -->
    <p class="result">
      @if (removed()) {
        <orvend-icon [icon]="fileIcon | faToSvgIcon" />
        {{ removed() }}
      }
    </p>
  `,
  styleUrl: './settings-form.scss',
  imports: [FaToSvgIconPipe, IconComponent, SettingsFieldComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DeletePagesFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly name = NAME;
  protected readonly fileIcon = faFileLinesOutline;

  /**
   * Starts empty again with each step, or the text typed for one step would cover the pages of the
   * next.
   */
  private readonly typed = linkedSignal({ source: this.state.seed, computation: () => '' });
  /**
   * Typed text goes first, so that the box isn't rewritten in the stored form while someone is
   * typing.
   */
  protected readonly text = computed(() => this.typed() || fromPageIndices(this.state.value(NAME)));
  /**
   * Follows the text in the box, not the draft: if parsing yields no pages, the sentence
   * disappears, even though the draft may still hold earlier ones.
   */
  protected readonly removed = computed(() => {
    const { pages = [] } = parsePageNumbers(this.text());
    if (pages.length === 0) return '';
    return `Removes ${pages.length === 1 ? 'page' : 'pages'} ${describePages(pages)} from each document`;
  });

  /** Text that can't be read leaves the last good pages in the draft. */
  protected type(text: string): void {
    this.typed.set(text);
    const { pages = [], error } = parsePageNumbers(text);
    this.state.setLiveError(NAME, error);
    // People count pages from 1 and the draft counts from 0, so a typed 1 is stored as 0.
    if (!error) this.state.set(NAME, toPageIndices(pages));
  }
}
