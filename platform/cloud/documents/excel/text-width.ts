/** In letters of usual width: capital ones are wider, and Chinese ones twice as wide. */
export function textWidth(text: string): number {
  const widths = text.split('\n').map((line) => {
    const [wide, full] = [/[\p{Lu}mw%@]/gu, /\p{Lo}/gu].map((form) => line.match(form)?.length ?? 0);
    return line.length + 0.25 * (wide ?? 0) + (full ?? 0);
  });
  return Math.ceil(Math.max(...widths));
}

/** How many lines a text fills in a column of this width. */
export const linesIn = (text: string, width: number): number =>
  text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(textWidth(line) / width)), 0);
