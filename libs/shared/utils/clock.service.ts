import { DestroyRef, Injectable, inject, signal } from '@angular/core';

const MINUTE_MS = 60_000;

/** The time for texts such as "5 min ago": what is computed with it is computed again each minute. */
@Injectable({ providedIn: 'root' })
export class ClockService {
  private readonly minutes = signal(0);

  constructor() {
    const timer = setInterval(() => this.minutes.update((count) => count + 1), MINUTE_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(timer));
  }

  now(): Date {
    this.minutes();
    return new Date();
  }
}
