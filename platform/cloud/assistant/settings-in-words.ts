import type { AssistantBlock } from './assistant-request';
import { rangesOf } from './reading/page-numbers';
import type { Values } from './steps';

/** Which password it is, in the words of the step's settings. */
const ROLES: Readonly<Record<string, string>> = { userPassword: ' to open', ownerPassword: ' for permissions' };
const PAGES = ['pageIndices', 'page_index'];
/** Whoever sets these wants to read them, even the usual ones. */
const ALWAYS = ['permissions', 'pageIndices', 'amount'];
const FEW = 4;
/** More names than these fill the whole panel, and say nothing to whoever didn't ask for them. */
const MANY = 12;

/** "Pages 1–4", or "3 files: pages 1–4, pages 5–8, pages 9–12". */
function pagesInWords(value: string): string {
  const files = value
    .split('|')
    .map((part) => `${part.includes(',') ? 'pages' : 'page'} ${rangesOf(part.split(','), '–')}`);
  const [first = ''] = files;
  if (files.length === 1) return first;
  const named = files.length > FEW ? [...files.slice(0, FEW - 1), '…', files.at(-1)] : files;
  return `${files.length} files: ${named.join(', ')}`;
}

/** Several codes lead to the same account or card. */
const FAMILIES: readonly (readonly [code: RegExp, name: string])[] = [
  [/^(?:BANK|IBAN|INTERNATIONAL_BANK|SWIFT)/, 'bank accounts'],
  [/^CREDIT_DEBIT/, 'payment cards'],
];
export const kindInWords = (code: string): string =>
  FAMILIES.find(([family]) => family.test(code))?.[1] ?? code.replaceAll('_', ' ').toLowerCase();

/** "French, page 3, a password of 10 characters": what differs from a step's usual settings. */
export const settingsInWords = (
  { params = [] }: Pick<AssistantBlock, 'params'>,
  values: Values,
  withUsual = false,
): string =>
  params
    .flatMap(({ name, type, allowed, default: usual }): string[] => {
      const value = values[name];
      const isUsual = value === usual && !ALWAYS.includes(name);
      // For pages, -1 stands for all.
      if (!value || (isUsual && !withUsual) || name === 'boundingBox' || value === '-1') return [];
      if (type === 'password') return [`a password${ROLES[name] ?? ''} of ${value.length} characters`];
      if (PAGES.includes(name)) return [pagesInWords(value)];
      if (name === 'opacity') return [`${Math.round(Number(value) * 100)} % opaque`];
      const parts = value.split(',').map((part) => {
        const label = allowed?.find((choice) => choice.value === part)?.label;
        return label ?? (name === 'piiTypes' ? kindInWords(part) : part);
      });
      const names = [...new Set(parts)];
      if (names.length > MANY && !withUsual) names.splice(FEW, Infinity, `and ${names.length - FEW} more`);
      return [`${name === 'permissions' ? 'others may still: ' : ''}${names.join(', ')}`];
    })
    .join(', ');
