/*
 * Tests the step library through the window it opens, and the list of offers behind it. `open`
 * renders the component, waits until the rows are complete and returns helpers that read the page
 * afresh at each call. The expected number of rows comes from `allOffers`, so it follows the
 * catalogue, while names and categories are written out. Since the window lies in an overlay
 * outside the component's own element, the helpers search the document.
 */
import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { TestBed } from '@angular/core/testing';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { render } from '../builder/testing/render';
import { allOffers } from './library-offers';
import { StepLibraryDialogComponent } from './step-library-dialog.component';

async function open() {
  // Must come before the render, because providers can't be changed once the test bed has created
  // something.
  TestBed.configureTestingModule({
    providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
  });
  const rendered = await render(StepLibraryDialogComponent, {});
  await rendered.settled();
  // Accepts either overlay parent, the usual container or a popover.
  const all = (selector: string) => [
    ...document.querySelectorAll<HTMLElement>(`.cdk-overlay-container ${selector}, .cdk-overlay-popover ${selector}`),
  ];
  const texts = (selector: string) => all(selector).map(({ textContent }) => textContent.trim());
  const row = (name: string) => all(`[aria-label="Add ${name}"]`)[0]!;
  // Takes undefined because `chip` may find nothing; the click then throws and the test fails
  // there.
  const click = async (element: HTMLElement | undefined) => {
    element!.click();
    await rendered.settled();
  };
  const search = async (text: string) => {
    const box = document.querySelector('input')!;
    box.value = text;
    // Setting `value` from code fires no event, so the component would not notice the text without
    // this one.
    box.dispatchEvent(new Event('input'));
    await rendered.settled();
  };
  const chip = (label: string) => all('.chip').find(({ textContent }) => textContent.trim() === label);
  const offered = allOffers().flatMap(({ offers }) => offers);
  // The gallery draws five rows per timer. Without this wait, tests would count a list that is
  // still growing.
  await vi.waitFor(() => expect(all('orvend-tool-gallery-item')).toHaveLength(offered.length));
  const pressed = () => texts('.chip[aria-pressed="true"]');
  return { ...rendered, all, texts, row, click, search, chip, pressed, names: () => texts('.name > button') };
}

describe('StepLibraryDialogComponent', () => {
  it('lists everything on offer once, in words of its own', async () => {
    const { texts, names } = await open();
    expect(document.querySelector('input')?.placeholder).toBe(`Search ${names().length} steps…`);
    const categories = ['Convert', 'Organize pages', 'Optimize', 'Secure', 'Find and redact'];
    // "Extract data" and "Import data" are absent: a category with nothing on offer gets neither
    // chip nor heading.
    expect(texts('.chip')).toEqual(['All', ...categories]);
    expect(texts('h3')).toEqual(categories);
    expect(new Set(names()).size).toBe(names().length);
    expect([names()[0], texts('.line')[0]]).toEqual(['PDF to PDF/A', 'Archive-safe copies for long-term storage']);
    expect(texts('.name:has(.pill)')).toEqual([
      expect.stringMatching(/^Split PDF\s*Last step$/),
      expect.stringMatching(/^Redact personal information\s*Adds 2 steps$/),
      expect.stringMatching(/^Redact specific words\s*Adds 2 steps$/),
    ]);
  });

  it.each([
    ['ROTATE', ['Rotate pages']],
    [' searchable ', ['OCR']],
    ['personal', ['Redact personal information']],
    // Neither the steps behind a pair nor the words below a name are searched.
    ['find personal', []],
    ['Archive-safe', []],
  ])('finds for "%s" in every category: %j', async (text, found) => {
    const { click, search, chip, pressed, names, texts } = await open();
    await click(chip('Convert'));
    // A search of blanks alone keeps the chosen category and filters nothing out, so the six steps
    // of "Convert" remain. Only a real term switches back to "All".
    await search('  ');
    expect([pressed(), names().length]).toEqual([['Convert'], 6]);
    await search(text);
    expect([pressed(), names()]).toEqual([['All'], found]);
    expect(texts('.nothing')).toEqual(found.length > 0 ? [] : [`No steps match "${text}".`]);
  });

  it('narrows down to a category, with what there is to know about it', async () => {
    const { click, chip, names, texts, search } = await open();
    await search('redact');
    await click(chip('Find and redact'));
    expect(names()).toEqual(['Redact personal information', 'Redact specific words']);
    expect([texts('h3'), texts('.note').length]).toEqual([[], 1]);
    // The search term outlives the change of category, and no step in "Optimize" matches "redact".
    // The note goes too, as that category has none.
    await click(chip('Optimize'));
    expect([names(), texts('.note')]).toEqual([[], []]);
  });

  it('says what was picked, and leaves the rest to its owner', async () => {
    const { all, click, row, events } = await open();
    await click(row('Flatten PDF'));
    await click(row('Redact specific words'));
    await click(all('[aria-label="Close"]')[0]);
    expect(events).toMatchObject([
      ['blockSelected', { id: 'flatten-pdf' }],
      ['pairSelected', { id: 'redact-specific-words' }],
      'closed',
    ]);
    // Neither a choice nor the close button removes the window here. The component only reports
    // them, and closing is up to its host.
    expect(all('orvend-tool-gallery')).toHaveLength(1);
  });

  it.each([
    ['Flatten PDF', 'flatten-pdf'],
    ['Redact personal information', 'pair:redact-personal-information'],
  ])('steps aside while "%s" is dragged, one tick after it begins', async (name, id) => {
    const { all, row, settled } = await open();
    const data = new Map<string, string>();
    const drag = (type: string) => {
      const dataTransfer = { setData: (format: string, text: string) => data.set(format, text), effectAllowed: '' };
      row(name).dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { dataTransfer }));
      return dataTransfer;
    };
    const isAside = async () => {
      // The class is set by an effect, so pending work has to finish before looking.
      await settled();
      return all('.aside').length > 0 || document.querySelector('.aside') !== null;
    };
    expect(drag('dragstart').effectAllowed).toBe('copy');
    expect(Object.fromEntries(data)).toEqual({ 'application/x-ostrel-block': id, 'text/plain': name });
    // Checked without waiting: the row must still be visible right after `dragstart`, as the
    // browser takes the drag picture from it.
    expect(document.querySelector('.aside')).toBeNull();
    await vi.waitFor(async () => expect(await isAside()).toBe(true));
    drag('dragend');
    expect(await isAside()).toBe(false);

    drag('dragstart');
    drag('dragend');
    // Gives the timer from `dragstart` time to fire if `dragend` had not cancelled it. The library
    // would then stay hidden with no drag left to bring it back.
    await new Promise((resolve) => setTimeout(resolve, 5));
    expect(await isAside()).toBe(false);
  });
});

it('offers the data steps too, once they are released', () => {
  const groups = allOffers(true);
  expect(groups.map(({ label }) => label).slice(-2)).toEqual(['Extract data', 'Import data']);
  const offers = groups.flatMap((group) => group.offers);
  // Splits pairs into their two steps. Comparing sets lets a step that occurs in several pairs
  // count once, while a catalogue entry that is never offered still fails the test.
  const steps = offers.flatMap((offer) => (offer.kind === 'pair' ? [offer.pair.find, offer.pair.then] : offer.block));
  expect(new Set(steps)).toEqual(new Set(TOOL_CATALOG));
});
