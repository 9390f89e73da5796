/** The words beside a value, in the languages of the step's users; what says more stands first. */
const labels = (...texts: string[]): RegExp[] => texts.map((text) => label(text));

/**
 * Matches whole words only. A digit may follow but not precede, so “vat19” still fits “vat”. The
 * group keeps the guards around all alternatives and not just the outer ones. There is no flag for
 * capitals, so both the patterns and the texts have to be in small letters.
 */
const label = (text: string): RegExp => new RegExp(`(?<![\\p{L}\\d])(?:${text})(?![\\p{L}])`, 'u');

/** “No.”, “Nr”, “number”, “#” … */
const NUMBER = '(?:numbers?|num|nummer|numero|no|nr|n[°º.]|id|ref|#)[.:°º]*';

/** Patterns for texts in the form that `plainWords` gives them. */
export const CODES = {
  invoiceNumber: labels(
    `(?:invoice|inv|bill|receipt|credit note|facture|factura|fattura|fatura|faktura|lasku|avoir|recu|ricevuta|recibo|devis)(?: vat)?(?:[ -]?|(?: de (?:la )?))?${NUMBER}(?: nr[.:]?)?`,
    'rechnungs?-?(?:nummer|nr)[.:]?|rechnung nr[.:]?|beleg-?nr[.:]?|belegnummer|(?:factuur|nota)-?(?:nummer|nr)[.:]?|doklad c\\.|faktura-?(?:nummer|nr)[.:]?|fakturanr[.:]?|laskun numero|bon ?nummer',
    `${NUMBER} (?:de (?:la )?)?(?:facture|factura|fattura|fatura)|numero da fatura`,
    'invoice|(?!\\p{L}*(?:ab|be)rechnung)\\p{L}*rechnung|facture|factura|fattura|fatura|factuur|faktura|lasku|receipt|quittung',
    '^nummer$',
  ),
  purchaseOrder: labels(
    `p\\.? ?o\\.? ?(?:${NUMBER}|:)|purchase order(?: ?${NUMBER})?|(?:your|customer) order(?: ?${NUMBER})?`,
    'bestell(?:ung|nummer|-?nr)[.:]?|ihre bestell(?:ung|nummer|-?nr)[.:]?|auftragsnummer|(?:bon de )?commande (?:n°|no)?|pedido(?: n\\.?º| n°)?|orden de compra',
    `ordine(?: n| nr)?[.:]?|encomenda(?: n\\.?º| n°)?|ordernummer|ordernr[.:]?|order ${NUMBER}`,
  ),
};

/**
 * The bare words such as “date” come last and are guarded on both sides: “delivery date” is
 * refused for the word before it, “date due” for the one behind it. Without that, other dates
 * would pass for the invoice's own. “vom”, “du” and “del” count only at the very start of a text.
 */
export const DATES = {
  invoiceDate: labels(
    'invoice date|date of (?:invoice|issue)|issue date|issued(?: on)?|rechnungsdatum|ausgestellt am|date de (?:la )?facture|date de facturation|date d.emission|data di emissione|fecha de (?:la )?factura|fecha de emision',
    'data (?:della )?fattura|data de emissao|data da fatura|factuurdatum|fakturadatum|fakturadato|laskun paivays|bill date|data wystawienia|date paid|fatura tarihi|datum vystaveni|szamla kelte',
    '(?<!\\p{L}[ -]?)(?:date|datum|fecha|data|dato|paivays|tarihi?|kelt)(?! ?(?:(?:due|of|de|di|van|sprzedazy|dostawy)(?!\\p{L})|d[^\\p{L}\\s]))|^(?:vom|du|del)|dated',
  ),
  dueDate: labels(
    'due date|date due|payment due|due on|due by|due|deadline|pay by|payable by|fallig(?:keit)?(?: am)?|zahlbar bis|bezahlbar bis|zahlungsziel|zu zahlen bis|(?:zahlen|uberweisen) sie\\P{N}* bis(?: zum)?',
    "date d'echeance|echeance|date limite(?: de paiement)?|a payer avant(?: le)?|vencimiento|fecha de vencimiento|scadenza|data di scadenza",
    'data de vencimento|vencimento|vervaldatum|te betalen voor|betalingsdato|forfall|forfallodatum|forfaldsdato|forfallsdato|forfallodag|erapaiva|termin platnosci|vade(?: tarihi)?|(?:datum )?splatnosti?|fizetesi hatarido',
  ),
};

/**
 * Text and not a pattern, since it is also built into the words for gross and net amounts. It has
 * bare alternatives, so whoever builds it in has to put a group around it.
 */
const TAX =
  'sales tax|vat|[ics]?gst|hst|pst|qst|tax(?:es)?|mwst|ust|umsatzsteuer|mehrwertsteuer|steuern?|t\\.?v\\.?a|iva|imposta|btw|moms|mva|alv|icms|podatek|kwota vat|ptu|kdv|dph|afa';
