import type { AssistantBlock } from './assistant-request';

type Parameter = NonNullable<AssistantBlock['params']>[number];

/** What people say, and the word that the blocks' own texts have for it. */
const SYNONYMS: Record<string, string> = {
  blacken: 'redact',
  censor: 'redact',
  compress: 'minimal',
  encrypt: 'protect',
  join: 'combine',
  left: 'counter',
  lock: 'protect',
  logo: 'watermark',
  right: 'clockwise',
  shrink: 'minimal',
  small: 'minimal',
  smaller: 'minimal',
  turn: 'rotate',
  unlock: 'unprotect',
};

/** Words that say nothing about which step is meant. */
const COMMON = `
  a add all an and any are as be by can do document documents every everything file files for from i in is it its make
  me my of on or pdf please specific that the them these this those to using want with you
`.split(/\s+/);

/** The words of a text in a form in which "rotated", "rotating" and "rotate" are one. */
export function wordsOf(text: string): string[] {
  const words = text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];
  return words.filter((word) => !COMMON.includes(word)).map((word) => stem(SYNONYMS[word] ?? word));
}

function stem(word: string): string {
  if (word.length < 5) return word.replace(/s$/, '');
  return word.replace(/(able|ation|ition|ession|ess|ing|ed|es|s|e)$/, '').replace(/(.)\1$/, '$1');
}

/** "to Word", "into images": the target decides between a conversion and the way back. */
function targetsOf(text: string): string[] {
  const targets = text.toLowerCase().matchAll(/\b(?:to|into|as)\s+(?:an?\s+)?([\p{L}\d]+)/gu);
  return [...targets].map(([, target = '']) => `to:${stem(target)}`);
}

/** The blocks that a text speaks of, the best match first; words that few blocks have count most. */
export function rankBlocks(text: string, blocks: AssistantBlock[]): { block: AssistantBlock; score: number }[] {
  const described = blocks.map((block) => ({ block, weights: weightsOf(block) }));
  const asked = new Set([...wordsOf(text), ...targetsOf(text)]);
  const rarity = (word: string): number => {
    const owners = described.filter(({ weights }) => weights.has(word)).length;
    return Math.log((blocks.length + 1) / (owners + 0.5));
  };
  return described
    .map(({ block, weights }) => ({
      block,
      score: [...asked].reduce((sum, word) => sum + (weights.get(word) ?? 0) * rarity(word), 0),
    }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score);
}

function weightsOf(block: AssistantBlock): Map<string, number> {
  const weights = new Map<string, number>();
  const add = (text: string, weight: number): void => {
    for (const word of [...wordsOf(text), ...targetsOf(text)])
      weights.set(word, Math.max(weight, weights.get(word) ?? 0));
  };
  add(block.name, 3);
  for (const parameter of block.params ?? []) {
    add(parameter.label, 1);
    // "to" and "Word (.docx)" together say what the step converts to.
    for (const choice of parameter.allowed ?? []) add(`${parameter.name} ${choice.label}`, 1);
  }
  add(block.description, 1);
  return weights;
}

/** The values that a text gives for a block's parameters; `quotes` holds what stood between quotation marks. */
export function parametersIn(text: string, block: AssistantBlock, quotes: string[]): Record<string, string> {
  const found = (block.params ?? []).flatMap((parameter) => {
    const value = valueIn(text, parameter, quotes);
    return value === undefined ? [] : [[parameter.name, value]];
  });
  return Object.fromEntries(found) as Record<string, string>;
}

function valueIn(text: string, parameter: Parameter, quotes: string[]): string | undefined {
  const asked = wordsOf(text);
  const mentioned = wordsOf(parameter.label).some((word) => asked.includes(word));
  if (parameter.allowed) {
    const matches = parameter.allowed
      .map(({ value, label }) => ({
        value,
        hits: wordsOf(`${value} ${label}`).filter((word) => asked.includes(word)).length,
      }))
      .filter(({ hits }) => hits > 0)
      .sort((a, b) => b.hits - a.hits);
    const chosen = parameter.type === 'choice' ? matches.slice(0, 1) : matches;
    return chosen.length > 0 ? chosen.map(({ value }) => value).join(',') : undefined;
  }
  if (parameter.label.includes('0-based') && parameter.type === 'text') {
    const pages = text.match(/\d+/g)?.map((page) => Number(page) - 1);
    return pages?.join(',');
  }
  const isFree = parameter.type === 'text' || parameter.type === 'password';
  return isFree && mentioned ? quotes.shift() : undefined;
}
