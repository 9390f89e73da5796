/*
 * Shows the last step of the setup: a confirmation with a single button. It holds no state and
 * stores nothing itself; a press only emits `completed`, and what finishing means is up to the
 * parent.
 */
import { ChangeDetectionStrategy, Component, output } from '@angular/core';
import { FocusWhenShownDirective } from '../focus-when-shown.directive';

@Component({
  selector: 'orvend-done-step',
  template: `
    <svg class="mark" viewBox="0 0 72 72" aria-hidden="true">
      <circle cx="36" cy="36" r="36" />
      <path d="M22 37.5 32 47.5 51 27" pathLength="1" />
    </svg>
    <h2>You're All Set!</h2>
    <p class="subtitle">Your workspace is ready. Go ahead and build your first document workflow.</p>
    <ul>
      <li>
        <h3>Signed in</h3>
        <p class="line">Your Ostrel account is connected</p>
      </li>
      <li>
        <h3>Workspace Ready</h3>
        <p class="line">Build, test, and run workflows</p>
      </li>
    </ul>
    <div class="actions">
      <button type="button" class="button primary large" orvendFocusWhenShown (click)="completed.emit()">
        Get Started
      </button>
    </div>
  `,
  styleUrls: ['./step.scss', './done-step.component.scss'],
  imports: [FocusWhenShownDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DoneStepComponent {
  /**
   * Emits on each click that reaches the button. Repeated clicks of a double click are held back
   * by the wizard around it, not here.
   */
  readonly completed = output();
}
