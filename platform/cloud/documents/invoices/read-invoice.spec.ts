/*
 * The tests draw each document as plain text in a template string, and its blanks and line breaks
 * are the layout. `pageOf` turns each word into a box on a page, and `read` builds a document tree
 * from such pages and hands it to `readInvoice`, so the cases run the whole way from placed words
 * to the finished invoice. One test calls `figuresIn` directly. Nothing is shared between tests
 * but these helpers, so they can run in any order.
 */
import { describe, expect, it } from 'vitest';
import { documentTree } from '../reading/tree/document-tree';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/pages/page-content';
import { figuresIn } from './figures';
import { readInvoice } from './read-invoice';
import type { Invoice } from './read-invoice';

const WIDTH = 6;
/**
 * A word is 12 high, so 2 are left between lines. That is below the gap of 0.7 × 12 = 8.4 which
 * `goesOn` allows, and a description can run on into the next line.
 */
const LINE = 14;
/**
 * The same for all words: no case can rest on bold or larger print.
 */
const FONT = { bold: false, italic: false, family: 'Courier New' };

/** The words of a typewritten page, where a person would read them. */
const pageOf = (text: string): PageContent => ({
  ...{ upright: { width: 595, height: 842 } as PageContent['upright'] },
  ...{ turned: [], written: [], across: [], down: [], pictures: [], drawings: [], grounds: [] },
  words: text.split('\n').flatMap((line, row) =>
    Array.from(line.matchAll(/\S+/g), ({ 0: word, index }): Word => {
      // The index counts blanks too: a word behind 20 characters starts at 50 + 20 × 6 = 170.
      // Columns are matched by overlap across, so shifting a word in a template can change what is
      // read.
      const x0 = 50 + index * WIDTH;
      const y0 = 50 + row * LINE;
      return { text: word, x0, x1: x0 + word.length * WIDTH, y0, y1: y0 + 12, size: 10, font: FONT };
    }),
  ),
});

/**
 * Each argument is a page of its own, with its lines counted from the top again.
 */
const read = (...pages: string[]): Invoice | undefined => readInvoice(documentTree(pages.map(pageOf)));

describe('sums of an invoice', () => {
  // Each case gives a name, a text and the sums expected. With several taxes, 441.27 + 706.03 =
  // 1,147.30 is the tax, and 8,972.70 due + 1,000.00 paid = 9,972.70 is the total it leads to. For
  // the limit, 270 stays below 0.35 × 1,000 = 350, while 60 is above both 35 (of the net) and 56
  // (of the total), so it is dropped even where `undisputed` decides.
  it.each([
    [
      'a date in the label is no amount',
      `Cloud Services, Inc.         Invoice
TOTAL AMOUNT DUE ON June 3 , 2014       $4.11`,
      { total: 4.11 },
    ],
    [
      'the sum of a part is no total, however often it stands there',
      `Rechnung 12
Zwischensumme Arbeit       400.00
Summe Arbeit               400.00
Summe Material             250.00
Gesamtsumme                650.00`,
      { subtotal: 400, total: 650 },
    ],
    [
      'nor is it in a credit note',
      `Gutschrift 12
Zwischensumme Arbeit       -400.00
Summe Arbeit               -400.00
Gesamtsumme                -650.00`,
      { subtotal: -400, total: -650 },
    ],
    [
      'an earlier sum is no total where that can’t be read',
      `Invoice 12
Total goods       $984.00
Shipping           $50.00
Total          $1, 034.00`,
      { total: undefined },
    ],
    [
      'a total may be called the end of the bill',
      `Rechnung 12
Rechnungsendbetrag          76,14`,
      { total: 76.14 },
    ],
    [
      'several taxes are one, and a deposit belongs to the total',
      `INVOICE 17
Subtotal                 8,825.40
GST on 8,825.40 @ 5 %      441.27
PST on 8,825.40 @ 8 %      706.03
Paid                   - 1,000.00
Balance due              8,972.70`,
      { subtotal: 8825.4, tax: 1147.3, total: 9972.7 },
    ],
    [
      'discount and shipping stand between net and total',
      `Rechnung 4711
Zwischensumme            1'000.00
Rabatt 10 %                100.00
Versand                     12.50
MwSt. 8.1 %                 73.91
Gesamtbetrag               986.41`,
      { subtotal: 1000, tax: 73.91, total: 986.41 },
    ],
    [
      'heads of columns tell net, tax and total apart',
      `Faktura nr: 12/2026
                  Wartosc netto   Kwota VAT   Wartosc brutto
Razem:                   257,59       59,24           316,83`,
      { subtotal: 257.59, tax: 59.24, total: 316.83 },
    ],
    [
      'cash and change are no totals, and the tax is within the prices',
      `Zwischensumme     16.75
Aktion            -0.50
Total CHF         16.25
Bar               20.00
Rückgeld           3.75
MWST 2.6%  Total 16.25  0.41`,
      { subtotal: 16.75, tax: 0.41, total: 16.25 },
    ],
    [
      'a tax that the customer holds back lowers the total alone',
      `Factura 2026-044
Base imponible: 1.500,00   IVA 21%: 315,00
Retencion IRPF 15%: -225,00
Total: 1.590,00`,
      { subtotal: 1500, tax: 315, total: 1590 },
    ],
    [
      'a tax may be as high as the highest there is',
      `Számla 2026/17
Subtotal        1,000.00
VAT 27%           270.00
Total           1,270.00`,
      { subtotal: 1000, tax: 270, total: 1270 },
    ],
    [
      'what is too much for a tax is none, though it adds up',
      `Invoice 18
Subtotal          100.00
VAT                60.00
Total             160.00`,
      { total: 160, subtotal: 100 },
    ],
    [
      'a credit note counts below zero',
      `Credit note 12
Net            -100.00
VAT 20%         -20.00
Total          -120.00`,
      { subtotal: -100, tax: -20, total: -120 },
    ],
  ])('%s', (_, text, sums) => {
    const { subtotal, tax, total } = read(text) ?? {};
    // A case that doesn't name a subtotal or a tax demands that there is none; the total is named
    // in each.
    expect({ subtotal, tax, total }).toEqual({ subtotal: undefined, tax: undefined, ...sums });
  });
});

