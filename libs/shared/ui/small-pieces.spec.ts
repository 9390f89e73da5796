/*
 * Renders small display components one at a time and checks the markup and the outputs that a
 * parent relies on. `render` creates a component, sets its inputs by name, waits for the view to
 * settle and returns the fixture, the host element and the instance. A test that changes an input
 * afterwards goes through the fixture and has to wait again before it looks at the page.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { faHouse } from '@orvend/shared-utils';
import { AssistantFabComponent } from './assistant-fab.component';
import { EmptyStateComponent } from './empty-state.component';
import { StepIndicatorComponent } from './layout/step-indicator.component';
import { OrvendLogoComponent } from './orvend-logo.component';
import { StatusBadgeComponent } from './status-badge.component';
import { SwitchComponent } from './switch.component';

/**
 * Inputs go by name as `unknown`, so the compiler doesn't check their names or types here.
 */
async function render<T>(component: Type<T>, inputs: Record<string, unknown> = {}) {
  const fixture = TestBed.createComponent(component);
  for (const [name, value] of Object.entries(inputs)) {
    fixture.componentRef.setInput(name, value);
  }
  await fixture.whenStable();
  const host: HTMLElement = fixture.nativeElement;
  return { fixture, host, component: fixture.componentInstance };
}

// Without a size the default height of 30 applies. The widths are the heights times 24/33,
// rounded: 21.8 becomes 22 and 46.5 becomes 47.
it.each([
  [undefined, '30', '22'],
  [64, '64', '47'],
])('the logo at size %s keeps its proportions', async (size, height, width) => {
  // A missing size is left out altogether, since setting `undefined` would replace the default.
  const { host } = await render(OrvendLogoComponent, size ? { size } : {});
  const drawing = host.querySelector('svg');
  expect([drawing?.getAttribute('height'), drawing?.getAttribute('width')]).toEqual([height, width]);
  expect(drawing?.getAttribute('aria-label')).toBe('Ostrel');
});

it('a status badge carries exactly the classes of its status', async () => {
  const { fixture, host } = await render(StatusBadgeComponent);
  // The whole class attribute is compared, so a class left over from an earlier status would fail
  // the test below.
  expect(host.className).toBe('badge badge-idle');
  fixture.componentRef.setInput('status', 'success');
  fixture.componentRef.setInput('label', 'Done');
  await fixture.whenStable();
  expect(host.className).toBe('badge badge-success');
  expect(host.querySelector('.badge-label')?.textContent).toBe('Done');
});

it('an empty state leaves out what it was not given', async () => {
  const bare = await render(EmptyStateComponent);
  // The heading is there even without a title; only the tile and the message are left out.
  expect(bare.host.querySelector('h3')).not.toBeNull();
  expect(bare.host.querySelector('.tile, p')).toBeNull();
  const full = await render(EmptyStateComponent, { icon: faHouse, title: 'Nothing here', message: 'Yet.' });
  // Looks for the `path`, since an `svg` alone wouldn't show that the icon was drawn.
  expect(full.host.querySelector('.tile svg path')).not.toBeNull();
  expect(full.host.querySelector('p')?.textContent).toBe('Yet.');
});

it('a switch reports what the person asked for and shows what it was told', async () => {
  const { host, component } = await render(SwitchComponent, { checked: true, label: 'Run in the background' });
  const asked: boolean[] = [];
  component.checkedChange.subscribe((checked) => asked.push(checked));
  const button = host.querySelector('button');
  button?.click();
  // The switch is on, so a press asks for off. The output is raised during the click, which is why
  // no wait is needed.
  expect(asked).toEqual([false]);
  // Still on, since nobody has set `checked` to false: the parent decides whether the request is
  // followed.
  expect(button?.getAttribute('aria-checked')).toBe('true');
  expect(button?.getAttribute('aria-label')).toBe('Run in the background');
});

it('the assistant button is named, reports one press and shows that the assistant works', async () => {
  const { fixture, host, component } = await render(AssistantFabComponent);
  let presses = 0;
  component.pressed.subscribe(() => presses++);
  const button = host.querySelector('button');
  button?.click();
  expect(presses).toBe(1);
  expect(button?.getAttribute('aria-label')).toBe('Ostrel Assistant');
  fixture.componentRef.setInput('working', true);
  await fixture.whenStable();
  expect(button?.classList).toContain('working');
});

it('a step indicator marks the current step and ignores clicks', async () => {
  const steps = ['Welcome', 'Sign in', 'Done'].map((label) => ({ label, icon: faHouse }));
  // `current` counts from 0, so 1 is "Sign in".
  const { fixture, host } = await render(StepIndicatorComponent, { steps, current: 1 });
  // The last of these clicks lands on "Done", so a step that reacted to clicks would move the mark
  // away from "Sign in".
  host.querySelectorAll('li').forEach((step) => step.click());
  await fixture.whenStable();
  expect(host.querySelector('[aria-current="step"]')?.textContent.trim()).toBe('Sign in');
});
