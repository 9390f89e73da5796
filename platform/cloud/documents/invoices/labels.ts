/** The words in front of a value, in the languages of the step's users; what says more stands first. */
const number = '(?: ?(?:number|num|no|nr|n|nummer|numero|id|#))?[.:]?';

const labels = (...texts: string[]): RegExp[] =>
  texts.map((text) => new RegExp(`(?<![\\p{L}\\d])(?:${text})(?!\\p{L})`, 'u'));

/** Patterns for texts in the form that `plainWords` gives them. */
export const CODES = {
  invoiceNumber: labels(
    'invoice (?:number|num|no|nr|id|#|n)[.:]?|rechnungs(?:nummer|-?nr)[.:]?|rechnung nr[.:]?|facture (?:n°|no|numero)[.:]?|numero de (?:la )?facture',
    'numero de factura|factura (?:n\\.?º|n°|no|num|numero)[.:]?|fattura (?:n|nr|numero|n°)[.:]?|numero fattura|fatura (?:n\\.?º|n°|no)[.:]?|numero da fatura',
    'factuur(?:nummer|nr)[.:]?|faktura(?:nummer|nr|nr)[.:]?|laskun numero|bill (?:number|no|#)[.:]?',
    'invoice|rechnung|facture|factura|fattura|fatura|factuur|faktura|lasku',
  ),
  purchaseOrder: labels(
    `p\\.? ?o\\.?${number}|purchase order${number}|your order${number}|customer order${number}`,
    'bestell(?:ung|nummer|-?nr)[.:]?|ihre bestellung|auftragsnummer|(?:bon de )?commande (?:n°|no)?|pedido(?: n\\.?º| n°)?|orden de compra',
    'ordine(?: n| nr)?[.:]?|encomenda(?: n\\.?º| n°)?|ordernummer|order(?:nr|number| no| #)[.:]?',
  ),
};

export const DATES = {
  invoiceDate: labels(
    'invoice date|date of (?:invoice|issue)|issue date|issued|rechnungsdatum|date de (?:la )?facture|date de facturation|fecha de (?:la )?factura|fecha de emision',
    'data (?:della )?fattura|data de emissao|data da fatura|factuurdatum|fakturadatum|fakturadato|laskun paivays|bill date',
    'date|datum|fecha|data|dato|paivays',
    'created|dated|vom|du',
  ),
  dueDate: labels(
    'due date|payment due|due on|due by|due|pay by|fallig(?:keit)?(?: am)?|zahlbar bis|zahlungsziel|zu zahlen bis',
    "date d'echeance|echeance|date limite(?: de paiement)?|a payer avant le|vencimiento|fecha de vencimiento|scadenza|data di scadenza",
    'data de vencimento|vencimento|vervaldatum|te betalen voor|forfallodatum|forfaldsdato|forfallsdato|erapaiva',
  ),
};

export const AMOUNTS = {
  subtotal: labels(
    'sub-?total|total (?:excl(?:uding|\\.)?|before|net of) (?:vat|tax|gst)|net (?:total|amount)|zwischensumme|netto(?:betrag|summe)?|summe netto|total exkl\\.? mwst',
    'total h\\.?t\\.?|montant ht|base imponible|imponibile|totale imponibile|base tributavel|totaal excl\\.? btw|subtotaal|delsumma|delsum|veroton summa',
    'net|netto',
  ),
  tax: labels('sales tax|vat|gst|hst|tax|mwst|ust|umsatzsteuer|mehrwertsteuer|t\\.?v\\.?a|iva|btw|moms|mva|alv'),
  total: labels(
    'grand total|total (?:amount )?(?:due|payable|to pay)|amount (?:due|payable)|balance due|total incl(?:uding|\\.)? (?:vat|tax|gst)|invoice total|total amount',
    'gesamt(?:betrag|summe)|rechnungsbetrag|endbetrag|zu zahlen(?:der betrag)?|zahlbetrag|total inkl\\.? mwst|brutto(?:betrag|summe)?|summe brutto',
    'total t\\.?t\\.?c|net a payer|montant ttc|total a pagar|importe total|total factura|totale (?:fattura|da pagare|documento)|valor total',
    'totaal (?:te betalen|incl\\.? btw)|te betalen|att betala|at betale|a betale|maksettava yhteensa|yhteensa',
    'total|totale|totaal|gesamt|summe|summa|sum',
  ),
};

export const CUSTOMER = labels(
  'bill(?:ed)? to|invoice(?:d)? to|sold to|ship to|customer|client|rechnung an|rechnungsadresse|rechnungsempfanger|kunde|facture a|adresse de facturation',
  'cliente|destinatario|factuur aan|klant|faktura till|faktureres til|asiakas',
);

/** Words in the heads of the columns. */
export const COLUMNS = {
  description:
    /descri|item|article|artikel|artikkel|bezeichnung|beschreibung|leistung|position|designation|libelle|omschrijving|product|concept|beskrivning|beskrivelse|details|service|kuvaus/,
  quantity: /qty|quant|menge|anzahl|aantal|antal|cantidad|qte|hours|hrs|stunden|units|maara/,
  unitPrice: /unit|rate|price|preis|prijs|p\.?u\.?|prix|prezzo|precio|preco|pris|hinta/,
  amount: /amount|total|betrag|montant|bedrag|importe|importo|valor|belopp|belob|belop|gesamt|summe|summa|yhteensa/,
};

/** In small letters without accents, one letter for each. */
export const plainWords = (text: string): string =>
  Array.from(text, (letter) => letter.normalize('NFD').charAt(0).toLowerCase())
    .join('')
    .replaceAll('’', "'");
