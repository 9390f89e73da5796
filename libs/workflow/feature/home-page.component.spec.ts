import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { CURATED_WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import { ConfirmService } from '@orvend/shared-ui';
import { beforeEach, describe, expect, it } from 'vitest';
import { BuilderDesk, entryOf } from './build/testing/builder-desk';
import { HomePageComponent } from './home-page.component';

const savedIn = (year: number) => entryOf(`${year}`, { lastSavedAt: `${year}-01-01T00:00:00.000Z` });

describe('HomePageComponent', () => {
  let desk: BuilderDesk;
  let harness: RouterTestingHarness;
  let page: HTMLElement;

  const texts = (selector: string) => [...page.querySelectorAll(selector)].map((found) => found.textContent.trim());
  const address = () => TestBed.inject(Router).url;
  const open = async () => {
    await harness.navigateByUrl('/home');
    await harness.fixture.whenStable();
    page = harness.fixture.nativeElement as HTMLElement;
  };
  const press = async (text: string) => {
    [...page.ownerDocument.querySelectorAll<HTMLElement>('a, button')]
      .find((control) => control.textContent.trim().startsWith(text))!
      .click();
    await harness.fixture.whenStable();
  };

  beforeEach(async () => {
    desk = new BuilderDesk(
      {},
      provideRouter([
        { path: 'home', component: HomePageComponent },
        { path: '**', children: [] },
      ]),
      { provide: ConfirmService, useValue: { confirm: () => Promise.resolve(true) } },
    );
    harness = await RouterTestingHarness.create();
  });

  it('leads a person without workflows to the templates', async () => {
    for (const way of ['From a template', 'See all templates']) {
      await open();
      await press(way);
      expect(address()).toBe('/workflows?tab=templates');
    }

    await open();
    const [first, ...others] = CURATED_WORKFLOW_TEMPLATES.slice(0, 3).map(({ name }) => name);
    expect(texts('orvend-template-card .name')).toEqual([first, ...others]);
    page.querySelector<HTMLElement>('orvend-template-card button')?.click();
    await harness.fixture.whenStable();
    expect(address()).toBe('/build');
    expect(desk.manager.savedWorkflows().map(({ name }) => name)).toEqual([first]);
  });

  it('leads back to the workflows used last', async () => {
    await desk.load(...[2021, 2025, 2022, 2024, 2023].map(savedIn));
    await open();
    expect(texts('.name')).toEqual(['From a template', '2025', '2024', '2023', '2022']);
    expect(texts('h2')).toEqual(['Start a workflow', 'Jump back in']);
    await press('View all');
    expect(address()).toBe('/workflows');

    await open();
    await press('2024');
    expect([address(), desk.manager.id()]).toEqual(['/build', '2024']);
  });

  it('shows the templates again after the last workflow, and keeps the focus there', async () => {
    await desk.load(savedIn(2025));
    await open();
    page.querySelector<HTMLElement>('[aria-label="Actions for 2025"]')?.click();
    await harness.fixture.whenStable();
    await press('Delete');
    expect(texts('h2')).toEqual(['Start a workflow', 'Popular templates']);
    expect(document.activeElement?.textContent.trim()).toBe('See all templates');
  });
});
