/** Turns the score of a label into what speaks for it: 0 is undecided. */
export type Curve = readonly [slope: number, start: number];

export const evidenceAt = (score: number, [slope, start]: Curve): number => slope * score + start;
/** How likely something is for which so much speaks. */
export const chanceBy = (evidence: number): number => 1 / (1 + Math.exp(-evidence));

/** Where nothing else is known: how sharply scores tell yes from no, and what they begin with. */
const USUAL = [5, 1.25] as const;
/** How many examples it takes to believe something else. */
const TRUST = [0.2, 1.25] as const;
const STEPS = 20;
/** How far a step may go, since it is right only nearby. */
const MOST = 2;
/** Smaller steps change no chance that matters. */
const LEAST = 0.01;

/**
 * Logistic regression of what examples were (1) or weren't (0) on their scores: some labels are much harder to tell than
 * others, and a high score says less of them.
 */
export function curveOf(examples: readonly (readonly [score: number, was: number])[]): Curve {
  let [slope, start]: [number, number] = [...USUAL];
  for (let step = 0; step < STEPS; step += 1) {
    let [bySlope, byStart] = [TRUST[0] * (slope - USUAL[0]), TRUST[1] * (start - USUAL[1])];
    let [slopes, both, starts]: [number, number, number] = [TRUST[0], 0, TRUST[1]];
    for (const [score, was] of examples) {
      const chance = chanceBy(evidenceAt(score, [slope, start]));
      const weight = chance * (1 - chance);
      bySlope += (chance - was) * score;
      byStart += chance - was;
      slopes += weight * score ** 2;
      both += weight * score;
      starts += weight;
    }
    const area = slopes * starts - both ** 2;
    const [steeper, higher] = [(both * byStart - starts * bySlope) / area, (both * bySlope - slopes * byStart) / area];
    const length = Math.abs(steeper) + Math.abs(higher);
    const share = Math.min(1, MOST / length);
    [slope, start] = [slope + share * steeper, start + share * higher];
    if (length < LEAST) break;
  }
  return [slope, start];
}
