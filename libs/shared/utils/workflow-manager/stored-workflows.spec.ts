/*
 * Damages one part of a valid stored entry at a time and checks that `readSavedWorkflows` repairs
 * that part and keeps the rest. `read` lays the damage over the whole entry, and `withDocument`
 * does the same one level down, inside its document. The last test reads several entries together,
 * since clashing ids show up only in a list.
 */
import { getBlockByMethod } from '@orvend/core-utils';
import { fromPersistedSteps } from '@orvend/workflow-utils';
import { expect, it } from 'vitest';
import { readSavedWorkflows } from './stored-workflows';

const optimize = { blockMethod: 'optimize', blockName: 'Optimize PDF', parameterValues: { profile: 'print' } };
/**
 * `filePath` and `mode` hold what normalizing would fill in, so an undamaged entry comes back
 * equal to what was stored.
 */
const row = {
  id: 'w',
  name: 'Invoices',
  stepCount: 1,
  lastSavedAt: '2026-01-01T00:00:00.000Z',
  filePath: null,
  sourceFolder: '/in',
  mode: 'manual',
};
const whole = {
  ...row,
  document: {
    id: 'w',
    name: 'Invoices',
    description: '',
    steps: [optimize],
    schemaVersion: 3,
    createdAt: '',
    updatedAt: '',
  },
};
const read = (changes: object) => readSavedWorkflows([{ ...whole, ...changes }])[0];
const withDocument = (changes: object) => ({ document: { ...whole.document, ...changes } });

it('gives back a whole entry as it was stored, with what a later version added', () => {
  const later = { ...withDocument({ steps: [{ ...optimize, later: 1 }], later: 2 }), later: 3 };
  expect(read(later)).toEqual({ ...whole, ...later });
});

// A damaged step becomes an empty one instead of vanishing, so five stored steps stay five. A
// number such as 300 becomes the text '300', while a null setting has no usable text and is
// dropped.
it.each<[string, object, object]>([
  ['steps that are no list', withDocument({ steps: 'x' }), { document: { steps: [] } }],
  [
    'single steps, which keep their place',
    withDocument({ steps: [null, optimize, 'x', { ...optimize, parameterValues: [] }, { blockName: 7 }] }),
    { document: { steps: [{ blockMethod: '' }, optimize, { blockMethod: '' }, { parameterValues: {} }, {}] } },
  ],
  [
    'single settings',
    withDocument({ steps: [{ ...optimize, pauseForReview: 'x', parameterValues: { profile: null, dpi: 300 } }] }),
    { document: { steps: [{ ...optimize, parameterValues: { dpi: '300' } }] } },
  ],
  ['a name and a category', withDocument({ name: 7, category: {} }), { document: { name: 'Invoices' } }],
  ['folders', { sourceFolder: 7, manualRunFolders: 'x' }, { name: 'Invoices' }],
])('keeps all but damaged %s', (_, damage, expected) => {
  const entry = read(damage);
  expect(entry).toMatchObject(expected);
  expect(() => fromPersistedSteps(entry?.document?.steps ?? [], getBlockByMethod)).not.toThrow();
});

it('keeps the row of a workflow whose document is lost', () => {
  expect([read({ document: 'x' }), read({ document: null })]).toEqual([row, row]);
});

it('tells workflows apart that somebody has copied by hand', () => {
  // The third entry finds both 'w' and 'w-copy' taken, so the suffix is added twice. Equal times
  // leave the stored order as it is.
  const copies = readSavedWorkflows([whole, { ...whole, name: 'Copy' }, { ...whole, name: 'Another' }]);
  const ids = ['w', 'w-copy', 'w-copy-copy'];
  expect([copies.map(({ id }) => id), copies.map(({ document }) => document?.id)]).toEqual([ids, ids]);
});
