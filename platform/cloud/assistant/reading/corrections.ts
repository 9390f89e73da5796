const WORD = String.raw`[\p{L}\d][\p{L}\d-]*`;
/** "Tim, not Tom" */
const INSTEAD = new RegExp(String.raw`(?<right>${WORD}),? (?:and |but )?(?:not|instead of) (?<wrong>${WORD})`, 'iu');

/** What becomes of a value when a text only says what is wrong in it: "Livery 2025" by "it’s 2026 now". */
export function correctedBy(text: string, value: string): string | undefined {
  const { right = '', wrong = '' } = INSTEAD.exec(text)?.groups ?? {};
  const words = value.split(' ');
  if (words.length > 1 && words.includes(wrong)) return words.map((word) => (word === wrong ? right : word)).join(' ');
  const [number = '', ...others] = text.match(/\d+/g) ?? [];
  const [old = '', ...rest] = value.match(/\d+/g) ?? [];
  const isOne = others.length + rest.length === 0 && number.length > 1 && number.length === old.length;
  return isOne && number !== old ? value.replace(old, number) : undefined;
}
