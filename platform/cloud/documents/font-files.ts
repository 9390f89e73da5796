/** This machine's file of a font such as "liberation/LiberationSans". */
export function fontFile(name: string, isBold: boolean, isItalic: boolean): string {
  const style = `${isBold ? 'Bold' : ''}${isItalic ? 'Italic' : ''}` || 'Regular';
  return `/usr/share/fonts/truetype/${name}-${style}.ttf`;
}
