/** Checks for what comes from outside: the page, files, the network. */
export type Shape<T> = (value: unknown) => value is T;
type Fields = Record<string, (value: unknown) => boolean>;

export const isText = (value: unknown): value is string => typeof value === 'string';
export const isFilledText = (value: unknown): value is string => isText(value) && value !== '';
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';
export const isNumber = (value: unknown): value is number => typeof value === 'number';
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isListOf =
  <T>(isItem: Shape<T>) =>
  (value: unknown): value is T[] =>
    Array.isArray(value) && value.every(isItem);

export const isMapOf =
  <T>(isItem: Shape<T>) =>
  (value: unknown): value is Record<string, T> =>
    isRecord(value) && Object.values(value).every(isItem);

/** Every named field holds what its check asks for; other fields are left to whoever reads them. */
export const hasFields = (value: Record<string, unknown>, required: Fields, optional: Fields = {}): boolean =>
  Object.entries(required).every(([name, isRight]) => isRight(value[name])) &&
  Object.entries(optional).every(([name, isRight]) => value[name] === undefined || isRight(value[name]));
