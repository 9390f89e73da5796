/*
 * Translates between the plain choices for a watermark and the texts that the step stores. The
 * form keeps no values of its own: its computed signals read `StepFormState`, and `place` writes a
 * new box back to it, which makes the signals run again. Position and size share that one box, so
 * both go through `place`.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { faImageOutline } from '@orvend/shared-utils';
import type { WatermarkPlacement } from '@orvend/workflow-utils';
import {
  WATERMARK_OPACITIES,
  WATERMARK_SIZES,
  readWatermarkPlacement,
  watermarkBoundingBox,
} from '@orvend/workflow-utils';
import { FileChoiceComponent } from '../fields/file-choice.component';
import { PagesFieldComponent } from '../fields/pages-field.component';
import type { SegmentedOption } from '../fields/segmented-choice.component';
import { SegmentedChoiceComponent } from '../fields/segmented-choice.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { StepFormState } from '../step-form-state';
import { PositionPickerComponent } from './position-picker.component';
import { WatermarkPageComponent } from './watermark-page.component';

const LAYERS: readonly SegmentedOption[] = [
  { value: 'above_existing', label: 'On top of content' },
  { value: 'below_existing', label: 'Behind content' },
];

/** Chooses the image that is stamped onto the pages, its position and its size, without any units. */
@Component({
  selector: 'orvend-watermark-form',
  templateUrl: './watermark-form.component.html',
  styleUrls: ['./settings-form.scss', './watermark-form.component.scss'],
  imports: [
    FileChoiceComponent,
    PagesFieldComponent,
    PositionPickerComponent,
    SegmentedChoiceComponent,
    SettingsFieldComponent,
    WatermarkPageComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WatermarkFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly imageIcon = faImageOutline;
  protected readonly sizes = WATERMARK_SIZES;
  protected readonly opacities = WATERMARK_OPACITIES;
  protected readonly layers = LAYERS;

  protected readonly image = computed(() => this.state.value('secondFilePath').trim());
  /** A stored position that isn't among the choices shows as the nearest one, and is kept until it is changed. */
  protected readonly placement = computed(() => readWatermarkPlacement(this.state.value('boundingBox')));
  /**
   * Compares as numbers, so a stored '.5' finds the choice '0.5', and a blank counts as 1. A value
   * that isn't offered, or isn't a number, shows as the first choice; the stored text stays as it
   * is.
   */
  protected readonly opacity = computed(() => {
    const stored = Number(this.state.value('opacity').trim() || 1);
    return (WATERMARK_OPACITIES.find(({ value }) => Number(value) === stored) ?? WATERMARK_OPACITIES[0]).value;
  });

  /**
   * Merges the change into the current placement, or a new size would lose the position. From
   * '24,24,144,60', choosing small gives '24,24,104,48', still at the top left.
   */
  protected place(change: Partial<WatermarkPlacement>): void {
    const { position, size } = { ...this.placement(), ...change };
    this.state.set('boundingBox', watermarkBoundingBox(position, size));
  }

  /**
   * The choice arrives as a plain string. Looking it up gives it the type of a size, and an
   * unknown value changes nothing.
   */
  protected resize(chosen: string): void {
    const size = WATERMARK_SIZES.find(({ value }) => value === chosen);
    if (size) this.place({ size: size.value });
  }
}
