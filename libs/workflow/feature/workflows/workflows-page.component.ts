import { ChangeDetectionStrategy, Component, ElementRef, computed, inject, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatTabLink, MatTabNav, MatTabNavPanel } from '@angular/material/tabs';
import { ActivatedRoute, Router } from '@angular/router';
import { CURATED_WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import type { WorkflowDocument } from '@orvend/core-utils';
import {
  EmptyStateComponent,
  PageComponent,
  SearchBoxComponent,
  UndrawnRowsComponent,
  injectListPlace,
} from '@orvend/shared-ui';
import { WORKFLOW_IMPORT_HANDLER, faFileLinesOutline, faMagnifyingGlassOutline } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { TemplateCardComponent, WorkflowRowComponent } from '@orvend/workflow-ui';
import { TemplateStartService } from './template-start.service';
import { WorkflowListService } from './workflow-list.service';

export type WorkflowsTab = 'workflows' | 'templates';

export function tabFromParam(param: string | null | undefined): WorkflowsTab {
  return param === 'templates' ? 'templates' : 'workflows';
}

/** All saved workflows, and the templates to start another from. The address says which of the two is shown. */
@Component({
  selector: 'orvend-workflows-page',
  templateUrl: './workflows-page.component.html',
  styleUrl: './workflows-page.component.scss',
  imports: [
    EmptyStateComponent,
    MatTabLink,
    MatTabNav,
    MatTabNavPanel,
    PageComponent,
    SearchBoxComponent,
    TemplateCardComponent,
    UndrawnRowsComponent,
    WorkflowRowComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowsPageComponent {
  private readonly router = inject(Router);
  private readonly route = inject(ActivatedRoute);
  private readonly templates = inject(TemplateStartService);
  private readonly importWorkflow = inject(WORKFLOW_IMPORT_HANDLER, { optional: true });
  protected readonly list = inject(WorkflowListService);

  private readonly queryParams = toSignal(this.route.queryParamMap, {
    initialValue: this.route.snapshot.queryParamMap,
  });
  protected readonly tab = computed(() => tabFromParam(this.queryParams().get('tab')));

  protected readonly place = injectListPlace('workflows');
  protected readonly templateQuery = signal('');
  protected readonly filteredRows = computed(() => {
    const matches = matcher(this.place.query());
    return this.list.rows().filter(({ entry }) => matches(entry.name));
  });
  protected readonly part = computed(() => this.place.part(this.filteredRows()));
  protected readonly filteredTemplates = computed(() => {
    const matches = matcher(this.templateQuery());
    return CURATED_WORKFLOW_TEMPLATES.filter(({ name, description }) => matches(name, description));
  });

  private readonly panel = viewChild.required<unknown, ElementRef<HTMLElement>>('panel', { read: ElementRef });
  protected readonly icons = { workflows: faFileLinesOutline, search: faMagnifyingGlassOutline };

  protected onDeleted(entry: SavedWorkflowEntry): void {
    this.keepFocus();
    this.list.remove(entry);
  }

  protected onTabSelect(index: number): void {
    this.show(index === 1 ? 'templates' : 'workflows');
  }

  protected showTemplates(): void {
    this.keepFocus();
    this.show('templates');
  }

  protected onTemplate(template: WorkflowDocument): void {
    this.templates.start(template);
  }

  protected async onImport(): Promise<void> {
    await this.importWorkflow?.();
  }

  /** The pressed button goes with what it stood on; the keyboard would start again at the top of the window. */
  private keepFocus(): void {
    this.panel().nativeElement.focus({ preventScroll: true });
  }

  private show(tab: WorkflowsTab): void {
    if (tab === this.tab()) return;
    void this.router.navigate([], {
      relativeTo: this.route,
      queryParams: { tab: tab === 'templates' ? tab : null },
      queryParamsHandling: 'merge',
    });
  }
}

/** Returns a function that tells whether one of its texts contains `query`. */
function matcher(query: string): (...texts: readonly string[]) => boolean {
  const wanted = query.trim().toLowerCase();
  return (...texts) => texts.some((text) => text.toLowerCase().includes(wanted));
}
