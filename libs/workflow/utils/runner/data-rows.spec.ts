/*
 * Pins down how data files become rows and how rows become file names. Texts go through the real
 * parser as bytes, as CSV or JSON by the path's extension, and the tables compare columns,
 * variables and the header flag. The naming tests cover templates, the clean-up of path parts and
 * the numbering of taken names, where a set carries state from one call to the next. Two tests
 * also bound the processor time, so that repeated names stay cheap.
 */
import type { WorkflowVariables } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { parseDataSource } from './data-source';
import { reserveUniqueFileName, resolveOutputBaseName, resolveWithCollisionSuffix } from './result-names';

const read = (text: string, path = '/data/rows.csv') => {
  const { columns, rows, hasHeaders } = parseDataSource(new TextEncoder().encode(text), path);
  return { columns, rows: rows.map(({ variables }) => variables), hasHeaders };
};

describe('a data file', () => {
  // With headers, cells keep their spaces and a short row is filled with ''. A first line that is
  // all numbers or has an empty cell counts as data: cells are then trimmed, and those beyond its
  // width are dropped. The expected `__proto__` row comes from JSON.parse because an object
  // literal would set the prototype instead of a member.
  it.each<[string, string[], WorkflowVariables[], boolean]>([
    ['\uFEFF Name , Age \nAlice, 30 \n\nBob', ['Name', 'Age'], [{ Name: 'Alice', Age: ' 30 ' }, { Name: 'Bob', Age: '' }], true], // prettier-ignore
    ['Name\r\n"Smith, ""Al"""\r\n', ['Name'], [{ Name: 'Smith, "Al"' }], true],
    ['constructor;__proto__\na;b', ['constructor', '__proto__'], [JSON.parse('{"constructor":"a","__proto__":"b"}')], true], // prettier-ignore
    ['Sum,In,In,In (2)\n4,EUR,USD,x', ['Sum', 'In', 'In (2)', 'In (2) (2)'], [{ Sum: '4', In: 'EUR', 'In (2)': 'USD', 'In (2) (2)': 'x' }], true], // prettier-ignore
    ['Name,Age\nAda,36\n, \n,,\n', ['Name', 'Age'], [{ Name: 'Ada', Age: '36' }], true],
    ['Name, Vorname;Ort\nNoll, Ida;Köln', ['Name, Vorname', 'Ort'], [{ 'Name, Vorname': 'Noll, Ida', Ort: 'Köln' }], true], // prettier-ignore
    ['Name\n', ['Name'], [], true],
    ['Sum {EUR}\n4', ['Sum EUR'], [{ 'Sum EUR': '4' }], true],
    ['', [], [], true],
    ['100,12.5\n 4 ,5,6', ['Column1', 'Column2'], [{ Column1: '100', Column2: '12.5' }, { Column1: '4', Column2: '5' }], false], // prettier-ignore
    ['Name, ,Age\nA,X,3', ['Column1', 'Column2', 'Column3'], [{ Column1: 'Name', Column2: '', Column3: 'Age' }, { Column1: 'A', Column2: 'X', Column3: '3' }], false], // prettier-ignore
  ])('%j', (text, columns, rows, hasHeaders) => {
    expect(read(text)).toEqual({ columns, rows, hasHeaders });
  });

  // The first record alone decides the columns, and its null or object members give none, so `z`
  // in the second record is lost. The 20-digit number keeps its digits only because it is quoted
  // before parsing; the escaped quote checks that the same digits inside a text stay untouched.
  it.each<[string, string[], WorkflowVariables[]]>([
    ['[{"Name":"Ann","Age":30,"x":{},"y":null},{"Name":null,"z":1}]', ['Name', 'Age'], [{ Name: 'Ann', Age: '30' }, { Name: '', Age: '' }]], // prettier-ignore
    ['{"ok":true}', ['ok'], [{ ok: 'true' }]],
    ['{" Name ":"Ann"}', ['Name'], [{ Name: 'Ann' }]],
    ['{"No":12345678901234567890,"Text":"\\",12345678901234567890"}', ['No', 'Text'], [{ No: '12345678901234567890', Text: '",12345678901234567890' }]], // prettier-ignore
    ['[]', [], []],
  ])('%j as JSON', (text, columns, rows) => {
    expect(read(text, 'C:\\Data.JSON')).toEqual({ columns, rows, hasHeaders: true });
  });

  it('neither stops the page nor fills its memory, however it is made', () => {
    // Counts microseconds of processor time, so the limit below is one second and waiting for
    // other programs doesn't add to it.
    const start = process.cpuUsage();
    expect(read(Array(10_000).fill('a').join()).columns.at(-1)).toBe('a (10000)');
    const head = Array.from({ length: 3000 }, (_, column) => `c${column}`).join();
    // 3000 × 20,000 is 60 million cells, over the limit of 10 million, although the text itself is
    // under 100 KB. The check has to come before the rows are filled up.
    expect(() => read(`${head}\n${'x\n'.repeat(20_000)}`)).toThrow('3000 columns and 20000 rows');
    expect(process.cpuUsage(start).user).toBeLessThan(1_000_000);
  });

  it.each([
    ['"never closed', 'a.csv', 'CSV parse error: Quoted field unterminated'],
    ['Name,Note\nAda,"never closed\nBob,\n', 'a.csv', 'CSV parse error: Quoted field unterminated'],
    ['{"a":', 'a.json', 'JSON'],
    ['[1,2]', 'a.json', 'list of objects'],
  ])('fails for %j in %s', (text, path, message) => {
    expect(() => read(text, path)).toThrow(message);
  });
});

