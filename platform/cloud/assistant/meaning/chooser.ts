import { shuffled } from './shuffled';

/** Several options, each by the numbers of its features, and which of them was right. */
export interface Choice {
  readonly options: readonly Int32Array[];
  readonly right: number;
  /** How many options each one stands for that were left out. */
  readonly counts: readonly number[];
}

const ROUNDS = 5;
const RATE = 0.1;
/** Keeps weights small that few choices ask for. */
const SHRINK = 1e-3;
/** Of a million features, most weigh less, and change nothing. */
const SLIGHT = 0.05;
/** What is nearly right already teaches nothing. */
const LEAST = 1e-3;

/** Learns to tell which of several options is meant, and how likely each is (logistic regression by AdaGrad). */
export class Chooser {
  readonly #numbers = new Map<string, number>();
  #weights: Float32Array;

  constructor(learned: ReadonlyMap<string, number> = new Map()) {
    for (const feature of learned.keys()) this.#numbers.set(feature, this.#numbers.size);
    this.#weights = Float32Array.from(learned.values());
  }

  /** The weight of each feature that makes a difference. */
  get learned(): ReadonlyMap<string, number> {
    const weights = [...this.#numbers].map(([feature, at]) => [feature, this.#weights[at] ?? 0] as const);
    return new Map(weights.filter(([, weight]) => Math.abs(weight) > SLIGHT));
  }

  /** The numbers of features. Unknown ones get theirs only while it learns. */
  numbersOf(features: readonly string[], isLearning = false): Int32Array {
    const numbers = new Int32Array(features.length);
    let count = 0;
    for (const feature of features) {
      let number = this.#numbers.get(feature);
      if (number === undefined && isLearning) this.#numbers.set(feature, (number = this.#numbers.size));
      if (number !== undefined) numbers[count++] = number;
    }
    return numbers.subarray(0, count);
  }

  chancesOf(options: readonly Int32Array[], counts: readonly number[] = []): number[] {
    const scores = options.map((features, option) => {
      let score = Math.log(counts[option] ?? 1);
      for (const feature of features) score += this.#weights[feature] ?? 0;
      return score;
    });
    const best = Math.max(...scores);
    const powers = scores.map((score) => Math.exp(score - best));
    const all = powers.reduce((sum, power) => sum + power, 0);
    return powers.map((power) => power / all);
  }

  learn(choices: readonly Choice[]): void {
    this.#weights = new Float32Array(this.#numbers.size);
    const squares = new Float32Array(this.#numbers.size).fill(0.01);
    const order = shuffled(choices.length);
    for (let round = 0; round < ROUNDS; round += 1)
      for (const index of order) {
        const { options = [], right = 0, counts } = choices[index] ?? {};
        for (const [option, chance] of this.chancesOf(options, counts).entries()) {
          const error = Number(option === right) - chance;
          if (Math.abs(error) < LEAST) continue;
          for (const feature of options[option] ?? []) {
            const weight = this.#weights[feature] ?? 0;
            const pull = error - SHRINK * weight;
            const square = (squares[feature] ?? 0) + pull ** 2;
            squares[feature] = square;
            this.#weights[feature] = weight + (RATE * pull) / Math.sqrt(square);
          }
        }
      }
  }
}
