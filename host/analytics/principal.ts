import { CLIENT_ID } from '../auth';
import type { AnalyticsPrincipal } from './wire-format';

/** The part of a sign-in status that names the person. */
export interface PrincipalSource {
  readonly user: { readonly userId?: string; readonly accountId?: string } | null;
}

/** Null when there is nobody to name. A refresh keeps the user, and so the principal. */
export function toAnalyticsPrincipal({ user }: PrincipalSource): AnalyticsPrincipal | null {
  const { userId, accountId } = user ?? {};
  if (!userId && !accountId) return null;
  return { ...(userId && { userId }), ...(accountId && { accountId }), apiClient: CLIENT_ID, subjectKind: 'user' };
}
