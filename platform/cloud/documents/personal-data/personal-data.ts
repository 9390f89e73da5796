import { findPhoneNumbersInText } from 'libphonenumber-js/max';
import type { EnglishWords } from './english-words';
import { ALSO, KINDS } from './kinds';
import type { Kind } from './kinds';
import { familyNames, isWordIn, namesIn } from './names';
import { spansOf, withoutInner } from './spans';
import type { Span } from './spans';

interface Found extends Span {
  type: string;
}

/** How far away the words may end that say what a value is. */
const REACH = 60;
/** How phone numbers without a country's code are written; looser forms would also match years and page numbers. */
const PHONE_COUNTRIES = [
  { country: 'US', form: /^(?:1[ .-]?)?(?:\(\d{3}\)[ .-]?|\d{3}[ .-])\d{3}[ .-]\d{4}/ },
  { country: 'GB', form: /^\(?0/ },
  { country: 'FR', form: /^0\d(?:[ .]\d\d){4}/ },
] as const;
const PHONE_LABEL =
  /(?:phone|(?<!\p{L})ph|fon|t[eé]l|t[eé]l[eé]phone|tel[eé]fono?|telefone|mobile?|móvil|portable|handy|cell|cellulare|komórk[ai]|fax|rufnummer|durchwahl)(?: ?(?:number|num|nr|no|n°|#)\b\.?)?(?: ?\(\p{L}+\.?\))?[^\p{L}\d]*$/iu;
/** What it is tells the word before it, or the plus sign: its groups may be parted by anything but what parts a list. */
const PHONE = /\+?\(?\d(?:[ ()/.*-]{0,4}\d){4,14}(?!\d)/g;

const ROLES = 'employee|patient|applicant|tenant|signatory';
const NAME_LABEL = new RegExp(
  `(?<!\\p{L})(?:(?:last|first|middle|full|given|family) ?name|surname|names?|${ROLES})[^\\p{L}\\d]*$`,
  'iu',
);
/** A field or a cell that holds nothing but what may be a name. */
const FILLED_IN = /(?<=^|\n)\p{Lu}[\p{L}'-]*(?:,? \p{Lu}[\p{L}'-]*\.?){0,3}(?=\n|$)/gu;

const FIELD = new RegExp(
  `(?<!\\p{L})(?:name|number|date|address|phone|e-?mail|code|city|state|country|title|signature|landlord|${ROLES})(?!\\p{L})`,
  'iu',
);

type Above = (at: number) => readonly string[];
type IsLabelled = (label: RegExp, at: number) => boolean;

/** Finds personal data, page by page: a person's full name makes the family name known from there on. */
export class PersonalDataFinder {
  readonly #familyNames = new Set<string>();

  constructor(private readonly words: EnglishWords) {}

  /** Those of all persons found, unless one of these pages uses them as a word. */
  familyNames(pages: readonly string[]): string[] {
    return [...this.#familyNames].filter((name) => !pages.some((text) => isWordIn(text, name)));
  }

  /** `above` gives the texts that stand above a place, as in forms and tables. */
  find(text: string, above: Above = () => []): Found[] {
    const isLabelled: IsLabelled = (label, at) =>
      label.test(text.slice(Math.max(0, at - REACH), at)) || above(at).some((head) => label.test(head));
    const shaped = KINDS.flatMap((kind) => matchesOf(kind, text, isLabelled));
    const found = [...shaped, ...this.#phones(text, shaped, isLabelled), ...this.#names(text, above)].flatMap((one) =>
      [one.type, ...(ALSO[one.type] ?? [])].map((type) => ({ ...one, type })),
    );
    return [...new Set(found.map(({ type }) => type))].flatMap((type) =>
      withoutInner(found.filter((one) => one.type === type)),
    );
  }

  /** A number of another kind is no phone number, even if it could be one; a part of one may look like a date. */
  #phones(text: string, others: readonly Found[], isLabelled: IsLabelled): Found[] {
    const known = PHONE_COUNTRIES.flatMap(({ country, form }) =>
      findPhoneNumbersInText(text, country)
        .map(({ startsAt, endsAt }) => ({ from: startsAt, to: endsAt }))
        .filter(({ from, to }) => form.test(text.slice(from, to))),
    );
    return [...spansOf(text, PHONE).filter(({ from }) => text[from] === '+' || isLabelled(PHONE_LABEL, from)), ...known]
      .filter(({ from, to }) =>
        others.every((other) => other.from >= to || other.to <= from || other.to - other.from < to - from),
      )
      .map((span) => ({ ...span, type: 'PHONE' }));
  }

  #names(text: string, above: Above): Found[] {
    const filledIn = spansOf(text, FILLED_IN).filter(({ from, to }) => isNameField(text.slice(from, to), above(from)));
    const names = [...namesIn(text, this.words), ...filledIn];
    for (const name of familyNames(text, names, this.words)) this.#familyNames.add(name);
    const here = [...this.#familyNames].filter((name) => text.includes(name) && !isWordIn(text, name));
    const alone = here.flatMap((name) => spansOf(text, new RegExp(`(?<!\\p{L})${name}(?!\\p{L})`, 'gu')));
    return [...names, ...alone].map((span) => ({ ...span, type: 'NAME' }));
  }
}

/** Whether a value stands right below a label for names, or is a full name further down in such a column. */
function isNameField(value: string, [nearest = '', ...others]: readonly string[]): boolean {
  if (FIELD.test(value)) return false;
  return NAME_LABEL.test(nearest) || (value.includes(' ') && others.some((head) => NAME_LABEL.test(head)));
}

function matchesOf({ type, form, label, check }: Kind, text: string, isLabelled: IsLabelled): Found[] {
  const found: Found[] = [];
  const pattern = new RegExp(form);
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const { 0: hit, index } = match;
    if (label && !isLabelled(label, index)) continue;
    const counts = check?.(hit) ?? true;
    const value = (typeof counts === 'string' ? counts : hit).trimEnd();
    // The next value may begin in the part that was cut off.
    if (typeof counts === 'string') pattern.lastIndex = index + Math.max(value.length, 1);
    if (counts) found.push({ type, from: index, to: index + value.length });
  }
  return found;
}