/**
 * In front of a tax these turn it into a net amount: “excl. vat” names no tax, but the sum before
 * it.
 */
const WITHOUT =
  'ex|excl(?:uding|usief|usive)?|exkl(?:usive)?|eks(?:kl|l)?|without|before|ohne|hors|sin|sem|senza|uten|uden|ilman';
/**
 * These make a gross amount only behind a word for a sum: “total incl. vat” is gross, while “incl.
 * vat” alone stays a tax.
 */
const WITH = 'inc|incl(?:uding|usief|usive|uido)?|inkl(?:usive)?|with|after|mit|con|com';
/**
 * Counted among the net amounts, which are tried before the plain totals. “sub total” holds
 * “total” as a word of its own and would otherwise be taken for one.
 */
const SUBTOTAL =
  '(?:mva-?)?grunnlag|momsgrundlag|bemessungsgrundlage|grondslag|sub-? ?totals?|subtotaal|zwischensumme|sous-? ?total|subtotale|delsumma|delsum|valisumma|mal hizmet toplam tutari|ara toplam|zaklad dane';
/**
 * The most general words, which also occur within more exact labels such as “amount due” or
 * “discount amount”. That is why they stand last in the table below, and why a new kind has to be
 * put before them.
 */
const SUM =
  'totals?|totalt|totale|totaal|total ?sum(?:ma|me)?|total(?:betrag|belopp|belob|bedrag|summa)|totaalbedrag|gesamt(?:betrag|summe|preis)?|sum|summe|summa|razem|suma|ogolem|yhteensa|i ?alt|amount|betrag|montant|importe|importo|bedrag|belopp|belob|prix|valor|wartosc|kwota|(?:genel )?toplam|tutar|celkem|osszesen';

/** What an amount below the items may be, by its words; the first that fit count. */
const SUM_WORDS = {
  // What was added up so far, and the amount in words.
  other:
    'in words|in worten|en lettres|slownie|^(?:carried (?:forward|over)|brought forward|ubertrag|a reporter|report|riporto|suma y sigue|transport)|this far',
  withheld: 'withholding(?: tax)?|retencion(?: irpf)?|irpf|ritenuta(?: d.acconto)?|retenue a la source',
  gross: `(?:${SUM})[^\\d]*(?<!\\p{L})(?:(?:${WITH})\\.? (?:${TAX})|ttc|tvac|brutto|gross)|ttc|grand total|(?:total )?invoice (?:total|value|amount)|rechnungs(?:end)?(?:betrag|summe|total)|endbetrag|endsumme|brutto(?:betrag|summe)?|totale (?:documento|fattura|complessivo)|total factura|factuurbedrag|fakturabelopp|loppusumma|celkem s dph`,
  due: 'net a votre credit|(?:amount|balance|total) (?:due|payable|to pay|owing)|zu (?:be)?zahlen(?:der betrag)?|zahlbetrag|zahlungsbetrag|restbetrag|(?:net|solde|somme|montant|reste) (?:a (?:payer|regler)|du)|(?:total|importe|netto|totale) (?:a pagar|da pagare|a pagare)|pendente|(?:totaal )?te betalen|openstaand|do zaplaty|naleznosc(?: ogolem)?|att betala|(?:at|a) betale|maksettava(?: yhteensa)?|odenecek(?: tutar)?|k uhrade|fizetendo',
  net: `${SUBTOTAL}|net(?:to)?(?:betrag|summe|bedrag|belopp)?|(?:${WITHOUT})\\.? ?(?:${TAX}|taxes|taxe|remise|discount|rabatt)|h\\.?t\\.?|htva|taxable(?: amount)?|tax base|base imponible|imponibile|base tributavel|veroton(?: summa)?`,
  tax: TAX,
  paid: '(?:pre)?paid|payments?|deposit|applied balance|credits? applied|bezahlt|gezahlt\\p{L}*|anzahlung|abschlage|acomptes?|deja (?:paye|regle)|pagado|anticipo|pagato|acconto|pago|betaald|aanbetaling|zaplacono|betalt|forskott|maksettu',
  reduction: 'discounts?|rabatt?|skonto|remises?|descuentos?|sconto|desconto|korting|alennus|iskonto|sleva|kedvezmeny',
  surcharge:
    'shipping|delivery|freight|postage|handling|insurance|packing|fees?|surcharge|versand(?:kosten)?|porto|fracht|frais(?: de port)?|envio|spedizione|verzendkosten|frakt|fragt|dostawa|rounding|rundung|arrondi|afronding|\\p{L}*avrundning|afrunding|tips?|trinkgeld|service charge|imposta di bollo',
  total: SUM,
};

/**
 * Follows the keys of the table, so a new kind there is known here at once.
 */
export type SumKind = keyof typeof SUM_WORDS;

/**
 * `Object.entries` keeps the order in which the keys are written, and `kindOf` depends on it:
 * moving an entry of the table changes what labels mean.
 */
