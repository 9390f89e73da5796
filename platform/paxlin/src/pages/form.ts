import type { PdfFile } from '../objects/pdf-file';
import { Dict, Ref } from '../objects/types';
import type { PdfValue } from '../objects/types';

/** Drops form fields whose every box is gone, with their values. */
export function pruneForm(file: PdfFile, isGone: (widget: PdfValue) => boolean): void {
  const form = file.dict(file.catalog.get('AcroForm'));
  const fields = file.array(form?.get('Fields'));
  if (!form || !fields) return;
  const seen = new Set<Dict>();
  let changes = 0;
  const keep = (value: PdfValue): boolean => {
    const field = file.dict(value);
    if (!field || seen.has(field)) return false;
    seen.add(field);
    const kids = file.array(field.get('Kids'));
    if (!kids) {
      if (!isGone(value)) return true;
    } else {
      const alive = kids.filter(keep);
      if (alive.length === kids.length) return true;
      field.set('Kids', alive);
      if (value instanceof Ref) file.touch(value);
      changes++;
      if (alive.length > 0) return true;
    }
    changes++;
    if (value instanceof Ref) file.remove(value);
    return false;
  };
  const alive = fields.filter(keep);
  if (changes === 0) return;
  const rest = new Dict(form).set('Fields', alive);
  // The form's second description repeats every value.
  rest.delete('XFA');
  const order = file.array(form.get('CO'));
  const isAlive = (field: PdfValue): boolean => field instanceof Ref && file.has(field.num);
  if (order) rest.set('CO', order.filter(isAlive));
  if (alive.length > 0) file.catalog.set('AcroForm', file.add(rest));
  else file.catalog.delete('AcroForm');
  file.touchCatalog();
}
