/*
 * Checks that identifiers become trimmed text, that unusable claims are dropped, and that large
 * numbers keep their digits.
 */
import { describe, expect, it } from 'vitest';
import { exactIdentifiers, userFromClaims } from './identity-claims';

describe('the identity in an ID token', () => {
  it.each([
    [
      { ostrel_user_id: ' 12 ', ostrel_account_id: 34, email: 'a@b.c', name: 'A' },
      { userId: '12', accountId: '34', email: 'a@b.c', name: 'A' },
    ],
    [{ ostrel_user_id: '  ', ostrel_account_id: null, sub: 'x', email: 5 }, { userId: '' }],
  ])('reads %j', (claims, user) => {
    expect(userFromClaims(claims)).toEqual(user);
  });

  it('keeps every digit of identifiers that are numbers', () => {
    // The escaped quotes inside `note` keep its lookalike from matching. The account identifier is
    // text, so it is left out.
    const payload =
      '{"note":"\\"ostrel_user_id\\": 1,","ostrel_user_id": -9007199254740993123,"ostrel_account_id":"5"}';
    expect(exactIdentifiers(`e30.${Buffer.from(payload).toString('base64url')}.x`)).toEqual({
      ostrel_user_id: '-9007199254740993123',
    });
  });
});
