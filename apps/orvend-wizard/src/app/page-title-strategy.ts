/*
 * Sets the window title from the current route's title and the product name.
 */
import { Injectable, inject } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { TitleStrategy } from '@angular/router';
import type { RouterStateSnapshot } from '@angular/router';

const PRODUCT = 'Ostrel Orvend';

@Injectable({ providedIn: 'root' })
export class PageTitleStrategy extends TitleStrategy {
  private readonly title = inject(Title);

  override updateTitle(route: RouterStateSnapshot): void {
    // A route without a title gives undefined, so the product name then stands on both sides.
    this.title.setTitle(`${this.buildTitle(route) ?? PRODUCT} — ${PRODUCT}`);
  }
}
