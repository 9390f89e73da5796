import type { Draft } from './draft';
import { sparedNameIn } from './reading/exceptions';
import { quotesIn } from './reading/quotes';
import { namesUnknownPages } from './reading/pages';
import { placeIn } from './step-edits';
import type { Placed } from './step-order';
import { valuesOf } from './step-values';
import { FINDERS, rowOf } from './steps';
import { LANGUAGES } from './steps/optimize-rows';
import { withoutRejected } from './steps/step-row';
import type { StepRow, Values } from './steps';

/** Words that ask for a second step of a kind that the workflow has. */
const ANOTHER = /\b(?:another(?! pass| code| pin)|a second|once more|one more|additional)\b/i;

/** What "it" means after a step, so that no other one is wanted: "the logo is too strong, make it lighter". */
const SAME_THING: readonly (readonly [step: string, other: string, says: RegExp])[] = [
  ['watermark-pdf', 'optimize-pdf', /\bmake (?:it|that) (?:\w+ )?light/i],
  ['flatten-pdf', 'protect-pdf', /\b(?:chang|edit|alter|touch)\w*\b.* (?:it|them|that)\b/i],
];

/** Adds, moves or changes the step that a wish speaks of, or takes it out. Answers what the person has to know. */
export function planStep({ intent, beside }: Placed, draft: Draft): string[] {
  const { row, text, denied } = intent;
  if (denied) {
    const unwanted = draft.indexOf(row.id);
    if (unwanted !== -1) draft.removeWithHelpers([unwanted]);
    return [];
  }
  const isAboutOther = SAME_THING.some(([other, id, says]) => {
    const isSaid = id === row.id && says.test(text) && draft.indexOf(id) === -1 && draft.indexOf(other) !== -1;
    return isSaid && (planSettings(text, draft) || draft.isNew(draft.indexOf(other)));
  });
  if (isAboutOther) return [];
  if (!draft.offers(row.id)) return [`This version has no step that ${row.does}.`];
  const anchor = beside ? draft.indexOf(beside.id) + (beside.side === 'after' ? 1 : 0) : undefined;
  // "Page 1 of each file" only exists before the files are merged, so the step goes in front of that.
  const merging = /\b(?:of|from|in) (?:each|every|all)\b/i.test(text) ? draft.indexOf('merge-pdfs') : -1;
  const place = anchor ?? placeIn(text, draft.length, draft.length + 1) ?? (merging === -1 ? undefined : merging);
  if (row.id === 'redact-pdf') return planRedaction(row, text, place, draft);

  const values = valuesOf(intent, draft.valuesAt(draft.indexOf(row.id)));
  if (!values) return ['I can’t leave single pages out there: name those that you want, such as “pages 2 to 9”.'];
  const sameAs = /\bsame (?:password|one|code)\b/i.test(text) ? draft.valuesAt(draft.indexOf('unprotect-pdf')) : {};
  if (row.id === 'protect-pdf' && sameAs['password']) Object.assign(values, { userPassword: sameAs['password'] });
  const keys = row.key ? values[row.key]?.split(',') : undefined;
  const all = row.key && keys ? keys.map((key) => ({ ...values, [row.key ?? '']: key })) : [values];
  return all.flatMap((each) => {
    const standing = ANOTHER.test(text) ? -1 : draft.indexOf(row.id, row.key, row.key && each[row.key]);
    return standing === -1 ? addStep(row, text, each, place, draft) : changeStep(standing, text, each, anchor, draft);
  });
}

function addStep(row: StepRow, text: string, values: Values, place: number | undefined, draft: Draft): string[] {
  const blocker = draft.blockerOf(row.id);
  if (blocker) {
    return [
      `“${draft.nameOf(row.id)}” and “${draft.nameOf(blocker)}” can’t stand in one workflow, so I left the first one out.`,
    ];
  }
  if (row.id === 'merge-pdfs' && place === undefined && draft.indexOf('split-pdf') !== -1) {
    return [`“${draft.nameOf('split-pdf')}” can only come last, so its parts can’t be merged.`];
  }
  draft.add(row.id, { ...row.initial, ...values }, place);
  return notesOn(row, text, values, draft.nameOf(row.id));
}

