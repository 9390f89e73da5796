/*
 * Drives the form for words and phrases through the settings window, with keys, pasting, the mouse
 * and changes of focus. `openWords` opens a step with the given stored text and returns helpers
 * for pressing keys and reading terms. Synthetic keys don't write into an input, so the tests set
 * its value themselves and check whether the form took the key.
 */
import { step } from '../../builder/testing/step';
import { openSettings } from '../testing/open-settings';
import { StepFormState } from '../step-form-state';

async function openWords(texts = '') {
  const window = await openSettings({ step: step('extract-text-bounding-boxes', { texts }) });
  const input = window.dialog.querySelector<HTMLInputElement>('input[aria-label="Words and phrases"]');
  if (!input) throw new Error('No box for words');
  /** Whether the form handled the key in place of the text box. */
  const key = async (name: string, target: Element = input, repeat = false) => {
    // Must be cancelable, or `defaultPrevented` would stay false even when the form handles the
    // key.
    const event = new KeyboardEvent('keydown', { key: name, repeat, bubbles: true, cancelable: true });
    target.dispatchEvent(event);
    await window.settled();
    return event.defaultPrevented;
  };
  return {
    ...window,
    input,
    key,
    terms: () => window.texts('.term'),
    // Expects the key to be handled and the box to be emptied, so each call is a check as well.
    enter: async (text: string, name = 'Enter') => {
      input.value = text;
      expect(await key(name)).toBe(true);
      expect(input.value).toBe('');
    },
    saved: () => window.events.map((event) => (event as [string, { parameterValues: object }])[1].parameterValues),
  };
}

it('stores the words in their order, with commas only between them', async () => {
  const { enter, errors, input, press, saved, settled, terms, texts } = await openWords();
  expect(texts('.note')).toEqual(['Redact PDF (the next step) blacks out every match.']);
  await press('Save');
  expect(errors()).toEqual(['Add at least one word or phrase.']);
  await enter('confidential');
  // The comma inside is dropped, since commas separate the stored terms. The next entry holds
  // nothing but a comma and adds no term; the exact repeat is ignored, but a different capital
  // makes a new term.
  await enter(' paid, in full ', ',');
  await enter(' , ');
  await enter('confidential');
  await enter('Confidential');
  // Text that was typed without Enter is added when the person leaves the input, once the mouse button is released.
  input.focus();
  input.value = 'draft copy';
  document.dispatchEvent(new Event('pointerdown'));
  input.blur();
  await settled();
  // Still three terms: the draft copy waits for the release, although the input has lost its
  // focus.
  expect(terms()).toHaveLength(3);
  document.dispatchEvent(new Event('pointerup'));
  await settled();
  expect([terms(), errors()]).toEqual([['confidential', 'paid in full', 'Confidential', 'draft copy'], []]);
  await press('Save');
  expect(saved()).toEqual([{ texts: 'confidential,paid in full,Confidential,draft copy' }]);
});

it('ends a word with a comma, but no amount', async () => {
  const { input, key, terms } = await openWords();
  const type = async (text: string): Promise<void> => {
    // A sign is added to the box unless the form has handled its key, as a browser would do.
    for (const sign of text) if (!(await key(sign))) input.value += sign;
  };
  // The comma in "EUR 12,50" belongs to an amount and becomes a point, whereas "4712,4713,4714"
  // falls apart into three terms.
  for (const text of ['Contract 4711, Miller,1.284,77', '4712,4713,4714', 'EUR 12,50', '1,284,770.5']) {
    await type(text);
    await key('Enter');
  }
  const amounts = ['1.284.77', 'EUR 12.50', '1.284.770.5'];
  expect(terms()).toEqual(['Contract 4711', 'Miller', amounts[0], '4712', '4713', '4714', ...amounts.slice(1)]);
});

it('takes each line of a pasted list as a word of its own', async () => {
  const { input, settled, terms } = await openWords('paid');
  // Covers both kinds of line break, a blank line, a comma within a line, a repeated name and a
  // break at the end.
  const clipboardData = { getData: () => 'Müller\r\n\r\nSmith, John\nWeber\nMüller\n' };
  // The spy lets the real method run, and counts that the whole paste is stored in one go.
  const store = vi.spyOn(StepFormState.prototype, 'set');
  input.dispatchEvent(Object.assign(new Event('paste', { cancelable: true }), { clipboardData }));
  await settled();
  expect([terms(), input.value]).toEqual([['paid', 'Müller', 'Smith John', 'Weber'], '']);
  expect(store).toHaveBeenCalledOnce();
});

it('takes words away by mouse and by keyboard, and stays ready for the next one', async () => {
  // The empty part between two commas gives no term, and the space before "void" is trimmed.
  const { button, input, key, press, terms } = await openWords('paid, void,,draft,copy');
  expect([terms(), document.activeElement]).toEqual([['paid', 'void', 'draft', 'copy'], input]);
  // Backspace must leave the terms alone while the box has text, and also while the key is held
  // down from clearing it. A fresh press in the empty box takes the last term, "copy".
  input.value = 'x';
  await key('Backspace');
  expect(terms()).toHaveLength(4);
  input.value = '';
  await key('Backspace', input, true);
  expect(terms()).toHaveLength(4);
  await key('Backspace');
  await press('Remove void');
  expect([terms(), document.activeElement]).toEqual([['paid', 'draft'], input]);
  await key('Delete', button('Remove draft'));
  expect([terms(), document.activeElement]).toEqual([['paid'], input]);
});

it('forgets a half-typed word with the next step, and changes nothing unasked', async () => {
  const { input, press, saved, set } = await openWords('paid, void');
  // Set without Enter or leaving the box, so the word must not reach the saved text.
  input.value = 'half';
  await press('Save');
  await set({ step: step('extract-text-bounding-boxes', { texts: 'other' }) });
  expect(input.value).toBe('');
  await press('Save');
  // The space after the comma survives, which shows that saving without a change doesn't rewrite
  // the stored text.
  expect(saved()).toEqual([{ texts: 'paid, void' }, { texts: 'other' }]);
});
