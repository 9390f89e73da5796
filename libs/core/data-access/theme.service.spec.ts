/*
 * Checks the `data-theme` attribute under each of the three preferences; "light" is expected
 * because `DARK_MODE_ENABLED` is false.
 */
import { TestBed } from '@angular/core/testing';
import { SettingsStore } from '@orvend/settings-data-access';
import { ThemeService } from './theme.service';

it('keeps the page light in this release, whatever the preference and the system say', () => {
  let systemTurnsDark = () => {};
  const query = { matches: false, addEventListener: (_: string, listener: () => void) => (systemTurnsDark = listener) };
  // Must stand before the service is injected, since its constructor calls `matchMedia`.
  vi.stubGlobal('matchMedia', () => ({ ...query, removeEventListener: () => {} }));
  TestBed.inject(ThemeService);
  for (const preference of ['system', 'light', 'dark'] as const) {
    TestBed.inject(SettingsStore).setTheme(preference);
    // Runs the pending effect, which is what writes the attribute.
    TestBed.tick();
    expect(document.documentElement.dataset['theme']).toBe('light');
  }
  query.matches = true;
  systemTurnsDark();
  TestBed.tick();
  expect(document.documentElement.dataset['theme']).toBe('light');
  vi.unstubAllGlobals();
});
