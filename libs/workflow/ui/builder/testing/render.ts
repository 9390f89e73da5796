/*
 * Gives tests one way to mount a component, change its inputs, press its buttons and keys, and
 * read what it drew and raised. `render` creates the component, hands in the inputs and then
 * subscribes to its outputs. The helpers it returns share one fixture and one `events` list, and
 * those that take a selector query the DOM afresh at each call.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';

/** Draws a component in the document, so that it can have the focus, and notes what it raises. */
export async function render<T extends object>(component: Type<T>, inputs: Readonly<Record<string, unknown>>) {
  const fixture = TestBed.createComponent(component);
  const host = fixture.nativeElement as HTMLElement;
  document.body.append(host);
  // The test's document has no layout, and so no `scrollIntoView`.
  Element.prototype.scrollIntoView = () => undefined;
  const set = async (changes: Readonly<Record<string, unknown>>) => {
    for (const [name, value] of Object.entries(changes)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
  };
  await set(inputs);
  // Subscribed after the first `set`, so what is raised during the first drawing is not noted.
  const events: unknown[] = [];
  for (const [name, member] of Object.entries(fixture.componentInstance)) {
    // An output without a value is noted by its bare name: `addFirstStep`, but `['insertAt', 3]`.
    if (isOutput(member)) member.subscribe((value) => events.push(value === undefined ? name : [name, value]));
  }
  const all = (selector: string) => [...host.querySelectorAll<HTMLElement>(selector)];
  return {
    fixture,
    host,
    events,
    set,
    all,
    texts: (selector: string) => all(selector).map((element) => element.textContent.replace(/\s+/g, ' ').trim()),
    button: (name: string) => {
      const found = all('button').find(
        (button) => button.getAttribute('aria-label') === name || button.textContent.trim() === name,
      );
      if (!found) throw new Error(`No button "${name}"`);
      return found;
    },
    /** Presses a key; answers whether the component handled it. */
    press: async (target: Element, key: string, modifiers: KeyboardEventInit = {}) => {
      // Without `cancelable`, `defaultPrevented` would stay false whatever the component did.
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers });
      target.dispatchEvent(event);
      await fixture.whenStable();
      return event.defaultPrevented;
    },
    settled: () => fixture.whenStable(),
  };
}

function isOutput(member: unknown): member is { subscribe(callback: (value: unknown) => void): void } {
  // Signal inputs are functions, so the `object` check leaves them out.
  return typeof member === 'object' && member !== null && 'subscribe' in member && 'emit' in member;
}
