/** One picture of the icon set. Informing icons are drawn in outline, icons of controls solid. */
export interface IconDefinition {
  readonly name: string;
  readonly weight: 'outline' | 'solid';
  /** The whole SVG file: one path in a drawing area that starts at 0 0. */
  readonly svg: string;
}

/** What `orvend-icon` draws. */
export interface SvgIcon {
  readonly name: string;
  readonly viewBox: string;
  readonly content: string;
}

const DRAWING = /viewBox="0 0 (\d+) (\d+)".*?(<path d="[^"]+")/s;

/** Gives the drawing empty space above and below, by default 5 % of its height. */
export function faToSvgIcon(icon: IconDefinition, padding?: number): SvgIcon {
  const [, width = '0', height = '0', path = '<path'] = DRAWING.exec(icon.svg) ?? [];
  const margin = padding || Number(height) * 0.05;
  return {
    name: icon.name,
    viewBox: `0 ${-margin} ${width} ${Number(height) + 2 * margin}`,
    content: `${path}/>`,
  };
}
