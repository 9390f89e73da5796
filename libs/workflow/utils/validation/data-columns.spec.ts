/*
 * Checks how variables are read from a text and how a wrong column name becomes an error, with a
 * suggestion where one column stands out.
 */
import { expect, it } from 'vitest';
import { closestColumn, templateTokens, unknownColumnError } from './data-columns';

it('reads the variables of a text, in no time', () => {
  expect(templateTokens('Invoice {{ invoice_no }} for {{{client}}: {{}} {{ }} {{a{b}} {{unclosed')).toEqual([
    'invoice_no',
    'client',
  ]);
  // The long text has 100,000 openings and no closing braces, so a pattern that rescans the rest
  // from each opening would take far too long.
  const start = process.cpuUsage();
  expect(templateTokens(`${'{{ '.repeat(100_000)}{{${' '.repeat(1_000_000)}`)).toEqual([]);
  // Processor time comes in microseconds, so this allows half a second.
  expect(process.cpuUsage(start).user).toBeLessThan(500_000);
});

// "Invoice No." gets a guess because one column alone shares its first word; "invoice_no" gets
// none where two do. Of the equally short "names" and "named", the one listed first wins.
it.each<[string, string[], string | undefined]>([
  ['Invoice No.', ['invoice_number', 'client', 'amount_due'], 'invoice_number'],
  ['invoice_no', ['invoice_number', 'invoice_date'], undefined],
  ['Amount Due', ['invoice_number', 'client', 'amount_due'], 'amount_due'],
  ['total', ['invoice_number', 'client', 'amount_due'], undefined],
  ['name', ['name_long_suffix', 'namesake', 'names', 'named'], 'names'],
  ['c', ['c', 'client'], undefined],
  ['clients', ['client'], 'client'],
])('%s among %j means %s', (typed, columns, guess) => {
  expect(closestColumn(typed, columns)).toBe(guess);
});

it.each<[string, string, string | undefined]>([
  [
    'Invoice {{invoice_no}}',
    'clients.csv',
    'clients.csv has no column called invoice_no. Did you mean {{invoice_number}}?',
  ],
  ['{{client}} {{total}} {{vat}}', '', 'The data file has no column called total.'],
  ['{{Client}}', 'a.csv', 'a.csv has no column called Client. Did you mean {{client}}?'],
  ['{{client}} — {{invoice_number}}', 'a.csv', undefined],
])('%s, of %j: %s', (text, file, error) => {
  expect(unknownColumnError(text, ['invoice_number', 'client'], file)).toBe(error);
  // Without known columns no name can be called wrong.
  expect(unknownColumnError(text, [], file)).toBeUndefined();
});
