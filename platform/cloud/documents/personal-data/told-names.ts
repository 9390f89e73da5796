import { spansOf } from './spans';
import type { Span } from './spans';

/*
 * Persons in letters, contracts and forms of French, German and Spanish: what stands around a name tells it there, since
 * no dictionary knows the names of all people.
 */

const PARTICLE = "(?:(?:von|van|vom|zu|zum|der|den|de|del|della|di|da|do|dos|du|le|la|las|los|y|e|bin|ter) |d['’])*";
const WORD = "\\p{Lu}[\\p{L}'’]*(?:-\\p{L}[\\p{L}'’]*)*";
const NEXT = `(?: ${PARTICLE}${WORD}(?:(?<= \\p{Lu})\\.)?)`;

const either = (words: string): string => words.trim().split(/\s+/).join('|');
/** With which people are addressed and named, and what they are to others where the language writes it like a name. */
const TITLES = either(`Herrn? Frau Familie Eheleute Monsieur Madame Mademoiselle Mme Mlle Maître Docteur docteur maître
  monsieur madame [Ss]eñor(?:a|es|ita)? Sra?s? Srta [Dd]on [Dd]oña Dña Signora? Senhora? (?:Hr|Fr|MM?|Me|Pr|Dª?)\\. Dra
  Sohn Tochter Bruder Schwester Vater Mutter Ehemann Ehefrau Kolleg(?:en?|in) Geschäftsführer(?:in)? Rechtsanw[aä]lt(?:in)?`);
const DEGREES = either('Dr Prof Ing Dipl med jur phil rer nat h c D Mag');
/** Written with a colon before a person; each stands for all that begins like it. */
const ROLES = either(`name vorname nachname familienname geburtsname nom prénom prenom nombre apellido nome cognome
  unterschrift unterzeichne signature signataire signé firma firmado fdo ansprechpartner kontakt notfallkontakt contact
  mieter vermieter käufer verkäufer kunde patient arzt hausarzt arbeitnehmer arbeitgeber antragsteller ehegatt ehepartner
  inhaber kontoinhaber sachbearbeiter bearbeiter versicherte versicherungsnehmer vertreter bevollmächtigte
  locataire bailleur client médecin salarié employeur titulaire garant responsable représentant bénéficiaire assuré acheteur vendeur
  arrendador arrendatari inquilin titular médico solicitante trabajador comprador vendedor representante`);
const CLOSINGS = either(`grüßen grüssen grüße grüsse gruß hochachtungsvoll cordialement salutations respectueusement
  atentamente saludos? cordialmente afectuosamente embrasse bises bisous abrazo besos`);
const GREETINGS = either('Liebe[rn]? Hallo Chère Cher Bonjour Querid[oa] Estimad[oa] Hola');
const LISTS = either('Anwesend Teilnehme Mitglied Présent Participant Membre Asistente Presente Participante Miembro');
const ARTICLES = either('[Dd](?:er|ie|as|en|em|es) [Ee]ine?[mnrs]? [Ll][ea]s? [Uu]ne? [Ee]l [Ll]os [Uu]na? [Dd]el');
const USUAL_WORD = new RegExp(`(?<!\\p{L})(?:(?:${ARTICLES}) (\\p{Lu}\\p{L}+)|(\\p{Ll}+))(?!\\p{L})`, 'gu');
const CAPITALIZED = /(?<!\p{L})\p{Lu}\p{Ll}{3,}(?!\p{L})/gu;
const COMPANY = /(?<!\p{L})(?:GmbH|KG|AG|SARL|SAS|SA|SL|S\.L|S\.A|e\.V)(?!\p{L})/u;

/** “Herrn Dr. Özdemir”, “doña Remedios Cifuentes Pardo” */
const TITLED = new RegExp(
  `(?<=(?<!\\p{L})(?:${TITLES})\\.? (?:(?:${DEGREES})\\.? ?)*)(?!(?:${TITLES}|${DEGREES})(?!\\p{L}))${PARTICLE}${WORD}${NEXT}{0,2}`,
  'gu',
);
const FORMS = [
  // An address: a name, a street with its number, and a town with its code.
  `(?<=^|\\n)${WORD}${NEXT}{1,3}(?=\\n[^\\n]{0,60}\\d[^\\n]{0,20}\\n(?:\\p{Lu}{1,2}-)?\\d{4,5} \\p{Lu})`,
  // “Chère Mathilde,”
  `(?<=(?<!\\p{L})(?:${GREETINGS}) )${WORD}${NEXT}{0,2}(?=[,:!])`,
  `(?<=(?<!\\p{L})(?:${LISTS})\\p{L}*: ?(?:[^\\n]{0,200}, )?)${WORD}${NEXT}{1,2}`,
  // Between commas, as whoever was just spoken of is named: “mein Bruder, Emil Lang, hat”
  `(?<=\\p{Ll}, )${WORD}${NEXT}{1,2}(?=, \\p{Ll})`,
].map((form) => new RegExp(form, 'gu'));

