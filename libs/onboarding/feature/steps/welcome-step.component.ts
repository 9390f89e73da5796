/*
 * Shows the first step of the setup: a greeting, a numbered list of what is to come and one
 * button. The list is drawn from `items`, and the button only emits `next`, leaving the change of
 * step to the parent.
 */
import { ChangeDetectionStrategy, Component, output } from '@angular/core';
import { OrvendLogoComponent } from '@orvend/shared-ui';
import { FocusWhenShownDirective } from '../focus-when-shown.directive';

@Component({
  selector: 'orvend-welcome-step',
  template: `
    <orvend-logo class="mark" [size]="64" />
    <h2>Welcome to Ostrel Orvend</h2>
    <p class="subtitle">Build powerful document workflows with drag-and-drop simplicity.</p>
    <ol>
      @for (item of items; track item.title) {
        <li>
          <span class="number" aria-hidden="true">{{ $index + 1 }}</span>
          <h3>{{ item.title }}</h3>
          <p class="line">{{ item.line }}</p>
        </li>
      }
    </ol>
    <div class="actions">
      <button type="button" class="button primary large" orvendFocusWhenShown (click)="next.emit()">Get Started</button>
    </div>
  `,
  styleUrls: ['./step.scss', './welcome-step.component.scss'],
  imports: [FocusWhenShownDirective, OrvendLogoComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WelcomeStepComponent {
  readonly next = output();

  /**
   * The order here gives the numbers, as the template shows the index plus 1. Titles have to
   * differ from each other, because the loop tracks the items by them.
   */
  protected readonly items = [
    { title: 'Sign in', line: 'Connect with your Ostrel account' },
    { title: 'Build', line: 'Chain API blocks into workflows' },
    { title: 'Orvend', line: 'Run batch operations on your documents' },
  ];
}
