import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { CURATED_WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import { WORKFLOW_IMPORT_HANDLER } from '@orvend/shared-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { BuilderDesk, entryOf } from '../builder/testing/builder-desk';
import { WorkflowsPageComponent } from './workflows-page.component';

describe('WorkflowsPageComponent', () => {
  const importWorkflow = vi.fn();
  let desk: BuilderDesk;
  let harness: RouterTestingHarness;
  let page: HTMLElement;

  const all = (selector: string) => [...page.querySelectorAll<HTMLElement>(selector)];
  const names = () => all('.name').map((name) => name.textContent.trim());
  const address = () => TestBed.inject(Router).url;
  const press = async (text: string) => {
    all('button')
      .find((button) => button.textContent.trim() === text)!
      .click();
    await harness.fixture.whenStable();
  };
  const search = async (query: string) => {
    const box = page.querySelector('input')!;
    box.value = query;
    box.dispatchEvent(new Event('input'));
    await harness.fixture.whenStable();
  };
  const open = async (url: string) => {
    await harness.navigateByUrl(url);
    await harness.fixture.whenStable();
    page = harness.fixture.nativeElement as HTMLElement;
  };

  beforeEach(async () => {
    importWorkflow.mockClear();
    desk = new BuilderDesk(
      {},
      provideRouter([
        { path: 'workflows', component: WorkflowsPageComponent },
        { path: '**', children: [] },
      ]),
      { provide: WORKFLOW_IMPORT_HANDLER, useValue: importWorkflow },
    );
    harness = await RouterTestingHarness.create();
  });

  it('keeps its tab in the address, and what was typed on both', async () => {
    await desk.load(entryOf('Invoices'), entryOf('Contracts'));
    await open('/workflows?from=home');
    await search('  INV ');
    expect(names()).toEqual(['Invoices']);

    await press('Templates');
    expect(address()).toBe('/workflows?from=home&tab=templates');
    expect(names()).toEqual(CURATED_WORKFLOW_TEMPLATES.map(({ name }) => name));
    await press('Your workflows');
    expect(address()).toBe('/workflows?from=home');
    expect(names()).toEqual(['Invoices']);

    await open('/workflows?tab=other');
    await press('Your workflows');
    expect(address()).toBe('/workflows?tab=other');

    await open('/build');
    await open('/workflows');
    expect(names()).toHaveLength(2);
  });

  it('says whether there is nothing, or nothing that matches', async () => {
    await open('/workflows');
    await search('x');
    expect(page.querySelector('h3')?.textContent).toBe('No workflows yet');
    await press('Browse templates');
    expect(address()).toBe('/workflows?tab=templates');
    // The pressed button is gone, so the focus moves to the panel.
    expect(document.activeElement?.getAttribute('role')).toBe('tabpanel');

    await search('nothing like it');
    expect(page.querySelector('h3')?.textContent).toBe('No templates match.');
    await press('Import workflow…');
    expect(importWorkflow).toHaveBeenCalledTimes(1);

    await desk.load(entryOf('Invoices'));
    await press('Your workflows');
    expect(page.querySelector('h3')?.textContent).toBe('No workflows match.');
    await expect.poll(() => document.querySelector('[aria-live]')?.textContent).toBe('No workflows match.');
  });

  it('finds a template by a word of its description, and begins a workflow with it', async () => {
    const [template] = CURATED_WORKFLOW_TEMPLATES;
    await open('/workflows?tab=templates');
    await search('flatten');
    expect(all('[data-tint]').map(({ dataset }) => dataset['tint'])).toEqual(['0']);
    all('orvend-template-card button')[0]!.click();
    await harness.fixture.whenStable();

    expect(address()).toBe('/build');
    const [entry] = desk.manager.savedWorkflows();
    expect(entry).toMatchObject({ name: template?.name, sourceFolder: '', destFolder: '', mode: 'manual' });
    expect(desk.manager.pendingLoadDocument()?.id).toBe(entry?.id);
    expect(desk.main.events()).toMatchObject([
      {
        name: 'TemplateSelected',
        properties: { workflow_id: entry?.id, template_id: template?.id, step_count: template?.steps.length },
      },
      { name: 'WorkflowStructureSaved', properties: { workflow_id: entry?.id } },
    ]);
  });
});