/** Whole values of fields, also as “Yilmaz, Ayşe”. */
const VALUE = new RegExp(`(?<=: ?)${PARTICLE}${WORD}(?:,? ${PARTICLE}${WORD}\\.?){0,3}(?=\\s*(?:[,;(\\n]|$))`, 'gu');
const FIELD = new RegExp(`(?<!\\p{L})(?:${ROLES})\\p{L}*(?: \\p{L}+|, \\p{L}+){0,4}\\.? ?: ?$`, 'iu');
const SIGNED = new RegExp(`(?<=^|\\n|, )${WORD}${NEXT}{0,3}(?=\\n|$)`, 'gu');
const CLOSING = new RegExp(`(?<!\\p{L})(?:${CLOSINGS})[^\\p{L}\\n]*\\s*$`, 'iu');
/** How far before a name the words may begin that tell it. */
const REACH = 80;

/** In these languages nothing else is written so within a sentence but what has an article, such as a bank. */
const NAMED = new RegExp(
  `(?<=(?<!(?<!\\p{L})(?:l[ea]s?|el|los|du|des|del|aux?|al|une?|una))[ ,] ?)${WORD}${NEXT}{1,3}`,
  'gu',
);
const ROMANCE =
  /(?<!\p{L})(?:les?|la|de|des|du|et|est|en|une|el|los|las|del|que|una|y|con|por|pour|par|avec)(?!\p{L})/gu;
const OTHERS = /(?<!\p{L})(?:der|die|das|und|ist|nicht|mit|the|and|of|is|to|for)(?!\p{L})/gu;

export function toldNames(text: string): Span[] {
  const isBefore = (label: RegExp, { from }: Span): boolean => label.test(text.slice(Math.max(0, from - REACH), from));
  const titled = spansOf(text, TITLED);
  const told = [
    ...titled,
    ...FORMS.flatMap((form) => spansOf(text, form)),
    ...spansOf(text, VALUE).filter((span) => isBefore(FIELD, span)),
    ...spansOf(text, SIGNED).filter((span) => isBefore(CLOSING, span)),
    ...(isRomance(text) ? spansOf(text, NAMED).filter((span) => isNamed(text, span)) : []),
  ].filter(({ from, to }) => !COMPANY.test(text.slice(from, to + 8).split('\n', 1)[0] ?? ''));
  // Whoever was named in full is the same person everywhere.
  const full = new Set(told.map(({ from, to }) => text.slice(from, to)).filter((name) => name.includes(' ')));
  return [...told, ...[...full].flatMap((name) => placesOf(text, name)), ...familiesAlone(text, titled)];
}

/** The family names of persons with a title where they stand alone, but for “Herr Koch” not “der Koch”. */
function familiesAlone(text: string, titled: readonly Span[]): Span[] {
  const families = new Set(titled.flatMap(({ from, to }) => /\p{Lu}\p{Ll}{3,}$/u.exec(text.slice(from, to)) ?? []));
  for (const [, noun = '', small = ''] of text.matchAll(USUAL_WORD))
    families.delete(noun || small.charAt(0).toUpperCase() + small.slice(1));
  return spansOf(text, CAPITALIZED).filter(({ from, to }) => families.has(text.slice(from, to)));
}

/** Within a sentence, and no heading. */
const isNamed = (text: string, { from, to }: Span): boolean =>
  /\p{Ll},? $/u.test(text.slice(Math.max(0, from - 3), from)) && /\p{Ll}/u.test(text.slice(from, to));

const isRomance = (text: string): boolean =>
  (text.match(ROMANCE)?.length ?? 0) > 2 * (text.match(OTHERS)?.length ?? 0) + 3;

function placesOf(text: string, name: string): Span[] {
  const places: Span[] = [];
  for (let from = text.indexOf(name); from >= 0; from = text.indexOf(name, from + name.length))
    places.push({ from, to: from + name.length });
  return places;
}
