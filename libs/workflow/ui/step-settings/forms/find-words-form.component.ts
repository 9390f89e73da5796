import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, computed, effect, inject, viewChild } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faXmark } from '@orvend/shared-utils';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { readCommaList } from '../parameter-values';
import { StepFormState } from '../step-form-state';

/** “1.284,77” or “1,284.77”, and no list of numbers. */
const AMOUNT = /(?<![\d,])(?:\d{1,3}(?:[.' ]?\d{3})*,\d\d|\d{1,3}(?:,\d{3})+(?:\.\d+)?)(?![\d,])/g;

/** The words that the next step blacks out. */
@Component({
  selector: 'orvend-find-words-form',
  templateUrl: './find-words-form.component.html',
  styleUrls: ['./settings-form.scss', './find-words-form.component.scss'],
  imports: [FaToSvgIconPipe, IconComponent, SettingsFieldComponent, SettingsNoteComponent],
  host: {
    '(document:pointerdown)': 'onPointer(true)',
    '(document:pointerup)': 'onPointer(false)',
    // Dragging selected text ends the press with `pointercancel`, without `pointerup`.
    '(document:pointercancel)': 'onPointer(false)',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FindWordsFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly removeIcon = faXmark;
  /** Holds the text that hasn't been added to the terms yet. */
  private readonly input = viewChild.required<ElementRef<HTMLInputElement>>('input');

  protected readonly terms = computed(() => readCommaList(this.state.value('texts')).filter(Boolean));
  /** No word is added while the mouse button is down: the window might grow and move Save away from the pointer. */
  private isPressed = false;

  constructor() {
    effect(() => {
      this.state.seed();
      this.input().nativeElement.value = '';
    });
  }

  protected onKey(event: KeyboardEvent): void {
    // While an input method composes a word, Enter belongs to it.
    if (event.isComposing) return;
    const typed = this.input().nativeElement.value;
    // A comma behind a digit may belong to an amount: the next key tells.
    if (event.key === ',' && /\d$/.test(typed)) return;
    if (/\d,$/.test(typed) && /^\D$/.test(event.key) && !event.ctrlKey && !event.metaKey) this.commit();
    if (event.key === 'Enter' || event.key === ',') {
      event.preventDefault();
      this.commit();
    } else if (event.key === 'Backspace' && !event.repeat && !this.input().nativeElement.value) {
      // Held down to delete what is typed, the key stops there, or words would stay readable that were on the list.
      this.store(this.terms().slice(0, -1));
    }
  }

  /** A list has one word in each line. The input would join them to a phrase that no document holds. */
  protected onPaste(event: ClipboardEvent): void {
    const pasted = event.clipboardData?.getData('text').trim() ?? '';
    const [first = '', ...others] = pasted.split(/[\r\n]+/);
    if (others.length === 0) return;
    event.preventDefault();
    this.input().nativeElement.setRangeText(first);
    this.commit(others);
  }

  protected onTermKey(event: KeyboardEvent, term: string): void {
    if (event.key === 'Backspace' || event.key === 'Delete') this.remove(term);
  }

  protected onPointer(isPressed: boolean): void {
    this.isPressed = isPressed;
    if (document.activeElement !== this.input().nativeElement) this.onLeave();
  }

  protected onLeave(): void {
    if (!this.isPressed) this.commit();
  }

  protected onPress(event: MouseEvent): void {
    if (event.target !== event.currentTarget) return;
    event.preventDefault();
    this.input().nativeElement.focus();
  }

  /**
   * A comma parts the stored words, so none of them can hold one; a point finds the same amounts. All are stored at once:
   * there may be thousands.
   */
  private commit(others: readonly string[] = []): void {
    const input = this.input().nativeElement;
    const typed = [input.value, ...others]
      .flatMap((text) => text.replace(AMOUNT, (amount) => amount.replaceAll(',', '.')).split(/(?<=\d),(?=\d)/))
      .map((text) => text.replaceAll(',', '').trim())
      .filter(Boolean);
    input.value = '';
    this.store([...new Set([...this.terms(), ...typed])]);
  }

  protected remove(term: string): void {
    this.store(this.terms().filter((other) => other !== term));
    this.input().nativeElement.focus();
  }

  private store(terms: readonly string[]): void {
    if (terms.length !== this.terms().length) this.state.set('texts', terms.join(','));
  }
}
