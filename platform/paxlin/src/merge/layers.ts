import { Dict, Ref, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import type { Importer } from './importer';

/** Adds the layers of the added pages to the document, since a viewer shows unknown layers even if they were hidden. */
export function mergeLayers(importer: Importer): void {
  const { source, target } = importer;
  const theirs = source.dict(source.catalog.get('OCProperties'));
  if (!theirs) return;
  const ours = new Dict(target.dict(target.catalog.get('OCProperties')) ?? []);
  const layers = source.array(theirs.get('OCGs')) ?? [];
  const settings = source.dict(theirs.get('D')) ?? new Dict();
  const ownSettings = new Dict(target.dict(ours.get('D')) ?? []);

  const join = (dict: Dict, key: string, added: readonly PdfValue[]): void => {
    const all = [...(target.array(dict.get(key)) ?? []), ...added.map((value) => importer.copy(value))];
    if (all.length > 0) dict.set(key, all);
  };
  join(ours, 'OCGs', layers);
  const listed = (key: string): PdfValue[] => source.array(settings.get(key)) ?? [];
  for (const key of ['Order', 'Locked', 'RBGroups', 'AS']) join(ownSettings, key, listed(key));
  // All layers are listed, since those that aren't take the state that the first document gives its own.
  const startsHidden = isName(settings.get('BaseState'), 'OFF');
  join(ownSettings, 'ON', startsHidden ? listed('ON') : layersBeside(listed('OFF')));
  join(ownSettings, 'OFF', startsHidden ? layersBeside(listed('ON')) : listed('OFF'));
  target.catalog.set('OCProperties', ours.set('D', ownSettings));
  target.touchCatalog();

  function layersBeside(others: readonly PdfValue[]): PdfValue[] {
    const numbers = new Set(others.map((each) => (each instanceof Ref ? each.num : 0)));
    return layers.filter((each) => each instanceof Ref && !numbers.has(each.num));
  }
}
