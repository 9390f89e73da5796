/*
 * Drives the form for personal information through the real settings window: it ticks boxes,
 * searches, folds groups, and looks at what Save hands over. `openPii` opens the window and
 * returns helpers that find boxes by the labels a person would read. The events recorded by the
 * window are the measure of what was stored.
 */
import { step } from '../../builder/testing/step';
import { openSettings } from '../testing/open-settings';

const CONTACT_DETAILS = 'EMAIL,PHONE,ADDRESS,URL';

/**
 * Without an argument the step has no stored parameters at all; an empty string stands for a
 * stored but empty choice.
 */
async function openPii(piiTypes?: string) {
  const { parameterValues, ...other } = step('extract-pii');
  const stored = piiTypes === undefined ? {} : { ...parameterValues, piiTypes };
  const window = await openSettings({ step: { ...other, parameterValues: stored } });
  // Boxes of whole groups are found by their `aria-label`, and those of single kinds by the exact
  // text beside them. A missing box throws, so a wrong label can't pass unnoticed.
  const box = (label: string) => {
    const ticks = [...window.dialog.querySelectorAll<HTMLElement>('.tick')];
    const found =
      window.dialog.querySelector(`[aria-label="${label}"]`) ??
      ticks.find(({ textContent }) => textContent.trim() === label)?.querySelector('input');
    if (!(found instanceof HTMLInputElement)) throw new Error(`No box "${label}"`);
    return found;
  };
  return {
    ...window,
    tick: async (label: string) => {
      box(label).click();
      await window.settled();
    },
    stateOf: (label: string) => {
      // `indeterminate` is independent of `checked` in the DOM, so it has to be looked at first.
      const { checked, indeterminate } = box(label);
      return indeterminate ? 'some' : checked ? 'all' : 'none';
    },
    search: (text: string) => window.type('Search personal information types', text),
    groups: () => window.texts('.head .name'),
    // Each event is a pair, with the saved step in second place.
    saved: () => window.events.map((event) => (event as [string, { parameterValues: object }])[1].parameterValues),
  };
}

it('stores each kind by its code, in the catalogue’s order', async () => {
  const { errors, groups, press, saved, texts, tick } = await openPii();
  expect(groups()).toEqual([
    ...['Personal Identity', 'Contact Details', 'Financial', 'Government ID', 'UK IDs', 'Canadian IDs', 'Indian IDs'],
    ...['Vehicle & Network', 'Credentials & Keys'],
  ]);
  expect(texts('.count')[0]).toBe('0 of 8');
  expect(errors()).toEqual([]);
  await press('Save');
  expect(errors()).toEqual(['Choose at least one type of information.']);
  await press('Show Credentials & Keys');
  // The ticks run against the catalogue's order. IBAN and URL need no unfolding, because their
  // groups are open from the start.
  await tick('AWS Secret Key');
  await tick('IBAN');
  await tick('URL');
  await press('Show Personal Identity');
  await tick('Date of Birth');
  expect(errors()).toEqual([]);
  await press('Save');
  expect(saved()).toEqual([{ piiTypes: 'DATE_OF_BIRTH,URL,IBAN,AWS_SECRET_KEY' }]);
});

it('can look for everything', async () => {
  const { dialog, press, saved, settled } = await openPii();
  const boxes = [...dialog.querySelectorAll<HTMLInputElement>('.head .check')];
  // Clicked from last to first, so that storing in the order of the clicks would give a different
  // text.
  for (const box of boxes.reverse()) box.click();
  await settled();
  await press('Save');
  const types = step('extract-pii').block.parameters.flatMap(({ piiGroups = [] }) =>
    piiGroups.flatMap((group) => group.types),
  );
  // The fixed count keeps an empty catalogue from matching an empty result.
  expect([types.length, saved()]).toEqual([43, [{ piiTypes: types.join(',') }]]);
});

it('ticks a whole group, also the kinds that the search hides', async () => {
  // One of the group's four kinds is chosen, which makes its box "some". The second code isn't in
  // the catalogue, and is gone from the saved text once a tick has rebuilt it.
  const { groups, press, saved, search, stateOf, texts, tick } = await openPii('EMAIL,FORMER_CODE');
  expect(stateOf('Select all Contact Details')).toBe('some');
  // Spaces around the query and its capitals must not matter.
  await search(' PHONE ');
  expect([groups(), texts('.tick')]).toEqual([['Contact Details'], ['Phone Number']]);
  await tick('Select all Contact Details');
  expect([stateOf('Select all Contact Details'), texts('.count')]).toEqual(['all', ['4 of 4']]);
  await press('Save');
  await tick('Select all Contact Details');
  expect([stateOf('Select all Contact Details'), texts('.count')]).toEqual(['none', ['0 of 4']]);
  // With nothing chosen this Save is refused, so the list below holds just the first one.
  await press('Save');
  expect(saved()).toEqual([{ piiTypes: CONTACT_DETAILS }]);
});

it('saves nothing when Enter ends a search', async () => {
  const { dialog, events, search } = await openPii('EMAIL');
  await search('passport');
  // Bubbles, so that handlers on the elements around the search box would see the key as well.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  dialog.querySelector('input.box')?.dispatchEvent(enter);
  expect(events).toEqual([]);
});

it('finds kinds and groups, and folds them as they were with the next step', async () => {
  const { dialog, groups, press, search, set, texts } = await openPii('');
  // The label of an open group's button begins with "Hide", so this lists the open groups.
  const openGroups = () => [...dialog.querySelectorAll('[aria-expanded=true]')].map(({ ariaLabel }) => ariaLabel);
  expect(openGroups()).toEqual(['Hide Contact Details', 'Hide Financial']);
  await press('Hide Financial');
  await press('Show UK IDs');
  expect(openGroups()).toEqual(['Hide Contact Details', 'Hide UK IDs']);

  // A query that fits a group's label shows all eight of its kinds, while "iban" fits a single
  // kind and leaves just that one.
  await search('financial');
  expect([groups(), texts('.tick')]).toEqual([['Financial'], expect.objectContaining({ length: 8 })]);
  await search('iban');
  expect([groups(), texts('.tick')]).toEqual([['Financial'], ['IBAN']]);
  await search('zzz');
  expect([groups(), texts('.line')]).toEqual([[], ['No types match.']]);

  // Another id makes it a new step, which clears the search and returns the groups to their
  // default folding.
  await set({ step: { ...step('extract-pii'), id: 'another' } });
  expect(openGroups()).toEqual(['Hide Contact Details', 'Hide Financial']);
});
