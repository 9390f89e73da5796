import { Chooser } from './chooser';
import type { Said } from './places';

/** The value of a setting that fits a text best, and how likely it is; "" where the text says nothing of it. */
export interface Chosen {
  readonly value: string;
  readonly chance: number;
}

/** What was learned of a setting that has few values. */
export interface ChoiceLearned {
  readonly values: readonly string[];
  readonly weights: ReadonlyMap<string, number>;
}

/** Tells which value is meant of a setting that has few, and that people choose in many words: which way pages are turned. */
export class Choices {
  readonly #chooser: Chooser;

  constructor(
    readonly values: readonly string[],
    weights?: ReadonlyMap<string, number>,
  ) {
    this.#chooser = new Chooser(weights);
  }

  learn(examples: readonly (readonly [said: Said, value: string])[]): ChoiceLearned {
    const { values } = this;
    this.#chooser.learn(
      examples.map(([said, value]) => ({
        options: this.#optionsOf(said, true),
        right: values.indexOf(value),
        counts: [],
      })),
    );
    return { values, weights: this.#chooser.learned };
  }

  read(said: Said): Chosen {
    const chances = this.#chooser.chancesOf(this.#optionsOf(said, false));
    const chance = Math.max(...chances);
    return { value: this.values[chances.indexOf(chance)] ?? '', chance };
  }

  #optionsOf(said: Said, isLearning: boolean): Int32Array[] {
    const features = featuresOf(said);
    return this.values.map((value) =>
      this.#chooser.numbersOf(
        features.map((feature) => `${value} ${feature}`),
        isLearning,
      ),
    );
  }
}

function featuresOf({ words, standing }: Said): string[] {
  const plain = words.map(({ text }) => text.toLowerCase());
  const stems = words.map(({ stem }) => stem);
  return [
    ...new Set([
      '',
      ...stems,
      ...Object.entries(standing).map(([name, value]) => `beside ${name} ${value}`),
      ...plain.map((word, index) => `${plain[index - 1] ?? '^'} ${word}`),
      ...stems.map((stem, index) => `${stems[index - 2] ?? '^'} … ${stem}`),
    ]),
  ];
}