describe('items of an invoice', () => {
  it('reads names from the right where they are written so', () => {
    // Each word stands at its place on the page, the first one at the right.
    const invoice = read(`INVOICE 14
Description           Quantity    Price    Amount
גדול עץ שולחן                2   450.00    900.00
שחור משרד כיסא              4   120.00    480.00
Total                                     1,380.00`);
    // The order of the words is turned round, but not the letters within them. An editor may show
    // these lines in another order than they are stored in, and the index goes by the stored one.
    expect(invoice?.lineItems.map(({ description }) => description)).toEqual(['שולחן עץ גדול', 'כיסא משרד שחור']);
  });

  it('go on over pages, past what was carried over', () => {
    const invoice = read(
      `Facture n° 7
Désignation        Quantité    Prix unitaire    Montant
Pain de campagne      140 pce           3,85     539,00
A reporter                                       539,00`,
      `Report                                           539,00
Désignation        Quantité    Prix unitaire    Montant
Croissant             600 pce           0,82     492,00
  pur beurre
Total HT                                       1 031,00`,
    );
    // 140 × 3.85 = 539 and 600 × 0.82 = 492 make the 1 031 at the end. Were an amount carried over
    // taken for an item, the list would no longer make that sum.
    expect(invoice?.lineItems).toEqual([
      { description: 'Pain de campagne', quantity: 140, unitPrice: 3.85, amount: 539 },
      { description: 'Croissant pur beurre', quantity: 600, unitPrice: 0.82, amount: 492 },
    ]);
  });

  it('need no head where they add up', () => {
    const invoice = read(`DAR JASMIN
Tel 0123
2 x bol       12.50     25.00
3 x bougie    15.90     47.70
TOTAL                   72.70`);
    // Without heads the list is open from the first row. `factorsIn` finds 2 × 12.50 = 25.00, and
    // as the count begins the description, “2 x ” is cut off it.
    expect(invoice?.lineItems).toEqual([
      { description: 'bol', quantity: 2, unitPrice: 12.5, amount: 25 },
      { description: 'bougie', quantity: 3, unitPrice: 15.9, amount: 47.7 },
    ]);
  });
});

it('takes what may be one number or two for no amount', () => {
  // It could be 1,135.00, or a 1 before 135.00. Figures may still be found, but none that is
  // money, so a row like this brings no amount into the sums.
  expect(figuresIn('Total 1 135.00', '.').filter(({ isMoney }) => isMoney)).toEqual([]);
});

it('leaves out items that don’t make the sums', () => {
  const invoice = read(`INVOICE 13
Item       Quantity    Price    Amount
Chair             2    40.00     80.00
Lamp              1    3O.00     3O.00
Total                           110.00`);
  // The lamp's prices are written with the letter O. The chair alone makes 80.00 and not 110.00,
  // and half of a list of one is empty, so `checkedItems` returns nothing while the total stays.
  expect(invoice).toMatchObject({ total: 110, lineItems: [] });
});

