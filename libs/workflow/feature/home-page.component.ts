/*
 * Offers three ways on from Home: a blank workflow, one from a template, or one of those used
 * last. Lists and totals are computed from shared services, so the page follows a change made
 * elsewhere without loading anything itself. The start services create the workflow and navigate;
 * the page only passes the choice on. Deleting a row is the one action with a second step here,
 * because the focus has to be moved afterwards.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  viewChild,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { CURATED_WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import type { WorkflowDocument } from '@orvend/core-utils';
import { IconComponent, PageComponent, SectionComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, WorkflowManagerService, faFile, faPlus } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { TemplateCardComponent, WorkflowRowComponent } from '@orvend/workflow-ui';
import { HomePromptComponent } from './home-prompt.component';
import { BlankStartService } from './workflows/blank-start.service';
import { TemplateStartService } from './workflows/template-start.service';
import { WorkflowListService } from './workflows/workflow-list.service';

/**
 * With five saved workflows, the one used longest ago is left out.
 */
const HOME_RECENT_LIMIT = 4;
const HOME_TEMPLATE_COUNT = 3;

/** Where the application begins: the ways into a workflow, and those that were used last. */
@Component({
  selector: 'orvend-home-page',
  templateUrl: './home-page.component.html',
  styleUrl: './home-page.component.scss',
  imports: [
    FaToSvgIconPipe,
    HomePromptComponent,
    IconComponent,
    PageComponent,
    RouterLink,
    SectionComponent,
    TemplateCardComponent,
    WorkflowRowComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HomePageComponent {
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly templates = inject(TemplateStartService);
  private readonly blank = inject(BlankStartService);
  protected readonly list = inject(WorkflowListService);

  protected readonly hasWorkflows = computed(() => this.workflows.savedWorkflows().length > 0);
  /**
   * Takes the first rows as they come: `rows` has to be sorted with the last used in front.
   */
  protected readonly recentRows = computed(() => this.list.rows().slice(0, HOME_RECENT_LIMIT));
  /**
   * A plain value is enough, because the curated list is a constant.
   */
  protected readonly popularTemplates = CURATED_WORKFLOW_TEMPLATES.slice(0, HOME_TEMPLATE_COUNT);

  /**
   * Read as an `ElementRef` so that it can be focused even where the marked element is a
   * component. Undefined while the template doesn't render it.
   */
  private readonly wayOn = viewChild<unknown, ElementRef<HTMLElement>>('wayOn', { read: ElementRef });
  protected readonly blankIcon = faPlus;
  protected readonly templateIcon = faFile;

  protected onBlankWorkflow(): void {
    this.blank.start();
  }

  protected onTemplate(template: WorkflowDocument): void {
    this.templates.start(template);
  }

  protected onSeeAllTemplates(): void {
    void this.router.navigate(['/workflows'], { queryParams: { tab: 'templates' } });
  }

  /** The button that had the focus goes with its row; the keyboard would start again at the top of the window. */
  protected onDeleted(entry: SavedWorkflowEntry): void {
    this.list.remove(entry);
    // Waits for the render, since the target may appear only once the last row is gone. The
    // injector is passed because an event handler runs outside an injection context.
    afterNextRender(() => this.wayOn()?.nativeElement.focus(), { injector: this.injector });
  }
}