const SUMS = Object.entries(SUM_WORDS).map(([kind, words]) => [kind as SumKind, label(words)] as const);

/**
 * Expects a text from `plainWords`, and gives undefined where no words fit. “total due” fits both
 * `due` and `total` and becomes `due`, which is tried first; “withholding tax” becomes `withheld`
 * before `tax` has its turn.
 */
export const kindOf = (plain: string): SumKind | undefined => SUMS.find(([, words]) => words.test(plain))?.[0];

/** Alone, or in front of a name. */
export const SELLER = new RegExp(
  '^(?:(?:invoice |bill(?:ed)? )?from|seller|vendor|supplier|sold by|remit to|payable to|verkaufer|lieferant|rechnungssteller|vendeur|fournisseur|emetteur|proveedor|emisor|venditore|fornitore|verkoper|leverancier|sprzedawca|satici|dodavatel|elado|saljare|selger|saelger|myyja) ?(?::|$)',
);
/**
 * Unlike a seller's label, which needs a colon or the end of the text behind it, this one may run
 * straight on into a name, as in “bill to acme”. Short words such as “to” and “an” are the reason
 * for the guard at the end: without it “total” and “anzahl” would name a customer.
 */
export const CUSTOMER = new RegExp(
  '^(?:to|mrs?|ms|herrn?|frau|firma|monsieur|madame|mme|til|bill(?:ed)? ?to|billing(?: address)?|invoiced? ?(?:to|for)|invoice issued for|sold to|ship(?:ped)? ?to|shipping address|customer|client|rechnung an|an|rechnungsadresse|rechnungsempfanger|empfanger|lieferadd?resse|kunde|facture a|facturation|adresse de facturation|livraison|expedition|destinataire|cliente|destinatario|spett\\.?le|intestatario|sede legale|enviar para|factuur aan|klant|factuuradres|nabywca|sayin|alici|odberatel|vevo|faktura till|faktureres til|faktur[ae]adress?e?|asiakas)(?!\\p{L})',
  'u',
);

/** Alone, in front of who lives there. */
export const ADDRESS = /^(?:address|anschrift|adresse|direccion|indirizzo|endereco|adres|osoite):?$/;

/** Names of the paper, not of who sends it. */
export const TITLE = label(
  'invoice|bill(?= no)|(?:cash )?receipt|credit note|(?!\\p{L}*(?:ab|be)rechnung)\\p{L}*rechnung|gutschrift|quittung|kassenbon|facture|avoir|devis|recu|ticket|note de frais|factura|recibo|fattura|ricevuta|documento commerciale|fatura|factuur|bon|faktura|kvitto|kvittering|lasku|kuitti|paragon|szamla',
);

/** Words in the heads of the columns. */
export const COLUMNS = {
  quantity:
    /qty|quant|qt[te]e?|\bcant|menge|anzahl|\banz|aantal|antal|cantidad|hours|hrs|stunden|\bunits\b|maara|ilosc|q\.?ta|\bcount|miktar|adet|mnozstvi|mennyiseg/,
  unitPrice: /unit|rate|price|preis|prijs|p\.?u\.?\b|prix|prezzo|precio|preco|pris\b|hinta|cena|fiyat|egysegar/,
  amount:
    /amount|total|betrag|montant|bedrag|importe|importo|valor|valeur|belopp|belob|gesamt|\bsum|yhteensa|wartosc|extended|\bprix ttc|tutar|toplam|celkem|osszeg/,
  description:
    /descri|item|article|artikel|artikkel|bezeichnung|beschreibung|leistung|position|designation|libelle|omschrijving|product|produit|concept|beskrivning|beskrivelse|benamning|details|service|kuvaus|nazwa|nature|hizmet|aciklama|popis|nazev|megnevezes/,
};

/**
 * Letters that Unicode doesn't take apart into a base and an accent, and the curly apostrophe.
 * Each becomes exactly one letter, so “ß” is a single “s” here. The patterns above have to be
 * spelled to match: “beløb” is looked for as “belob”.
 */
const LETTERS: Readonly<Record<string, string>> = { ø: 'o', ł: 'l', ß: 's', æ: 'a', ı: 'i', '’': "'" };

/** In small letters without accents, one letter for each. */
export const plainWords = (text: string): string =>
  Array.from(text, (letter) => {
    // Taken apart, “É” is “E” and an accent, of which the first is kept and made small. Making it
    // small only afterwards matters for “İ”, which would become two characters the other way
    // round.
    const plain = letter.normalize('NFD').charAt(0).toLowerCase();
    // A character of two code units stays as it is, since half of one would be left otherwise. So
    // the result is as long as the text, and a place found in one is the same place in the other.
    // The table is asked with the small letter, which is how “Ø” gets to “o”.
    return letter.length > 1 ? letter : (LETTERS[plain] ?? plain);
  }).join('');
