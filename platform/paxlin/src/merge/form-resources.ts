/*
 * Merges the resources (`DR`) of an added form into those of the document, then corrects the
 * fields that name a renamed font. Entries that are missing are imported, matching ones are
 * shared, and others get a numbered name. Renames are collected first and applied afterwards to
 * the added fields and their kids. These fields must already be copied, because their text is
 * changed in the target.
 */
import type { PdfFile } from '../objects/pdf-file';
import { serialize } from '../objects/serialize';
import { Dict, PdfString, Ref } from '../objects/types';
import type { PdfValue } from '../objects/types';
import type { Importer } from './importer';

/** Joins the fonts of two forms. Where a font's name is taken by another one, it is renamed in the added fields. */
export function mergeFormResources(importer: Importer, ours: Dict, theirs: Dict, added: readonly Ref[]): void {
  const { source, target } = importer;
  const resources = source.dict(theirs.get('DR'));
  if (!resources) return;
  const joined = new Dict(target.dict(ours.get('DR')) ?? []);
  const renamed = new Map<string, string>();
  for (const [kind, value] of resources) {
    const entries = source.dict(value);
    if (!entries) continue;
    const own = new Dict(target.dict(joined.get(kind)) ?? []);
    for (const [name, resource] of entries) {
      let unique = name;
      if (own.has(name) && !isSameFont(target.dict(own.get(name)), target, source.dict(resource), source)) {
        // With `Helv` and `Helv_2` taken, an added `Helv` becomes `Helv_3`.
        for (let count = 2; own.has(unique); count++) unique = `${name}_${count}`;
        if (kind === 'Font') renamed.set(name, unique);
      }
      if (!own.has(unique)) own.set(unique, importer.copy(resource));
    }
    joined.set(kind, own);
  }
  ours.set('DR', target.add(joined));
  if (renamed.size > 0) for (const field of added) renameFonts(target, field, renamed, new Set());
}

function isSameFont(a: Dict | undefined, aFile: PdfFile, b: Dict | undefined, bFile: PdfFile): boolean {
  // A descriptor can point to an embedded font program, which the facts below don't compare, so
  // such fonts count as different.
  if (!a || !b || a.has('FontDescriptor') || b.has('FontDescriptor')) return false;
  const facts = (dict: Dict, file: PdfFile): string => {
    const encoding = file.get(dict.get('Encoding'));
    const differences = encoding instanceof Dict ? file.get(encoding.get('Differences')) : encoding;
    return [dict.get('Subtype') ?? null, dict.get('BaseFont') ?? null, differences]
      .map((each) => serialize(each))
      .join();
  };
  return facts(a, aFile) === facts(b, bFile);
}

function renameFonts(file: PdfFile, ref: PdfValue, names: ReadonlyMap<string, string>, seen: Set<Dict>): void {
  const field = file.dict(ref);
  // Ends the descent when kids lead back to a field that was already visited.
  if (!field || seen.has(field)) return;
  seen.add(field);
  const settings = field.get('DA');
  if (settings instanceof PdfString) {
    // Turns `/Helv 12 Tf` into `/Helv_2 12 Tf`; the lookahead leaves size and operator alone.
    // Latin-1 maps each byte to one character and back, so other bytes survive.
    const text = settings.bytes
      .toString('latin1')
      .replace(/\/([^\s/()<>[\]]+)(?=\s+[\d.]+\s+Tf)/g, (whole, name: string) => {
        const other = names.get(name);
        return other === undefined ? whole : `/${other}`;
      });
    field.set('DA', new PdfString(Buffer.from(text, 'latin1')));
    if (ref instanceof Ref) file.touch(ref);
  }
  for (const kid of file.array(field.get('Kids')) ?? []) renameFonts(file, kid, names, seen);
}
