/*
 * Renders the sidebar with the real router and a fake `WorkflowManagerService`, then checks its
 * links, its menu and the events it raises. `render` sets the inputs, collects both outputs in one
 * `events` list and returns `choose`, which picks a menu item by its text. The address in the
 * router shows where a choice has led.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { SidebarComponent } from './sidebar.component';

@Component({ template: '' })
class AnyPage {}

describe('SidebarComponent', () => {
  // The fake returns this very object, so a test can tell that the event carries the service's
  // result.
  const created = { workflowId: 'w', librarySizeAfter: 3, inheritedFolders: true };
  const createBlank = vi.fn(() => created);

  beforeEach(() => {
    // The mock is shared by the tests, so its recorded calls must not carry over from one to the
    // next.
    createBlank.mockClear();
    // The catch-all route lets each address resolve to an empty page, without the application's
    // own routes.
    TestBed.configureTestingModule({
      providers: [
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: WorkflowManagerService, useValue: { createBlank } },
      ],
    });
  });

  async function render(inputs: Record<string, unknown> = {}) {
    const fixture = TestBed.createComponent(SidebarComponent);
    for (const [name, value] of Object.entries(inputs)) {
      fixture.componentRef.setInput(name, value);
    }
    await fixture.whenStable();
    const host: HTMLElement = fixture.nativeElement;
    const events: unknown[] = [];
    fixture.componentInstance.workflowCreated.subscribe((detail) => events.push(detail));
    fixture.componentInstance.importRequested.subscribe(() => events.push('import'));
    // Opens the menu with the sidebar's first button and clicks the item with this exact text.
    // Items are looked up in `document`, since Material draws the menu in an overlay. The texts of
    // the whole menu are returned, so that a caller can check them as well.
    const choose = async (text: string) => {
      host.querySelector<HTMLElement>('button')!.click();
      await fixture.whenStable();
      const items = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')];
      items.find((item) => item.textContent.trim() === text)!.click();
      await fixture.whenStable();
      return items.map((item) => item.textContent.trim());
    };
    return { fixture, host, events, choose };
  }

  it('leads to the four destinations and marks the one that holds the page', async () => {
    const { fixture, host } = await render();
    const links = [...host.querySelectorAll('nav a')];
    expect(links.map((link) => link.getAttribute('href'))).toEqual(['/home', '/workflows', '/history', '/settings']);

    // An address below a destination still marks it: `/history/run-1` belongs to History.
    await TestBed.inject(Router).navigateByUrl('/history/run-1');
    await fixture.whenStable();
    expect(host.querySelector('[aria-current="page"]')?.textContent.trim()).toBe('History');
    // `/build` lies under none of the four, so no link may stay marked.
    await TestBed.inject(Router).navigateByUrl('/build');
    await fixture.whenStable();
    expect(host.querySelector('[aria-current]')).toBeNull();
  });

  it('offers no way out of first-run setup', async () => {
    const { host } = await render({ navigationEnabled: false });
    // The button has to go along with the links, since items of its menu navigate too.
    expect(host.querySelector('nav, button')).toBeNull();
    expect(host.querySelector('.brand')?.textContent).toMatch(/Ostrel Orvend\s*Beta$/);
    expect(host.textContent).not.toContain('(Beta)');
  });

  it('creates a blank workflow in the default folders and opens the builder', async () => {
    const { events, choose } = await render({ defaultSourceFolder: '/in', defaultDestFolder: '/out' });
    expect(await choose('Blank workflow')).toEqual(['Blank workflow', 'From a template', 'Import workflow…']);
    expect(createBlank).toHaveBeenCalledExactlyOnceWith({ sourceFolder: '/in', destFolder: '/out' });
    expect(events).toEqual([created]);
    expect(TestBed.inject(Router).url).toBe('/build');
  });

  it('creates nothing for a template or an import', async () => {
    const { events, choose } = await render();
    await choose('From a template');
    expect(TestBed.inject(Router).url).toBe('/workflows?tab=templates');
    await choose('Import workflow…');
    expect(events).toEqual(['import']);
    // Checked last, so that it covers both choices.
    expect(createBlank).not.toHaveBeenCalled();
  });
});
