/*
 * Checks how a raw error from the main process becomes text for a person: first the stripping of
 * its prefixes, then the sentence chosen by file error code, alone and inside the export message.
 */
import { expect, it } from 'vitest';
import { cleanErrorText, exportFailedMessage, fileWriteReason } from './problems-outside-run';

const WRAPPER = "Error invoking remote method 'files:write': ";

// Each pass strips at most one wrapper and one "Error: ", and there are four passes, so five
// prefixes leave one. Values that are neither an Error nor a string give "".
it.each([
  [`${WRAPPER}Error: ENOSPC: no space left on device, write`, 'ENOSPC: no space left on device, write'],
  [new Error(`${WRAPPER}Error: ${WRAPPER}Error: inner`), 'inner'],
  [new Error('Error: EACCES: permission denied'), 'EACCES: permission denied'],
  ['Error: Error: Error: Error: Error: five', 'Error: five'],
  [{ code: 'ENOSPC' }, ''],
  [undefined, ''],
])('strips %s down to "%s"', (error, text) => {
  expect(cleanErrorText(error)).toBe(text);
});

it('says why a file could not be written, or says nothing', () => {
  expect(fileWriteReason('EROFS: read-only file system')).toBe('That disk is read-only.');
  expect(fileWriteReason('the disk is full')).toBe('');
  expect(exportFailedMessage('Archive invoices', `${WRAPPER}ENOSPC: no space left on device`)).toBe(
    'Couldn’t export “Archive invoices”. There’s no space left on the disk.',
  );
  // Without a known code the reason is "", and the space before it is trimmed away.
  expect(exportFailedMessage('Archive invoices', new Error('something odd'))).toBe(
    'Couldn’t export “Archive invoices”.',
  );
});
