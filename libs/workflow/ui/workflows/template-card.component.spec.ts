/*
 * Renders the card with documents that differ only in their number of steps, and checks the icons,
 * the text line, the tint and the emitted template. Inputs changed through `set` stay for the rest
 * of a test, so later expectations build on earlier ones.
 */
import type { WorkflowDocument } from '@orvend/core-utils';
import { WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { render } from '../builder/testing/render';
import { TemplateCardComponent, stepCountLabel } from './template-card.component';

const unknownStep = { blockMethod: 'later', blockName: 'Later', parameterValues: {} };
const templateOf = (count: number): WorkflowDocument => ({
  ...WORKFLOW_TEMPLATES[0]!,
  name: 'Archive',
  description: 'Keeps them.',
  steps: Array.from({ length: count }, () => unknownStep),
});

// Five steps draw four icons and one more tile saying "+1". Icon tiles have no text, so
// `filter(Boolean)` leaves the counter alone.
it.each([
  [0, 0, []],
  [4, 4, []],
  [5, 4, ['+1']],
  [6, 4, ['+2']],
])('shows %i steps as %i icons and %j', async (count, icons, more) => {
  const { all, texts } = await render(TemplateCardComponent, { template: templateOf(count) });
  expect(all('.tile path')).toHaveLength(icons);
  expect(texts('.tile').filter(Boolean)).toEqual(more);
  expect(texts('.line')).toEqual([stepCountLabel(count)]);
});

it('counts its tints round, and describes itself when there is room', async () => {
  const { all, texts, set } = await render(TemplateCardComponent, { template: templateOf(1) });
  const tints = [];
  // JavaScript's remainder keeps the sign: -1 % 3 is -1, and adding 3 makes it 2. Without that
  // step the card would get a tint of -1.
  for (const tint of [0, 1, 2, 3, -1]) {
    await set({ tint });
    tints.push(all('button')[0]?.dataset['tint']);
  }
  expect(tints).toEqual(['0', '1', '2', '0', '2']);
  expect(texts('.line')).toEqual(['1 step']);
  await set({ variant: 'detailed' });
  expect(texts('.line')).toEqual(['Keeps them.']);
});

it('hands back the very template it shows', async () => {
  const template = templateOf(1);
  const { all, events } = await render(TemplateCardComponent, { template });
  all('button')[0]?.click();
  expect(events).toHaveLength(1);
  // `toBe` asks for the same object; an equal copy would fail.
  expect((events[0] as unknown[])[1]).toBe(template);
});
