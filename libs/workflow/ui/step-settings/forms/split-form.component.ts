import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  linkedSignal,
  untracked,
  viewChildren,
} from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faPlus, faTrashCan } from '@orvend/shared-utils';
import {
  FIELD_ERROR_MESSAGES,
  fromSplitRanges,
  parsePageNumbers,
  stepFieldErrors,
  toSplitRanges,
} from '@orvend/workflow-utils';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { TextBoxComponent } from '../fields/text-box.component';
import { StepFormState } from '../step-form-state';

const NAME = 'pageIndices';

/** Chooses how a document is split: each row holds the pages of one new file. */
@Component({
  selector: 'orvend-split-form',
  templateUrl: './split-form.component.html',
  styleUrls: ['./settings-form.scss', './split-form.component.scss'],
  imports: [FaToSvgIconPipe, IconComponent, SettingsFieldComponent, SettingsNoteComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SplitFormComponent {
  protected readonly state = inject(StepFormState);
  private readonly injector = inject(Injector);
  private readonly boxes = viewChildren<TextBoxComponent, ElementRef<HTMLElement>>(TextBoxComponent, {
    read: ElementRef,
  });
  protected readonly binIcon = faTrashCan;
  protected readonly plusIcon = faPlus;

  private readonly typed = linkedSignal<number, readonly string[]>({ source: this.state.seed, computation: () => [] });
  protected readonly rows = computed(() => {
    const rows = this.typed().length > 0 ? this.typed() : fromSplitRanges(this.state.value(NAME));
    return rows.length > 0 ? rows : [''];
  });

  constructor() {
    effect(() => {
      // Reading `seed` runs this effect again for each step that the window is given.
      this.state.seed();
      // Checks the stored text, since a row doesn't show the parts of it that are invalid.
      const files = untracked(() => this.state.value(NAME))
        .split('|')
        .filter((file) => file.trim() !== '');
      (files.length > 0 ? files : ['']).forEach((file, row) => {
        const error = stepFieldErrors({ id: 'split-pdf' }, { [NAME]: file }).get(NAME);
        this.state.setRequiredError(this.errorKey(row), error);
      });
    });
  }

  protected errorKey(row: number): string {
    return `${NAME}:${row}`;
  }

  protected type(row: number, text: string): void {
    this.change(this.rows().with(row, text));
  }

  protected add(): void {
    this.change([...this.rows(), '']);
    this.focus(this.rows().length - 1);
  }

  protected remove(row: number): void {
    this.change(this.rows().toSpliced(row, 1));
    this.focus(Math.min(row, this.rows().length - 1));
  }

  /** Errors are stored by row number, so after any change all rows are checked again. */
  private change(rows: readonly string[]): void {
    this.typed.set(rows);
    this.state.clearErrors(`${NAME}:`);
    const files = rows.map((text) => parsePageNumbers(text));
    files.forEach(({ pages, error }, row) => {
      this.state.setLiveError(this.errorKey(row), error);
      if (pages?.length === 0) this.state.setRequiredError(this.errorKey(row), FIELD_ERROR_MESSAGES.rangeEmpty);
    });
    if (files.some(({ error }) => error)) return;
    this.state.set(NAME, toSplitRanges(files.flatMap(({ pages }) => (pages?.length ? [pages] : []))));
  }

  /** The pressed button may be gone, and the focus with it. */
  private focus(row: number): void {
    afterNextRender(() => this.boxes()[row]?.nativeElement.querySelector('input')?.focus(), {
      injector: this.injector,
    });
  }
}
