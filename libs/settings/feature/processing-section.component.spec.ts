/*
 * Renders the section with pairs of mode and engine state, and checks which choices are blocked,
 * which one is selected and what the status line says.
 */
import { TestBed } from '@angular/core/testing';
import type { ExecutionMode } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { ProcessingSectionComponent } from './processing-section.component';

// The number is the count of disabled inputs: 'local' and 'hybrid' both need the engine, so it is
// 2 unless the engine is known to be available.
it.each<[ExecutionMode, boolean | undefined, number, string]>([
  ['hybrid', undefined, 2, 'Checking the local engine…'],
  ['hybrid', true, 0, 'Local engine ready'],
  ['local', false, 2, 'Local processing unavailable — workflows will not run locally on this device.'],
  ['cloud', false, 2, 'Local processing unavailable on this device.'],
])('offers what the engine can do: %s, available %s', async (mode, engineAvailable, disabled, message) => {
  const fixture = TestBed.createComponent(ProcessingSectionComponent);
  fixture.componentRef.setInput('mode', mode);
  fixture.componentRef.setInput('engineAvailable', engineAvailable);
  await fixture.whenStable();
  const page = fixture.nativeElement as HTMLElement;
  expect(page.querySelectorAll('input:disabled')).toHaveLength(disabled);
  // The chosen mode stays selected even when its own input is disabled.
  expect(page.querySelector('input:checked')?.getAttribute('value')).toBe(mode);
  expect(page.querySelector('[role=status]')?.textContent.trim()).toBe(message);
});
