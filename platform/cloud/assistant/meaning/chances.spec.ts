/*
 * Checks that the chances a fitted curve gives its own examples average out to the share that has
 * the label.
 */
import { expect, it } from 'vitest';
import { chanceBy, curveOf, evidenceAt } from './chances';

it('is as sure of a label as its examples are, also where nearly all have it', () => {
  for (const [yes, no] of [
    [1500, 60],
    [300, 5],
    [40, 4000],
  ] as const) {
    const examples = Array.from({ length: yes + no }, (_, index): [number, number] => {
      const was = Number(index < yes);
      // Scores run from 0 to 0.9 without the label and from 1 to 1.9 with it, so they never
      // overlap.
      return [was + (index % 10) / 10, was];
    });
    const curve = curveOf(examples);
    const sum = examples.reduce((all, [score]) => all + chanceBy(evidenceAt(score, curve)), 0);
    // One digit lets the mean be off by less than 0.05: 1500 of 1560 is about 0.96.
    expect(sum / (yes + no)).toBeCloseTo(yes / (yes + no), 1);
  }
});
