/*
 * Turns a template into a workflow of its own, reports it and opens the builder. Creating comes
 * first, because both reports need the id of the new workflow.
 */
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName, getBlockByMethod } from '@orvend/core-utils';
import type { WorkflowDocument } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { StructureReports } from '@orvend/workflow-data-access';
import { fromPersistedSteps } from '@orvend/workflow-utils';

/** Begins a workflow with a template's steps, and shows it in the builder. */
@Injectable({ providedIn: 'root' })
export class TemplateStartService {
  private readonly workflows = inject(WorkflowManagerService);
  private readonly analytics = inject(AnalyticsService);
  private readonly structures = inject(StructureReports);
  private readonly router = inject(Router);

  start(template: WorkflowDocument): void {
    const { workflowId } = this.workflows.createFromTemplate(template);
    // Carries two ids: the workflow's, which is new, and the template's, which tells which one was
    // chosen.
    this.analytics.track(AnalyticsEventName.TemplateSelected, {
      workflow_id: workflowId,
      template_id: template.id,
      template_name: template.name,
      category: template.category,
      step_count: template.steps.length,
    });
    // A template holds its steps in their stored form, so they are converted with the block
    // definitions before they are reported.
    this.structures.report(workflowId, fromPersistedSteps(template.steps, getBlockByMethod));
    void this.router.navigate(['/build']);
  }
}
