import { LiveAnnouncer } from '@angular/cdk/a11y';
import { Injectable } from '@angular/core';

/** Has screen readers say all that is announced at nearly the same time: by itself, the last would replace the others. */
@Injectable()
export class PatientAnnouncer extends LiveAnnouncer {
  private waiting: string[] = [];

  override async announce(message: string): Promise<void> {
    this.waiting.push(message);
    await super.announce(this.waiting.join('\n'));
    this.waiting = [];
  }
}
