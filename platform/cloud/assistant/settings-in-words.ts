import type { AssistantBlock } from './assistant-request';
import type { Values } from './steps';

/** Which password it is, in the words of the step's settings. */
const ROLES: Readonly<Record<string, string>> = { userPassword: ' to open', ownerPassword: ' for permissions' };
const PAGES = ['pageIndices', 'page_index'];
/** "0,1|4" is "1, 2 | 5" for people. */
const pagesInWords = (value: string): string =>
  `page ${value
    .replace(/\d+/g, (page) => String(Number(page) + 1))
    .replaceAll(',', ', ')
    .replaceAll('|', ' | ')}`;

/** "French, page 3, a password of 10 characters": what differs from a step's usual settings. */
export const settingsInWords = (
  { params = [] }: Pick<AssistantBlock, 'params'>,
  values: Values,
  withUsual = false,
): string =>
  params
    .flatMap(({ name, type, allowed, default: usual }): string[] => {
      const value = values[name];
      if (!value || (value === usual && !withUsual) || name === 'boundingBox') return [];
      if (type === 'password') return [`a password${ROLES[name] ?? ''} of ${value.length} characters`];
      if (PAGES.includes(name)) return [pagesInWords(value)];
      const parts = value.split(',').map((part) => {
        const label = allowed?.find((choice) => choice.value === part)?.label;
        return label ?? (name === 'piiTypes' ? part.replaceAll('_', ' ').toLowerCase() : part);
      });
      return [`${name === 'permissions' ? 'others may still: ' : ''}${parts.join(', ')}`];
    })
    .join(', ');
