/*
 * Writes "light" or "dark" to the root element from an effect over the settings and a signal that
 * follows a media query.
 */
import { DOCUMENT, DestroyRef, Injectable, effect, inject, signal } from '@angular/core';
import { resolvedTheme } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';

/** Keeps the page's `data-theme` in step with the preference and the system's appearance; creating it is enough. */
@Injectable({ providedIn: 'root' })
export class ThemeService {
  private readonly systemDark = signal(false);

  constructor() {
    const document = inject(DOCUMENT);
    const settings = inject(SettingsStore);
    this.followSystem(document.defaultView);
    effect(() => {
      document.documentElement.dataset['theme'] = resolvedTheme(settings.settings().theme, this.systemDark());
    });
  }

  private followSystem(window: Partial<Pick<Window, 'matchMedia'>> | null): void {
    const query = window?.matchMedia?.('(prefers-color-scheme: dark)');
    // Without a window or `matchMedia`, `systemDark` stays false, so "system" resolves to light.
    if (!query) return;
    const follow = () => this.systemDark.set(query.matches);
    // The event reports only later changes, so the present state is read once here.
    follow();
    query.addEventListener('change', follow);
    // `inject` works here only because the constructor makes this call.
    inject(DestroyRef).onDestroy(() => query.removeEventListener('change', follow));
  }
}
