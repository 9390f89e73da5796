import { ALL_RIGHTS } from '../reading/rights';
import type { Term } from '../reading/terms';
import { FINDERS } from '../steps';
import type { StepRow, Values } from '../steps';

/** Adds to what was said, or to what is there. */
export const MORE = /\b(?:too|also|as well|forgot\w*|still|not (?:just|only))\b/i;
/** "Also the dates" adds to a list, "only the dates" replaces it. */
const INSTEAD =
  /^no i\b|(?<!\bnot )\b(?:only|just|instead|rather|wrong|mean|meant|sorry|typo|enough|not (?:page )?\d+)\b/;
/** "1 and 2 belong together": they make one file. */
const TOGETHER = /\btogether\b/i;
/** Between the parts of a list; several pages make one file. */
export const jointOf = ({ id }: StepRow): string => (id === 'split-pdf' ? '|' : ',');
/** A setting that is empty on purpose. */
export const NONE = 'none';

/** A value as the step's setting has it. */
export function settingOf(
  { id }: StepRow,
  { kind, value }: Term,
  { text }: { readonly text: string },
  standing: string | undefined,
): string {
  if (kind === 'rights' && value.startsWith('-')) {
    const banned = value.slice(1).split(',');
    // A new lock allows printing, and nothing else.
    return (
      (standing || 'print')
        .split(',')
        .filter((right) => !banned.includes(right))
        .join(',') || NONE
    );
  }
  // "They must also be able to copy"
  if (kind === 'rights' && standing && value !== NONE && !INSTEAD.test(text) && !/\bnothing\b/i.test(text))
    return ALL_RIGHTS.filter((right) => `${standing},${value}`.split(',').includes(right)).join(',');
  if (kind === 'cut') return value;
  if (kind !== 'pages') return value;
  if (id === 'split-pdf')
    return /\b(?:together|only|just|keep|extract|an? (?:separate|new|own|single|extra)|one (?:separate|new|file|pdf|document))\b/.test(
      text,
    )
      ? value.replaceAll('|', ',')
      : value;
  if (id !== 'pdf-to-image') return value.replaceAll('|', ',');
  const ends = value.split('|').map((group) => group.split(','));
  return ends
    .map((group) => [...new Set([group[0], group.at(-1)])].map((page) => Number(page) + 1).join('-'))
    .join(', ');
}

/** What shall be hidden is left out again only where somebody says so. */
const isInstead = ({ id }: StepRow, text: string): boolean =>
  (FINDERS.includes(id) ? /\b(?:only|instead)\b/i : INSTEAD).test(text) && !MORE.test(text);

/** New values together with those that a step has: lists grow, unless somebody wants others instead. */
export function grownBy(row: StepRow, standing: Values, values: Values, { text }: { readonly text: string }): Values {
  const joint = jointOf(row);
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => {
      const old = standing[name];
      if (!old || !value || !row.lists?.includes(name) || isInstead(row, text)) return [name, value];
      // "1 and 2 belong together": they leave the files that they were in.
      const taken = row.id === 'split-pdf' && TOGETHER.test(text) ? value.split(/[|,]/) : [];
      const others = old.split(joint).map((part) =>
        part
          .split(',')
          .filter((page) => !taken.includes(page))
          .join(),
      );
      if (taken.length > 0)
        return [
          name,
          [value, ...others]
            .filter(Boolean)
            .sort((a, b) => Number.parseInt(a, 10) - Number.parseInt(b, 10))
            .join(joint),
        ];
      return [name, [...new Set([...old.split(joint), ...value.split(joint)])].join(joint)];
    }),
  );
}
