import { logger } from '../tools/logger';
import type { AuthUser } from '@orvend/bridge-contract';

const IDENTIFIERS = ['ostrel_user_id', 'ostrel_account_id'] as const;

/** Text or a number as trimmed text; null for anything else and for blanks. */
export function identifierClaim(value: unknown): string | null {
  const text = typeof value === 'number' && Number.isFinite(value) ? String(value) : value;
  return typeof text === 'string' ? text.trim() || null : null;
}

export function userFromClaims(claims: Record<string, unknown>): AuthUser {
  const [userId, accountId] = IDENTIFIERS.map((name) => identifierClaim(claims[name]));
  if (!userId || !accountId) {
    logger.warn('id_token is missing a Ostrel identifier claim', {
      hasUserId: Boolean(userId),
      hasAccountId: Boolean(accountId),
    });
  }
  return {
    userId: userId ?? '',
    ...(accountId && { accountId }),
    ...(typeof claims.email === 'string' && { email: claims.email }),
    ...(typeof claims.name === 'string' && { name: claims.name }),
  };
}

/** The identifiers that a token holds as numbers, digit by digit: parsed JSON has already rounded the large ones. */
export function exactIdentifiers(idToken: string): Record<string, string> {
  const payload = Buffer.from(idToken.split('.')[1] ?? '', 'base64url').toString('utf8');
  const exact: Record<string, string> = {};
  for (const name of IDENTIFIERS) {
    const digits = new RegExp(`"${name}"\\s*:\\s*(-?\\d+)\\s*[,}]`).exec(payload)?.[1];
    if (digits) exact[name] = digits;
  }
  return exact;
}
