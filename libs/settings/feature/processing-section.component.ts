/*
 * Lets a person choose where workflow steps run, and tells whether the local engine can be used.
 * Mode and engine state are inputs and a choice leaves through `modeChange`, so the parent owns
 * both values. The engine state has three values, and the code treats "not known yet" like "not
 * available" when it decides which modes may be chosen.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { ExecutionMode } from '@orvend/core-utils';
import { IconComponent, SectionComponent, SpinnerComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faTriangleExclamationOutline } from '@orvend/shared-utils';

interface ExecutionModeOption {
  readonly value: ExecutionMode;
  readonly label: string;
  readonly hint: string;
}

const EXECUTION_MODE_OPTIONS: readonly ExecutionModeOption[] = [
  { value: 'cloud', label: 'Online only', hint: 'Documents are processed by the Ostrel cloud APIs.' },
  {
    value: 'local',
    label: 'Local only',
    hint: 'Documents never leave this computer. Steps that require the cloud are blocked.',
  },
  { value: 'hybrid', label: 'Hybrid', hint: 'Steps run locally when possible and use the cloud otherwise.' },
];

/** Where the steps of a workflow run. */
@Component({
  selector: 'orvend-processing-section',
  templateUrl: './processing-section.component.html',
  styleUrl: './processing-section.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, SectionComponent, SpinnerComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProcessingSectionComponent {
  readonly mode = input.required<ExecutionMode>();
  /** Undefined while the engine is being asked. */
  readonly engineAvailable = input.required<boolean | undefined>();
  readonly modeChange = output<ExecutionMode>();

  protected readonly options = EXECUTION_MODE_OPTIONS;
  protected readonly warningIcon = faTriangleExclamationOutline;

  /**
   * With 'cloud' chosen a missing engine blocks no workflow, so the text is milder than for the
   * modes that would use it.
   */
  protected readonly engineUnavailableMessage = computed(() =>
    this.mode() === 'cloud'
      ? 'Local processing unavailable on this device.'
      : 'Local processing unavailable — workflows will not run locally on this device.',
  );

  /**
   * Compares with `true` so that `undefined` disables as well: no local mode can be picked before
   * the engine has answered. 'cloud' stays open in every case, which leaves a way out of a mode
   * that can't run.
   */
  protected isModeOptionDisabled(mode: ExecutionMode): boolean {
    return mode !== 'cloud' && this.engineAvailable() !== true;
  }
}
