import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { IconComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  faFolderOpen,
  faFolderOutline,
  faPen,
  faTriangleExclamationOutline,
} from '@orvend/shared-utils';
import type { FolderCardView } from '@orvend/workflow-utils';
import { runsOnMac } from './runs-on-mac';

/** The folder that a workflow reads, or the one that it writes. */
@Component({
  selector: 'orvend-folder-card',
  templateUrl: './folder-card.component.html',
  styleUrl: './folder-card.component.scss',
  host: {
    class: 'card',
    '[attr.data-tone]': "view().message ? 'warning' : null",
    '[class.asking]': 'asksForFolder()',
    '(click)': 'onCard()',
  },
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FolderCardComponent {
  readonly view = input.required<FolderCardView>();
  /** The whole path. */
  readonly folder = input('');
  /** What the folder is for, as it reads in the label of the "Change" button. */
  readonly subject = input('folder');
  /** The workflow's run is live. */
  readonly readonly = input(false);
  /** A short label beside the title. */
  readonly badge = input('');
  /** What the last run did here. */
  readonly note = input('');

  readonly openFolder = output();
  readonly changeClicked = output();

  protected readonly icons = {
    folder: faFolderOutline,
    open: faFolderOpen,
    change: faPen,
    warning: faTriangleExclamationOutline,
  };
  protected readonly openLabel = runsOnMac() ? 'Show in Finder' : 'Show in File Explorer';
  protected readonly changeLabel = computed(() => `Change ${this.subject()}`);
  protected readonly canOpen = computed(() => ['ready', 'checking'].includes(this.view().kind));
  /** Without a folder, a click anywhere on the card lets the person choose one. */
  protected readonly asksForFolder = computed(() => this.view().kind === 'empty' && !this.readonly());

  protected onCard(): void {
    if (this.asksForFolder()) this.changeClicked.emit();
  }

  protected onButton(event: Event, pressed: 'openFolder' | 'changeClicked'): void {
    event.stopPropagation();
    this[pressed].emit();
  }
}
