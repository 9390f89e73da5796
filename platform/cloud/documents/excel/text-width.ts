/** In digits, which are Excel's measure for columns; the first that fits. */
const WIDTHS: readonly (readonly [RegExp, number])[] = [
  [/[\siljtfrI.,:;'’|()/-]/u, 0.6],
  [/[mwMW%@]/u, 1.6],
  [/\p{Lu}/u, 1.2],
  [/\p{Lo}/u, 2],
];

/** That of its longest line, in letters of usual size. */
export const textWidth = (text: string): number =>
  Math.max(
    ...text
      .split('\n')
      .map((line) =>
        Array.from(line).reduce((sum, sign) => sum + (WIDTHS.find(([form]) => form.test(sign))?.[1] ?? 1), 0),
      ),
  );

/** How many lines a text fills in a column of this width; each ends with a part of a word's white. */
export const linesIn = (text: string, width: number): number =>
  text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil((1.1 * textWidth(line)) / width)), 0);
