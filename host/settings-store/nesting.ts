/** Far more levels than any setting has. JSON with some thousand levels can be read, but not written again. */
const MOST_LEVELS = 1_000;

export const isTooDeep = (value: unknown, levels = MOST_LEVELS): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((member: unknown) => isTooDeep(member, levels - 1)));
