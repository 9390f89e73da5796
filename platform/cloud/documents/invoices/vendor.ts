import { heightOf, near, overlapAcross } from '../area';
import { ADDRESS, CUSTOMER, SELLER, TITLE, plainWords } from './labels';
import { labelled } from './places';
import type { Piece, Row } from './rows';

const COMPANY =
  /(?:^|[·|,;:–]\s*)([\p{Lu}\d][\p{L}\d&.,'’„”"+ -]{0,60}?,? (?:GmbH(?: & Co\. KG)?|AG|KG|OHG|e\.K\.|B\.?V\.?|N\.?V\.?|Ltd\.?|Limited|PLC|LLP|Inc\.?|LLC|Corp\.?|PBC|S\.? ?à ?r\.?l\.?|S\.?A\.?R\.?L\.?|S\.?A\.?S\.?|S\.?A\.?|S\.?L\.?|S\.?r\.?l\.?|S\.?R\.?L\.?|S\.?p\.?A\.?|[Ss]\.?[Nn]\.?[Cc]\.?|Sp\. z o\.o\.|Lda\.?|s\.c\.|e\.U\.|AB|A\/S|ApS|AS|Oy))(?![\p{L}\d])/u;
const MAX_WORDS = 8;

/** “Anna Baker · High Street 5 · Leeds” stands above the window of an envelope. */
const SENDER = /^[^·•|]+(?= [·•|] .*\d)/;

/** What only the seller has to tell, beside its name. */
const OWN =
  /\b(?:tele?(?:fon|phone)?|phone|fax|www|vat|tva|btw|ust\w*|tax|steuer\w*|siren|siret|kvk|abn|ein|nif|cif|cvr|hrb|registered)\b|p\.? ?iva|@/;
/** They stand in the foot as well. */
const BANK = /bank|kasse|banque|banco|banca/i;
/** In heights of a line: the white within an address. */
const MAX_GAP = 0.7;

/** Who is called the sender, else the company that the letter head names, else what stands there: others may pay. */
export function vendorOf(rows: readonly Row[]): string | undefined {
  const textsIn = (own: readonly Row[]): string[] => own.flatMap(({ pieces }) => pieces.map(({ text }) => text));
  const texts = textsIn(rows);
  // Below the title stands who gets it; amounts end every letter head.
  const end = rows.find(({ pieces, amounts }) => amounts.length > 0 || pieces.some(({ plain }) => TITLE.test(plain)));
  const top = addressesIn(rows.filter(({ y0 }) => !end || y0 < (end.y0 + end.y1) / 2));
  const foot = textsIn(rows.slice(1 + rows.findLastIndex(({ amounts }) => amounts.length > 0)));
  const isOwn = (own: readonly string[]): boolean =>
    own.some((text) => SENDER.test(text) || OWN.test(plainWords(text)));
  // The customer may stand above the seller, or in the window below a picture of its name.
  const [head = ''] = [
    ...namesIn(top.filter(isOwn).flat()),
    ...(isOwn(foot) ? companiesIn(foot) : []),
    ...namesIn([...top.flat(), ...texts.filter((text) => SENDER.test(text))]),
  ];
  const words = plainWords(head).match(/\p{L}{4,}/gu) ?? [];
  // In the head of a table it is who sold that.
  const blocks = rows.filter(({ pieces }) => pieces.length < 3);
  return (
    namesIn(labelled(blocks, [SELLER]).map(({ text }) => text.trim()))[0] ??
    companiesIn([head, ...texts]).find((name) => words.some((word) => plainWords(name).includes(word))) ??
    (head || undefined)
  );
}

/** The texts that stand closely below each other, as far as they don’t name the customer. */
function addressesIn(rows: readonly Row[]): string[][] {
  const found: { last: Piece; texts: string[]; isOpen: boolean }[] = [];
  for (const piece of rows.flatMap(({ pieces }) => pieces)) {
    const above = found.find(
      ({ last }) => overlapAcross(last, piece) > 0 && near(last.y1, piece.y0, MAX_GAP * heightOf(piece)),
    );
    const address = above ?? { last: piece, texts: [], isOpen: true };
    if (!above) found.push(address);
    address.last = piece;
    address.isOpen &&= !CUSTOMER.test(piece.plain);
    if (address.isOpen) address.texts.push(piece.text);
  }
  return found.map(({ texts }) => texts);
}

const companiesIn = (texts: readonly string[]): string[] =>
  texts.flatMap((text) => (BANK.test(text) ? [] : (COMPANY.exec(text)?.[1] ?? [])));

const namesIn = (texts: readonly string[]): string[] =>
  texts
    .map((text) => SENDER.exec(text)?.[0] ?? text)
    .filter((text) => ![TITLE, ADDRESS].some((label) => label.test(plainWords(text))))
    .flatMap((text) => COMPANY.exec(text)?.[1] ?? (isName(text) ? text.replace(/ [·•|]$/, '') : []));

/** No address, no sentence and nothing with a label of its own. */
const isName = (text: string): boolean =>
  /\p{Script=Latin}{4}/u.test(text) && !/[:@\d]|^www|(?: \S+){4}\.$/.test(text) && text.split(' ').length <= MAX_WORDS;
