import { Component } from '@angular/core';

@Component({ selector: 'orvend-root', template: '<h1>{{ title }}</h1>' })
export class AppComponent {
  protected readonly title = 'Ostrel Orvend';
}
