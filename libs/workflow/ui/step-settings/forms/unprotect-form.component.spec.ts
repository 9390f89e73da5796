/*
 * Checks that the password is optional and stored as typed, and that the help text follows the
 * preview's columns.
 */
import { step } from '../../builder/testing/step';
import { openSettings } from '../testing/open-settings';

it('takes one password, or none, and knows of columns once they are there', async () => {
  const { dialog, events, press, set, texts, type } = await openSettings({ step: step('unprotect-pdf') });
  expect(texts('.label, .help, .note')).toEqual([
    'Current password',
    'The password the files are protected with.',
    'Files with a different password will fail and show up in History with the reason.',
  ]);
  await press('Save');
  await type('Current password', 'winter, 2031');
  // Columns that arrive while the window is open must change the help without losing the typed
  // password, which the next Save still stores.
  await set({ dataPreview: { columns: ['pw'], rows: [], totalRowCount: 0 } });
  expect(texts('.help')).toEqual([
    'The password the files are protected with. Use { } to take it from a column when each file has its own.',
  ]);
  expect(dialog.querySelector('[aria-label="Insert a column"]')).toBeTruthy();
  await press('Save');
  // The comma and the space stay: the text is one password, not a list.
  expect(events).toMatchObject([
    ['saved', { parameterValues: { password: '' } }],
    ['saved', { parameterValues: { password: 'winter, 2031' } }],
  ]);
});