// Slashes in the template part folders, while those in a value or inside a placeholder don't.
// Parts that are empty or ".." become "_", and device names such as CON get a "_" in front. The
// last case shows that length counts in UTF-8 bytes, up to 254 for each part: 251 letters and a
// 4-byte emoji make 255, so the whole emoji goes.
it.each<[string | undefined, string]>([
  [undefined, 'file.pdf'],
  ['  ', 'file.pdf'],
  ['{{Tax}}\\{{Name}}', '123/ACME_West_North'],
  ['{{Account/Name}}/x', 'Main/x'],
  ['a/{{Never/closed', 'a/{{Never_closed'],
  ['../{{Up}}//.hidden', '_/_/_/.hidden'],
  ['CON/com1.txt/Report. /a<b>:c', '_CON/_com1.txt/Report/a_b__c'],
  [`${'x'.repeat(251)}😀/${'y'.repeat(300)}`, `${'x'.repeat(251)}/${'y'.repeat(254)}`],
])('names a row by %j: %s', (template, name) => {
  const row = { Tax: '123', Name: 'ACME/West\\North', 'Account/Name': 'Main', Up: '..' };
  expect(resolveOutputBaseName(template, row, 'file.pdf')).toBe(name);
});

describe('a name that is taken', () => {
  // Names compare without regard to case, and the set holds them in lower case. With 2 given out
  // and 3 already taken, the second "Report.PDF" gets 4.
  it.each<[string, string[], string[]]>([
    ['Report.PDF', ['report.pdf', 'report (3).pdf'], ['Report (2).PDF', 'Report (4).PDF']],
    ['.hidden', ['.hidden'], ['.hidden (2)', '.hidden (3)']],
    ['readme', [], ['readme', 'readme (2)']],
  ])('%s among %j becomes %j', (name, others, expected) => {
    const taken = new Set(others);
    expect(expected.map(() => reserveUniqueFileName(name, taken))).toEqual(expected);
  });

  it('loses whole letters at its end where the number and the extension need the room', () => {
    const family = '👨‍👩‍👧‍👦';
    // Each part has 254 bytes: 125 two-byte letters and ".pdf" fill them exactly, and " (2)" costs
    // two letters more. The family is one visible sign of 25 bytes and goes as a whole, as does an
    // "e" with its accent.
    const names = [`Über/${'Ж'.repeat(133)}.pdf`, `${'x'.repeat(240)}${family}.docx`, `${'e\u0301'.repeat(84)}.pdf`];
    const taken = new Set<string>();
    expect([...names, ...names].map((name) => reserveUniqueFileName(name, taken))).toEqual([
      `Über/${'Ж'.repeat(125)}.pdf`,
      `${'x'.repeat(240)}.docx`,
      `${'e\u0301'.repeat(83)}.pdf`,
      `Über/${'Ж'.repeat(123)} (2).pdf`,
      `${'x'.repeat(240)} (2).docx`,
      `${'e\u0301'.repeat(82)} (2).pdf`,
    ]);
  });

  it('takes its number at the end when there is no extension to keep', () => {
    // Here ".2" is part of the name, so the number must not land in front of it as it would before
    // ".pdf".
    expect(resolveWithCollisionSuffix('Ann v1.2', new Set(['ann v1.2']))).toBe('Ann v1.2 (2)');
  });

  it('costs the ten-thousandth time what it cost the first', () => {
    const taken = new Set<string>();
    const start = process.cpuUsage();
    // The first call takes the bare name, so the last one gets 20000. Counting up from 2 on each
    // call would need about 200 million lookups.
    for (let i = 0; i < 20_000; i++) reserveUniqueFileName('Invoice.pdf', taken);
    expect(taken.has('invoice (20000).pdf')).toBe(true);
    expect(process.cpuUsage(start).user).toBeLessThan(1_000_000);
  });
});
