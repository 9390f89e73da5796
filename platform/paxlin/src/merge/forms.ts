import type { PdfFile } from '../objects/pdf-file';
import { serialize } from '../objects/serialize';
import { Dict, PdfString, Ref, Stream, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { mergeFormResources } from './form-resources';
import type { Importer } from './importer';

/** What belongs to a field rather than to one of the boxes that show it. */
const FIELD_KEYS = ['FT', 'T', 'TU', 'TM', 'Ff', 'V', 'DV', 'DA', 'Q', 'DS', 'RV', 'MaxLen', 'Opt', 'TI', 'I', 'AA'];

/** The greatest depth of groups; deeper ones mean that groups contain each other in a circle. */
const MAX_DEPTH = 50;

/** Registers the added pages' form fields, so that they can still be filled in. */
export function mergeForms(importer: Importer, joinsEqualFields: boolean): void {
  const { source, target } = importer;
  const theirs = source.dict(source.catalog.get('AcroForm'));
  const fields = source.array(theirs?.get('Fields')) ?? [];
  const ours = new Dict(target.dict(target.catalog.get('AcroForm')) ?? []);
  // XFA is a second description of the first document alone, without the added pages, and viewers would prefer it.
  const wasDescribed = ours.delete('XFA');
  if (theirs && fields.length > 0) addFields(importer, ours, theirs, fields, joinsEqualFields);
  else if (!wasDescribed) return;
  target.catalog.set('AcroForm', target.add(ours));
  target.touchCatalog();
}

function addFields(
  importer: Importer,
  ours: Dict,
  theirs: Dict,
  fields: readonly PdfValue[],
  joinsEqualFields: boolean,
): void {
  const { source, target } = importer;
  const added = fields.map((field) => importer.copy(field)).filter((field) => field instanceof Ref);
  // Added fields without an alignment would otherwise inherit that of the first document.
  const defaults = ours.has('Q') ? new Dict([['Q', 0], ...theirs]) : theirs;
  for (const field of added) inheritDefaults(target, field, defaults);
  mergeFormResources(importer, ours, theirs, added);

  const join = new FieldJoin(target, joinsEqualFields);
  ours.set('Fields', join.lists(refs(target.array(ours.get('Fields'))), added));
  const order = [
    ...(target.array(ours.get('CO')) ?? []),
    ...(source.array(theirs.get('CO')) ?? []).map((each) => importer.copy(each)),
  ];
  if (order.length > 0) ours.set('CO', order);
  if (source.get(theirs.get('NeedAppearances')) === true) ours.set('NeedAppearances', true);
}

/** Writes the form's default settings into a field, which will be part of another form. */
function inheritDefaults(target: PdfFile, field: Ref, form: Dict): void {
  const dict = target.dict(field);
  target.touch(field);
  for (const key of ['DA', 'Q']) {
    const value = form.get(key);
    if (dict && value !== undefined && !(value instanceof Ref) && !dict.has(key)) dict.set(key, value);
  }
}

function refs(list: readonly PdfValue[] | undefined): Ref[] {
  return (list ?? []).filter((each) => each instanceof Ref);
}

/** Joins two lists of fields in which the same name may occur. */
class FieldJoin {
  constructor(
    private readonly file: PdfFile,
    private readonly joinsEqualFields: boolean,
  ) {}

  lists(own: readonly Ref[], added: readonly Ref[], depth = 0): Ref[] {
    const fields = [...own];
    const names = new Map(own.map((field, index) => [this.#name(field), index]));
    for (const field of added) {
      const name = this.#name(field);
      const index = names.get(name);
      const rival = index === undefined ? undefined : fields[index];
      if (index === undefined || !rival) {
        names.set(name, fields.push(field) - 1);
        continue;
      }
      const joined = depth < MAX_DEPTH ? this.#join(rival, field, depth) : undefined;
      if (joined) {
        fields[index] = joined;
        continue;
      }
      let unique = name;
      for (let count = 2; names.has(unique); count++) unique = `${name}_${count}`;
      this.file.dict(field)?.set('T', PdfString.ofText(unique));
      this.file.touch(field);
      names.set(unique, fields.push(field) - 1);
    }
    return fields;
  }

  /** One field in place of two, or undefined when they must stay apart. */
  #join(own: Ref, added: Ref, depth: number): Ref | undefined {
    const ours = this.file.dict(own);
    const theirs = this.file.dict(added);
    if (!ours || !theirs || own.num === added.num) return undefined;
    const isGroup = this.#isGroup(ours);
    const isOtherGroup = this.#isGroup(theirs);
    if (isGroup && isOtherGroup) {
      const kids = refs(this.file.array(theirs.get('Kids')));
      for (const kid of kids) this.#adopt(own, kid, theirs);
      ours.set('Kids', this.lists(refs(this.file.array(ours.get('Kids'))), kids, depth + 1));
      this.file.touch(own);
      return own;
    }
    if (isGroup || isOtherGroup || !this.joinsEqualFields || !this.#areEqual(ours, theirs)) return undefined;
    const field = ours.has('Kids') ? own : this.#splitBox(own, ours);
    const boxes = theirs.has('Kids') ? refs(this.file.array(theirs.get('Kids'))) : [added];
    for (const box of boxes) this.#adopt(field, box, theirs);
    if (!theirs.has('Kids')) for (const key of FIELD_KEYS) theirs.delete(key);
    const joined = this.file.dict(field);
    joined?.set('Kids', [...(this.file.array(joined.get('Kids')) ?? []), ...boxes]);
    this.file.touch(field);
    return field;
  }

  #adopt(parent: Ref, kid: Ref, former: Dict): void {
    const dict = this.file.dict(kid);
    if (!dict) return;
    for (const key of ['DA', 'Q', 'FT', 'Ff']) {
      const value = former.get(key);
      if (value !== undefined && !dict.has(key) && former !== dict) dict.set(key, value);
    }
    dict.set('Parent', parent);
    this.file.touch(kid);
  }

  /** Splits a field that is also its own box into a field and a box. The page keeps referring to the box. */
  #splitBox(ref: Ref, dict: Dict): Ref {
    const field = new Dict();
    for (const key of [...FIELD_KEYS, 'Parent']) {
      const value = dict.get(key);
      if (value !== undefined) field.set(key, value);
      // The box keeps these settings, so that its text looks the same.
      if (key !== 'DA' && key !== 'Q') dict.delete(key);
    }
    const parent = this.file.add(field.set('Kids', [ref]));
    dict.set('Parent', parent);
    this.file.touch(ref);
    return parent;
  }

  #areEqual(a: Dict, b: Dict): boolean {
    const facts = (dict: Dict): string =>
      ['FT', 'Ff', 'V', 'Opt', 'MaxLen'].map((key) => this.#fact(this.file.get(dict.get(key)))).join();
    return !isName(a.get('FT'), 'Sig') && facts(a) === facts(b);
  }

  #fact(value: PdfValue): string {
    return value instanceof Stream ? value.data.read().toString('latin1') : serialize(value);
  }

  /** Whether a field is only a group, which gives a common name to the fields in it. */
  #isGroup(dict: Dict): boolean {
    return (this.file.array(dict.get('Kids')) ?? []).some((kid) => this.file.dict(kid)?.has('T') === true);
  }

  #name(field: Ref): string {
    return this.file.text(this.file.dict(field)?.get('T')) ?? '';
  }
}
