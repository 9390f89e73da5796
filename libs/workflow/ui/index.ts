export { WorkflowCanvasComponent } from './builder/workflow-canvas.component';
export type { StepsReordered } from './builder/lane-items';
export type { BlockDropped } from './builder/library-drop.directive';
export { WorkflowToolbarComponent } from './builder/workflow-toolbar.component';
export type { WorkflowToolbarTone } from './builder/workflow-toolbar.component';
export { StepLibraryDialogComponent } from './library/step-library-dialog.component';
export { isWorkflowExportAccepted, WorkflowPortDialogComponent } from './port/workflow-port-dialog.component';
export type {
  WorkflowExportAccepted,
  WorkflowImportAnswer,
  WorkflowPortDialogConfig,
} from './port/workflow-port-dialog.component';
export { MergeOrderReviewComponent } from './reviews/merge-order-review.component';
export { ReviewModalComponent } from './reviews/review-modal.component';
export { StepSettingsDialogComponent } from './step-settings/step-settings-dialog.component';
export type { StepSettingsResult } from './step-settings/step-settings-dialog.component';
export { stepCountLabel, TEMPLATE_CARD_MAX_ICONS, TemplateCardComponent } from './workflows/template-card.component';
export { WorkflowRowComponent } from './workflows/workflow-row.component';
export type {
  WorkflowRowAutomaticEvent,
  WorkflowRowOpenEvent,
  WorkflowRowRenameEvent,
} from './workflows/workflow-row.component';
