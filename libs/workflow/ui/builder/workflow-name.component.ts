import type { ElementRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  afterNextRender,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faPen } from '@orvend/shared-utils';

/** The open workflow's name in the header. A press on it opens a box in its place. */
@Component({
  selector: 'orvend-workflow-name',
  templateUrl: './workflow-name.component.html',
  styleUrl: './workflow-name.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowNameComponent {
  readonly name = input.required<string>();
  readonly workflowId = input('');
  /** The new name, trimmed; never empty, and never the same as before. */
  readonly nameChanged = output<string>();

  private readonly injector = inject(Injector);
  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');
  private readonly button = viewChild<ElementRef<HTMLButtonElement>>('button');

  protected readonly penIcon = faPen;
  /** Opening another workflow, also one of the same name, ends the renaming: the text was meant for the previous one. */
  protected readonly isRenaming = linkedSignal({
    source: () => `${this.workflowId()} ${this.name()}`,
    computation: () => false,
  });
  protected readonly isCut = signal(false);
  /** Hides the focus ring that would appear after a rename by mouse, since the keyboard was used to type. */
  protected readonly isQuiet = signal(false);
  private isByMouse = false;

  constructor() {
    effect(() => {
      const box = this.box()?.nativeElement;
      box?.focus();
      box?.select();
    });
  }

  startRename(event?: MouseEvent): void {
    this.isByMouse = !!event?.detail;
    this.isRenaming.set(true);
  }

  protected measure({ scrollWidth, clientWidth }: HTMLElement): void {
    this.isCut.set(scrollWidth > clientWidth);
  }

  protected onKeyDown(event: KeyboardEvent, box: HTMLInputElement): void {
    // While an input method composes a word, Enter and Escape belong to it.
    if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    this.endRename(event.key === 'Enter' ? box.value : '');
    this.isQuiet.set(this.isByMouse);
    afterNextRender(() => this.button()?.nativeElement.focus(), { injector: this.injector });
  }

  /** Enter and Escape call this twice, since the box also loses the focus as it goes; only the first call counts. */
  protected endRename(typed: string): void {
    if (!this.isRenaming()) return;
    this.isRenaming.set(false);
    const name = typed.trim();
    if (name && name !== this.name()) this.nameChanged.emit(name);
  }
}
