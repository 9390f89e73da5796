import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Router } from '@angular/router';

/** An address that names no run leads back to the list; so far no address names one. */
@Component({ selector: 'orvend-run-detail', template: '', changeDetection: ChangeDetectionStrategy.OnPush })
export class RunDetailComponent {
  constructor() {
    void inject(Router).navigate(['/history'], { replaceUrl: true });
  }
}
