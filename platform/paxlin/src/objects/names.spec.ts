import { expect, it } from 'vitest';
import { fixture } from '../../fixtures/judges';
import { Document } from '../document';
import { AuthenticationResult, PasswordType } from '../surface';

it('reads a document after one with a great many names as before it', () => {
  const names = Array.from({ length: 25_000 }, (_, index) => `/Name${index}`).join(' ');
  const rich = Buffer.from(
    `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/PieceInfo[${names}]>>endobj\ntrailer<</Root 1 0 R>>`,
  );
  expect(new Document(rich).getPageCount()).toBe(1);
  // The store of frequent names is full by now, so the names in this document's encryption are new objects.
  const document = new Document(fixture('enc256.pdf'), 'owner');
  expect(document.authenticate(PasswordType.Owner, 'owner')).toBe(AuthenticationResult.AuthenticatedAsOwner);
});
