import type { AuthUser } from '@orvend/core-utils';

/** Of the name's first two words, or of the address's; "" for somebody with neither. */
export function accountInitials(user: Pick<AuthUser, 'name' | 'email'> | null): string {
  const words = (user?.name?.trim() || user?.email?.trim() || '').split(/[\s@.]+/).filter(Boolean);
  return words
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0) ?? 0).toUpperCase())
    .join('');
}
