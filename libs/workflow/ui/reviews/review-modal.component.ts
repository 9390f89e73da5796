/*
 * Shows the files that a step produced and collects the paths that the person unchecks. The set
 * `excluded` is the sole record of the choice: the checkboxes, the count and the final decision
 * derive from it, and a new list of files empties it. Opening a file, continuing and cancelling
 * just emit, so the window stays until the parent destroys this component.
 */
import type { TemplateRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output, viewChild } from '@angular/core';
import { MatDialogActions, MatDialogContent } from '@angular/material/dialog';
import type { ReviewFileItem, ReviewFileKind } from '@orvend/core-utils';
import { getReviewFileKind } from '@orvend/core-utils';
import { DialogHeaderComponent, IconComponent, OrvendLogoComponent } from '@orvend/shared-ui';
import type { IconDefinition } from '@orvend/shared-utils';
import {
  FaToSvgIconPipe,
  faArrowUpRightFromSquare,
  faFileImageOutline,
  faFileLinesOutline,
  faFilePdfOutline,
  faFileWordOutline,
  formatFileSize,
} from '@orvend/shared-utils';
import type { ReviewDecision } from '@orvend/workflow-utils';
import { openOwnedDialog } from '../owned-dialog';
import { REVIEW_WINDOW } from './review-window';

/**
 * The record type demands an icon for each kind, so a kind added to `ReviewFileKind` fails to
 * compile until it has one here.
 */
const ICONS: Readonly<Record<ReviewFileKind, IconDefinition>> = {
  pdf: faFilePdfOutline,
  office: faFileWordOutline,
  image: faFileImageOutline,
  other: faFileLinesOutline,
};

/** Shown while a run waits after a step: the person looks at the files that it made, and may leave some out. */
@Component({
  selector: 'orvend-review-modal',
  templateUrl: './review-modal.component.html',
  styleUrls: ['./review-window.scss', './review-modal.component.scss'],
  imports: [
    DialogHeaderComponent,
    FaToSvgIconPipe,
    IconComponent,
    MatDialogActions,
    MatDialogContent,
    OrvendLogoComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReviewModalComponent {
  /** Counts from 0. */
  readonly stepIndex = input.required<number>();
  readonly stepName = input.required<string>();
  readonly stepCount = input.required<number>();
  readonly files = input.required<readonly ReviewFileItem[]>();

  readonly continued = output<ReviewDecision>();
  readonly cancelled = output();
  /** The path of a file that the person wants to look at. */
  readonly openFile = output<string>();

  private readonly content = viewChild.required<TemplateRef<unknown>>('content');
  protected readonly elsewhereIcon = faArrowUpRightFromSquare;
  protected readonly sizeOf = formatFileSize;

  /** Paths, in the order in which they were unchecked. */
  protected readonly excluded = linkedSignal<readonly ReviewFileItem[], ReadonlySet<string>>({
    source: this.files,
    // Runs again when `files` changes, so paths of an earlier list can't stay excluded and distort
    // `includedCount`.
    computation: () => new Set(),
  });
  /**
   * The subtraction holds while the excluded paths belong to `files` and no two files share a
   * path.
   */
  protected readonly includedCount = computed(() => this.files().length - this.excluded().size);

  constructor() {
    // Escape doesn't close the window: only its own buttons decide how the run goes on.
    openOwnedDialog(this.content, REVIEW_WINDOW, () => undefined);
  }

  protected isIncluded(path: string): boolean {
    return !this.excluded().has(path);
  }

  protected toggle(path: string): void {
    this.excluded.update((excluded) => {
      // If filtering made the list shorter, the path was excluded and is now included again;
      // otherwise it is added at the end. From {c, a}, toggling b gives {c, a, b}, and toggling it
      // again gives {c, a}. A new set is built because the signal compares by identity.
      const others = [...excluded].filter((other) => other !== path);
      return new Set(others.length < excluded.size ? others : [...others, path]);
    });
  }

  protected kindOf({ fileName }: ReviewFileItem): ReviewFileKind {
    return getReviewFileKind(fileName);
  }

  protected iconFor(file: ReviewFileItem): IconDefinition {
    return ICONS[this.kindOf(file)];
  }

  protected openLabel(file: ReviewFileItem): string {
    return this.kindOf(file) === 'pdf' ? 'Open in Ostrel' : 'Open';
  }

  protected onOpen(path: string): void {
    this.openFile.emit(path);
  }

  protected onContinue(): void {
    // No order is sent, since this window can't change it. Spreading the set gives the paths in
    // the order of unchecking.
    this.continued.emit({ action: 'continue', excludedPaths: [...this.excluded()] });
  }

  protected onCancel(): void {
    this.cancelled.emit();
  }
}
