import type { AuthUser } from '@orvend/core-utils';

/** The initials of the first two words of the name, or else of the address; "" if there is neither. */
export function accountInitials(user: Pick<AuthUser, 'name' | 'email'> | null): string {
  const words = (user?.name?.trim() || user?.email?.trim() || '').split(/[\s@.]+/).filter(Boolean);
  return words
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0) ?? 0).toUpperCase())
    .join('');
}
