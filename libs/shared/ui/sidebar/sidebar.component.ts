/*
 * Shows the application's navigation and turns each choice in the "New workflow" menu into a new
 * workflow, a navigation or an event. A blank workflow is created through
 * `WorkflowManagerService`, then the builder is opened and the result reported. A template only
 * leads to another page, and an import is only reported, which leaves the work to the host.
 */
import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { MatMenu, MatMenuItem, MatMenuTrigger } from '@angular/material/menu';
import { Router, RouterLink, RouterLinkActive } from '@angular/router';
import {
  FaToSvgIconPipe,
  WorkflowManagerService,
  faCirclePlay,
  faClockRotateLeft,
  faFile,
  faFolderOpen,
  faGear,
  faHouse,
  faPlus,
} from '@orvend/shared-utils';
import { IconComponent } from '../icon.component';
import { MenuPressOutsideDirective } from '../menu-press-outside.directive';
import { OrvendLogoComponent } from '../orvend-logo.component';
import type { WorkflowCreatedDetail } from './workflow-events';

/**
 * `as const` keeps each `action` a literal type, from which `onNewWorkflowItem` takes its
 * parameter type. A new entry needs a case in that method too, or choosing it does nothing.
 */
const NEW_WORKFLOW_ITEMS = [
  { text: 'Blank workflow', action: 'blank', icon: faPlus },
  { text: 'From a template', action: 'template', icon: faFile },
  { text: 'Import workflow…', action: 'import', icon: faFolderOpen },
] as const;

/** The left rail of the window: the brand, the "New workflow" menu and the application's destinations. */
@Component({
  selector: 'orvend-sidebar',
  templateUrl: './sidebar.component.html',
  styleUrl: './sidebar.component.scss',
  host: { role: 'complementary', 'aria-label': 'Sidebar' },
  imports: [
    FaToSvgIconPipe,
    IconComponent,
    MatMenu,
    MatMenuItem,
    MatMenuTrigger,
    MenuPressOutsideDirective,
    OrvendLogoComponent,
    RouterLink,
    RouterLinkActive,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SidebarComponent {
  /** The folders that a new blank workflow starts with. */
  readonly defaultSourceFolder = input('');
  readonly defaultDestFolder = input('');
  /** False during the first-run setup, which can't be left. */
  readonly navigationEnabled = input(true);

  /**
   * Carries no data: the host has to find out what to import.
   */
  readonly importRequested = output();
  /**
   * Carries what `createBlank` returned, unchanged.
   */
  readonly workflowCreated = output<WorkflowCreatedDetail>();

  private readonly router = inject(Router);
  private readonly workflows = inject(WorkflowManagerService);

  protected readonly newWorkflowItems = NEW_WORKFLOW_ITEMS;
  protected readonly plusIcon = faPlus;
  /**
   * Only one entry sets `afterDivider`; TypeScript infers it as optional on the others, so it can
   * be read on each of them.
   */
  protected readonly destinations = [
    { label: 'Home', route: '/home', icon: faHouse },
    { label: 'Workflows', route: '/workflows', icon: faCirclePlay },
    { label: 'History', route: '/history', icon: faClockRotateLeft },
    { label: 'Settings', route: '/settings', icon: faGear, afterDivider: true },
  ];

  onNewWorkflowItem({ action }: (typeof NEW_WORKFLOW_ITEMS)[number]): void {
    switch (action) {
      case 'blank':
        this.onBlankWorkflow();
        break;
      case 'template':
        // The query is passed apart from the path, because a question mark inside a path segment
        // would be escaped. The address becomes `/workflows?tab=templates`.
        void this.router.navigate(['/workflows'], { queryParams: { tab: 'templates' } });
        break;
      case 'import':
        this.importRequested.emit();
    }
  }

  onBlankWorkflow(): void {
    // The folders are read at the moment of the call, so changing the inputs later affects only
    // later workflows. If this throws, nothing is opened and nothing is reported.
    const created = this.workflows.createBlank({
      sourceFolder: this.defaultSourceFolder(),
      destFolder: this.defaultDestFolder(),
    });
    // Not awaited: the event below is raised before the navigation has finished, and however it
    // ends.
    void this.router.navigate(['/build']);
    this.workflowCreated.emit(created);
  }
}
