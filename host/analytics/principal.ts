import { CLIENT_ID } from '../auth';
import type { AnalyticsPrincipal } from './wire-format';

/** The part of a sign-in status that names the person. */
export interface PrincipalSource {
  readonly user: { readonly userId?: string; readonly accountId?: string } | null;
}

/** Null when nobody is signed in. Renewing the session doesn't change the user, and so not the principal. */
export function toAnalyticsPrincipal({ user }: PrincipalSource): AnalyticsPrincipal | null {
  const { userId, accountId } = user ?? {};
  if (!userId && !accountId) return null;
  return { ...(userId && { userId }), ...(accountId && { accountId }), apiClient: CLIENT_ID, subjectKind: 'user' };
}
