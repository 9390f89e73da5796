import { ChangeDetectionStrategy, Component, afterRenderEffect, computed, output, signal } from '@angular/core';
import { MatDialogContent } from '@angular/material/dialog';
import type { ApiBlock, ToolCategory } from '@orvend/core-utils';
import { IconComponent, SpokenDirective } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faMagnifyingGlassOutline, faXmark } from '@orvend/shared-utils';
import type { StepPair } from '@orvend/workflow-utils';
import { SettingsNoteComponent } from '../step-settings/fields/settings-note.component';
import type { LibraryOffer } from './library-offers';
import { CATEGORY_NOTES, allOffers, matches } from './library-offers';
import { ToolGalleryItemComponent } from './tool-gallery-item.component';

/** How many rows are drawn per frame: about half of what the window shows. */
const ROWS_AT_ONCE = 5;

export const ALL_FILTER = 'all';
export type LibraryFilter = typeof ALL_FILTER | ToolCategory;

/** A heading or an offer. Its key stays the same while the list is filtered, so that its row isn't drawn again. */
export type LibraryRow = { readonly key: string } & (
  { readonly kind: 'heading'; readonly label: string } | { readonly kind: 'offer'; readonly offer: LibraryOffer }
);

/** Everything that can be added to a workflow, to be searched and narrowed down. */
@Component({
  selector: 'orvend-tool-gallery',
  templateUrl: './tool-gallery.component.html',
  styleUrl: './tool-gallery.component.scss',
  imports: [
    FaToSvgIconPipe,
    IconComponent,
    MatDialogContent,
    SettingsNoteComponent,
    SpokenDirective,
    ToolGalleryItemComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ToolGalleryComponent {
  readonly blockSelected = output<ApiBlock>();
  readonly pairSelected = output<StepPair>();
  readonly dragStarted = output();
  readonly dragEnded = output();

  protected readonly icons = { search: faMagnifyingGlassOutline, clear: faXmark };

  private readonly groups = allOffers();
  protected readonly totalSteps = this.groups.reduce((sum, { offers }) => sum + offers.length, 0);
  protected readonly filters: readonly { readonly key: LibraryFilter; readonly label: string }[] = [
    { key: ALL_FILTER, label: 'All' },
    ...this.groups.map(({ category, label }) => ({ key: category, label })),
  ];

  /** Rows are drawn a few at a time, since drawing all of them at once would delay the window. */
  protected readonly drawnCount = signal(0);
  protected readonly searchTerm = signal('');
  protected readonly activeFilter = signal<LibraryFilter>(ALL_FILTER);

  protected readonly rows = computed<readonly LibraryRow[]>(() => {
    const term = this.searchTerm().trim().toLowerCase();
    const filter = this.activeFilter();
    return this.groups.flatMap(({ category, label, offers }): readonly LibraryRow[] => {
      if (filter !== ALL_FILTER && filter !== category) return [];
      const found = offers.filter((offer) => matches(offer, term));
      if (found.length === 0) return [];
      const heading = { kind: 'heading', key: `category ${category}`, label } as const;
      return [
        ...(filter === ALL_FILTER ? [heading] : []),
        ...found.map((offer) => ({ kind: 'offer', key: keyOf(offer), offer }) as const),
      ];
    });
  });
  protected readonly drawnRows = computed(() => this.rows().slice(0, this.drawnCount()));
  protected readonly categoryNote = computed(() => {
    const filter = this.activeFilter();
    return filter === ALL_FILTER ? undefined : CATEGORY_NOTES[filter];
  });

  constructor() {
    afterRenderEffect((onCleanup) => {
      // Draws at least once, so that an empty result is shown as such.
      if (this.drawnCount() >= Math.max(1, this.rows().length)) return;
      const timer = setTimeout(() => this.drawnCount.update((count) => count + ROWS_AT_ONCE));
      onCleanup(() => clearTimeout(timer));
    });
  }

  /** A search looks everywhere, whatever was shown before. */
  protected setSearch(term: string): void {
    this.searchTerm.set(term);
    if (term.trim()) this.activeFilter.set(ALL_FILTER);
  }

  protected selectFilter(filter: LibraryFilter): void {
    this.activeFilter.set(filter);
  }

  protected onSelected(offer: LibraryOffer): void {
    if (offer.kind === 'pair') this.pairSelected.emit(offer.pair);
    else this.blockSelected.emit(offer.block);
  }
}

function keyOf(offer: LibraryOffer): string {
  return offer.kind === 'pair' ? `pair ${offer.pair.id}` : `step ${offer.block.id}`;
}