it('takes for the net what the items make, whatever its name', () => {
  const invoice = read(`INVOICE 14
Item       Quantity    Price    Amount
Coal             20    11.40    228.00
Kerosene         10     8.00     80.00
GOODS                           308.00
VAT 5 % ON 228.00                11.40
VAT 20 % ON 80.00                16.00
TOTAL                           335.40`);
  // 228 + 80 = 308 is what the items make, which also keeps the GOODS row from becoming a third
  // item. With 11.40 + 16.00 = 27.40 of tax it leads to 335.40. The empty objects only check that
  // there are two items.
  expect(invoice).toMatchObject({ subtotal: 308, tax: 27.4, total: 335.4, lineItems: [{}, {}] });
});

it('takes neither a label nor the customer for the supplier', () => {
  expect(
    read(`Address      Harbour Bakery
High Street 5

Hotel Bellevue Ltd
Mill Lane 4

INVOICE 15
Total        $10.00`)?.vendor,
  ).toBe('Harbour Bakery');
});

// In both cases the customer stands first, at the top left, and the phone or VAT number stands
// with the supplier.
it.each([
  [
    'beside it',
    `Kessler Tables Ltd                 Anton Wirth, Joiner
Dock Road 40                       Garden Lane 2
                                   Phone 0117 496 0321`,
    '',
    'Anton Wirth, Joiner',
  ],
  [
    'in the foot alone',
    `Kessler Tables Ltd
Dock Road 40`,
    `Anchor Tools Ltd       Phone 0117 496 0321
Quay Street 7          VAT GB 123 4567 89`,
    'Anchor Tools Ltd',
  ],
])('takes no customer for the supplier that stands %s', (_, head, foot, vendor) => {
  // Empty lines hold no words but still move what follows down, so the blocks stay apart.
  expect(read(`${head}\n\nINVOICE 15\nTotal        $10.00\n\n${foot}`)?.vendor).toBe(vendor);
});

// Only the last text has a date besides the arrival, and its 15 can't be a month.
it.each([
  ['Arrival 12.05.2026', undefined],
  ['Arrival        12.05.2026', undefined],
  ['Date of arrival: 12.05.2026', undefined],
  ['Date        Text        Charges\n12.05.2026  Room         80.00', undefined],
  ['Arrival 12.05.2026\nLeeds, 15.05.2026', '2026-05-15'],
])('takes no day of a journey for that of the bill: %s', (text, date) => {
  expect(read(`The Anchor Inn\n\nReceipt 4410\n${text}\n\nTotal EUR    80.00`)?.invoiceDate).toBe(date);
});

it('takes the currency beside the amounts, and none out of a reference', () => {
  // The reference begins with the letters of a real currency code.
  const bill = 'Invoice 12\nBooking LKR824191';
  expect(read(`${bill}\nTotal        $10.00 \nTransfers to our EUR account`)?.currency).toBe('USD');
  expect(read(`${bill}\nTotal         10.00`)?.currency).toBeUndefined();
});

// The sign is in the piece to the right of the label. `labelled` joins that piece to the text
// behind the label, and `CODE` skips “No. ” before the digits. The number stays a text, so its
// leading zeros are kept.
it('finds a number that has its sign in a place of its own, and the full name of a small company', () => {
  expect(
    read(`                Nowak
FACTURA      No. 000016
Total        $10.00

Biuro Nowak s.c.`),
  ).toMatchObject({ vendor: 'Biuro Nowak s.c.', invoiceNumber: '000016' });
});

it('reads a date by what the other one allows', () => {
  // Either date alone could be read both ways. With the day first, the bill of 7 March would be
  // due on 8 February, before it was written; with the month first, it is due 30 days later.
  expect(
    read(`INVOICE      12
Invoice date    07-03-2024
Due date        08-02-2024
Total           $10.00 CAD`),
  ).toMatchObject({ invoiceDate: '2024-07-03', dueDate: '2024-08-02' });
});

it('takes no other document for an invoice', () => {
  // The amounts even add up, 1,200 + 300 = 1,500, but a total alone is not enough: it takes a
  // title, a number, a tax or items with unit prices as well.
  expect(
    read(
      `Yearly report
Harbour dues       1,200.00
Berths               300.00
Total              1,500.00`,
      'All dues of the year are paid by now.',
    ),
  ).toBeUndefined();
});
