/*
 * Tests the password form inside the real settings window, from typing and ticking to the values
 * that Save sends. `openProtect` opens the window for a `protect-pdf` step and adds helpers for
 * the permission checkboxes. The tests cover the order in which permissions are stored, the error
 * for a lacking password, an untouched list, passwords from columns and the hints on permissions
 * that don't take effect.
 */
import { step } from '../../builder/testing/step';
import { openSettings } from '../testing/open-settings';

/**
 * The form asks just whether there are columns, so no rows are needed.
 */
const COLUMNS = { columns: ['open_pw', 'owner_pw'], rows: [], totalRowCount: 0, fileName: 'staff.csv' };

async function openProtect(values = {}, inputs = {}) {
  const window = await openSettings({ step: step('protect-pdf', values), ...inputs });
  const ticks = () => [...window.dialog.querySelectorAll<HTMLLabelElement>('.tick')];
  return {
    ...window,
    // Each event is a pair of a name and its data; this keeps the parameter values of each, so
    // that index 1 is the second save.
    saved: () => window.events.map((event) => (event as [string, { parameterValues: unknown }])[1].parameterValues),
    // The labels of the checked boxes, in the order on screen.
    allowed: () => ticks().flatMap((tick) => (tick.querySelector('input')?.checked ? [tick.textContent.trim()] : [])),
    // A label that doesn't exist clicks nothing, so a typing error shows up in the expectations
    // that follow.
    tick: async (label: string) => {
      ticks()
        .find(({ textContent }) => textContent.trim() === label)
        ?.click();
      await window.settled();
    },
  };
}

it('stores both passwords as typed, and the permissions in their order', async () => {
  const { allowed, dialog, press, saved, texts, tick, type } = await openProtect();
  expect(texts('.label, .tick, .help')).toEqual([
    'Password to open',
    'Optional. People need it to open the file.',
    'Password for permissions',
    'Needed for the permissions below.',
    'What people can do without it',
    ...['Print', 'Edit', 'Copy text and images', 'Add comments', 'Fill forms and sign', 'Reorder pages'],
    'Print high quality',
  ]);
  expect(dialog.querySelectorAll('input[type=password]')).toHaveLength(2);
  expect(allowed()).toEqual(['Print']);
  await type('Password to open', ' open, sesame ');
  await type('Password for permissions', 'own');
  // Ticked in the opposite order to the one on screen, to show that the stored order doesn't
  // depend on the clicks.
  await tick('Reorder pages');
  await tick('Edit');
  await press('Save');
  // `print` was ticked from the start. The spaces and the comma of the first password are kept.
  expect(saved()).toEqual([
    { userPassword: ' open, sesame ', ownerPassword: 'own', permissions: 'print,modify,assemble' },
  ]);
});

it('asks for the password that permissions need, unless there are none', async () => {
  const { box, errors, press, saved, texts, tick, type } = await openProtect();
  // A password that is typed right away has to keep others from opening the files.
  expect(document.activeElement).toBe(box('Password to open'));
  // The error has to wait for Save, even though the form opens with Print ticked and no password.
  expect(errors()).toEqual([]);
  await press('Save');
  expect(errors()).toEqual(['Permissions need a password for permissions. Set one, or clear the permissions.']);
  await type('Password for permissions', 'own');
  expect(errors()).toEqual([]);
  await type('Password for permissions', '');
  // Clears the one permission that was ticked, so an empty password is accepted now.
  await tick('Print');
  await press('Save');
  // One entry proves that the first Save, which showed the error, sent nothing.
  expect(saved()).toEqual([{ userPassword: '', ownerPassword: '', permissions: '' }]);
  await type('Password for permissions', 'own');
  // Nothing is ticked at this point, so each click adds a permission, from the last to the first.
  for (const label of texts('.tick').reverse()) await tick(label);
  await press('Save');
  expect(saved()[1]).toMatchObject({ permissions: 'print,modify,copy,annotate,form,assemble,print-hq' });
});

it('keeps a stored list that nobody touches, in its order and with what it can’t show', async () => {
  // Has a space, an order unlike the one on screen, and `fax`, which has no checkbox.
  const values = { ownerPassword: 'own', permissions: 'form, copy,fax' };
  const { allowed, press, saved, tick } = await openProtect(values);
  expect(allowed()).toEqual(['Copy text and images', 'Fill forms and sign']);
  await press('Save');
  await tick('Print');
  await press('Save');
  // The first save returns the string unchanged. Ticking Print rebuilds it from the checkboxes,
  // which sorts it and drops `fax`.
  expect(saved()).toMatchObject([values, { permissions: 'print,copy,form' }]);
});

it('takes each password from a column of its own', async () => {
  // The test's document has no layout, and so no `IntersectionObserver`.
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe = () => undefined;
      disconnect = () => undefined;
    },
  );
  const { dialog, press, saved, settled, texts } = await openProtect({}, { dataPreview: COLUMNS });
  expect(texts('.help')).toEqual([
    'Optional. People need it to open the file. Use { } to take it from a column when each file has its own.',
    'Needed for the permissions below. Use { } to take it from a column.',
  ]);
  // Each password field has such a button; the second one belongs to the password for permissions.
  const [, second] = dialog.querySelectorAll<HTMLElement>('[aria-label="Insert a column from staff.csv"]');
  second?.click();
  await settled();
  document.querySelector<HTMLElement>('[aria-label="Insert open_pw variable"]')?.click();
  await settled();
  // Both fields stay masked, also the one that now holds a column.
  expect(dialog.querySelectorAll('input[type=password]')).toHaveLength(2);
  await press('Save');
  // The placeholder itself is stored, not a value from a row.
  expect(saved()).toEqual([{ userPassword: '', ownerPassword: '{{open_pw}}', permissions: 'print' }]);
});

it('says when people can do what isn’t ticked all the same', async () => {
  const { texts, tick, type } = await openProtect();
  await type('Password to open', 'same');
  await type('Password for permissions', 'same');
  expect(texts('.help').at(-1)).toMatch(/^With the same password for both, everyone/);
  await type('Password for permissions', '');
  // With no permission left and no password for permissions, the other hint takes over.
  await tick('Print');
  expect(texts('.help').at(-1)).toMatch(/^Without a password for permissions, everyone/);
});
