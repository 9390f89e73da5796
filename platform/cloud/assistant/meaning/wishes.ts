import { chanceBy } from './chances';
import { shuffled } from './shuffled';

const [ROUNDS, RATE, SHRINK] = [5, 0.03, 0.01];

/** How likely it is that a part of a text asks for something, by what is seen in it. */
export const chanceToAsk = (sight: Float32Array, weights: Float32Array): number =>
  chanceBy(sight.reduce((sum, seen, index) => sum + seen * (weights[index] ?? 0), weights.at(-1) ?? 0));

/** Learns to tell what asks for something from mere talk (logistic regression by AdaGrad). */
export function learnToAsk(parts: readonly (readonly [sight: Float32Array, asks: boolean])[]): Float32Array {
  const weights = new Float32Array((parts[0]?.[0].length ?? 0) + 1);
  const squares = new Float32Array(weights.length).fill(1);
  for (let round = 0; round < ROUNDS; round += 1)
    for (const index of shuffled(parts.length)) {
      const [sight = new Float32Array(), asks = false] = parts[index] ?? [];
      const error = Number(asks) - chanceToAsk(sight, weights);
      for (const [at, weight] of weights.entries()) {
        const pull = error * (sight[at] ?? 1) - SHRINK * weight;
        const square = (squares[at] ?? 0) + pull ** 2;
        squares[at] = square;
        weights[at] = weight + (RATE * pull) / Math.sqrt(square);
      }
    }
  return weights;
}