function changeStep(step: number, text: string, values: Values, anchor: number | undefined, draft: Draft): string[] {
  const before = draft.calls.length;
  const row = rowOf(draft.idAt(step) ?? '');
  draft.update(step, withMore(row, draft.valuesAt(step), values, text));
  const target = anchor ?? placeIn(text, step, draft.length);
  if (target !== undefined) draft.move(step, anchor !== undefined && target > step ? target - 1 : target);
  const notes = notesOn(row, text, values, draft.nameOf(draft.idAt(step) ?? ''));
  if (draft.calls.length > before || notes.length > 0) return notes;
  return [`“${draft.nameOf(draft.idAt(step) ?? '')}” is step ${step + 1} already.`];
}

/** Redact blacks out what the step in front of it has found, so the two come together. */
function planRedaction(row: StepRow, text: string, place: number | undefined, draft: Draft): string[] {
  const found = FINDERS.map((id) => ({ id, values: rowOf(id)?.read?.(text) ?? {} }));
  const named = found.filter(({ values }) => Object.keys(values).length > 0);
  const spared = sparedNameIn(text);
  if (spared !== undefined && named.some(({ id }) => id === 'extract-pii')) {
    return [`No step can spare “${spared}”: tell me which words should be blacked out instead.`];
  }
  const finders = named.length > 0 ? named : found.slice(1);
  const redact = draft.indexOf(row.id);
  let next = redact === -1 ? place : redact;
  for (const { id, values } of finders) {
    const standing = draft.indexOf(id);
    if (standing === -1) {
      next = draft.add(id, values, next) + 1;
    } else draft.update(standing, withMore(rowOf(id), draft.valuesAt(standing), values, text));
  }
  if (redact === -1) draft.add(row.id, {}, next);
  return notesOn(row, text, {}, draft.nameOf(row.id));
}

/** "And the dates", "page 4 too". */
const ALSO = /\b(?:also|too|as well)\b|^\W*(?:oh )?(?:and|plus)\b/i;
/** "Only the addresses", "no, page 3": what was named before counts no more. */
const INSTEAD = /, not\b|\b(?:only|instead|change|just|i meant?|rather)\b|^\W*(?:no|not|sorry|oops|wait)\b/i;

/** "Also hide the addresses" adds to what the step looks for; "only the addresses" doesn't. */
function withMore(row: StepRow | undefined, old: Values, values: Values, text: string): Values {
  const more = row?.list === undefined ? undefined : values[row.list];
  if (row?.list === undefined || more === undefined || (INSTEAD.test(text) && !ALSO.test(text))) return values;
  const all = [...(old[row.list] ?? '').split(','), ...more.split(',')].map((part) => part.trim()).filter(Boolean);
  return { ...values, [row.list]: [...new Set(all)].join(',') };
}

/** "DRAFT", "saying Top secret". */
const WORDING =
  /(?<=\b(?:saying|says?|text|words?) )(?!in\b|on\b|is\b|behind\b)[\p{L}\d ]{2,40}|\b(?:[Dd]raft|[Cc]onfidential|[Ss]ample|[Pp]aid|[Cc]opy)\b|\b(?!PDF|OCR|PNG|JPE?G|SVG)\p{Lu}{3,}(?: \p{Lu}{2,})*\b/u;

/** "Keep page 3" takes the page out of a step's list; answers whether any list had it. */
export function takeLess(text: string, draft: Draft): boolean {
  for (let index = draft.length - 1; index >= 0; index -= 1) {
    const { list = '', read } = rowOf(draft.idAt(index) ?? '') ?? {};
    const own = draft.valuesAt(index)[list]?.split(',') ?? [];
    const spared = (list && read?.(text)[list]?.split(',')) || [];
    const rest = own.filter((value) => !spared.includes(value));
    if (rest.length === own.length) continue;
    if (rest.length > 0) draft.update(index, { [list]: rest.join(',') });
    else draft.remove(index);
    return true;
  }
  return false;
}

/** Explains what a text asks of a step that its settings can't do. */
function notesOn(row: StepRow | undefined, text: string, values: Values, name: string): string[] {
  const id = row?.id;
  const wording = id === 'watermark-pdf' ? (quotesIn(text)[0] ?? WORDING.exec(text)?.[0]) : undefined;
  if (wording) return [`A watermark is an image here, so choose one that shows “${wording}”.`];
  if (values['permissions'] === '' && !values['ownerPassword'])
    return ['Type a “Password for permissions” in its settings: only that one forbids anything.'];
  if (id === 'protect-pdf' && /\b(?:each|every)\b.*\b(?:different|own|separate|unique) pass/i.test(text)) {
    return ['All documents get the same password.'];
  }
  const onPages = row?.topic !== 'pages' && /\b(?:only|just) (?:(?:on|for|in) )?(?:the )?(?:\w+ )?pages?\b/i.test(text);
  if (onPages) return [`“${name}” works on all pages, not on some.`];
  const languages = id === 'ocr-pdf' ? new Set(withoutRejected(text).toLowerCase().match(LANGUAGES)) : undefined;
  if (languages && languages.size > 1) return [`OCR reads one language at a time, so I took ${values['language']}.`];
  const angle = Number(id === 'rotate-pdf' ? /\b(\d+) ?(?:°|deg)/i.exec(text)?.[1] : 0);
  if (angle % 90 > 0) return ['Pages turn by 90, 180 or 270 degrees here, so I took 90.'];
  const needsPages = id === 'delete-pages' || id === 'split-pdf';
  const lacksPages = (needsPages && !values['pageIndices']) || (row?.topic === 'pages' && namesUnknownPages(text));
  return lacksPages ? ['Pages go by their numbers here: type them in the step’s settings.'] : [];
}

/** What a text says that speaks of locks or rights. */
export const ABOUT_LOCKS = /pass|\bpw\b|code|\bpin\b|\bkey\b|lock|protect|encrypt|print|cop[iy]|chang|edit/i;

/** "Only 2 and 4, please". */
const ONLY_NUMBERS = /^(?=\D*\d)(?:[\d\s,.!–-]|\b(?:and|to|or|too|also|just|only|instead|please)\b)+$/i;

/**
 * "Make it French", "180 instead": only a setting is named, and the latest step that has it is meant. A topic leaves only
 * the steps that are about it. Answers whether there was one.
 */
export function planSettings(said: string, draft: Draft, topic?: string): boolean {
  for (let index = draft.length - 1; index >= 0; index -= 1) {
    const row = rowOf(draft.idAt(index) ?? '');
    // "4" is a page where the step is about pages.
    const text = row?.topic === 'pages' ? said.replace(ONLY_NUMBERS, 'page $&') : said;
    if (topic !== undefined && row?.topic !== topic) continue;
    // A word like "Invoice2024" is no password unless the text speaks of one.
    if (row?.topic === 'password' && !ABOUT_LOCKS.test(text)) continue;
    const own = Object.fromEntries(
      Object.entries(row?.read?.(text, draft.valuesAt(index)) ?? {}).filter(([, value]) => value !== ''),
    );
    const [first, ...others] = row?.key ? (own[row.key]?.split(',') ?? []) : [];
    if (row?.key && first !== undefined) {
      // Each page takes a step of its own, and "also turn page 5" leaves the first one as it is.
      const more = ALSO.test(text) ? [first, ...others] : others;
      if (!ALSO.test(text)) draft.update(index, { ...own, [row.key]: first });
      for (const value of more) draft.add(row.id, { ...draft.valuesAt(index), ...own, [row.key]: value }, index + 1);
      return true;
    }
    const values = ALSO.test(text) ? withMore(row, draft.valuesAt(index), own, text) : own;
    if (draft.update(index, values)) return true;
  }
  return false;
}
