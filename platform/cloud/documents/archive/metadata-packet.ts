import { DOMParser, XMLSerializer } from '@xmldom/xmldom';

/** What a document says of itself in XML, beside the plainer record that all readers know. */
const NAMESPACES = {
  dc: 'http://purl.org/dc/elements/1.1/',
  pdf: 'http://ns.adobe.com/pdf/1.3/',
  pdfaid: 'http://www.aiim.org/pdfa/ns/id/',
  pdfuaid: 'http://www.aiim.org/pdfua/ns/id/',
  xmp: 'http://ns.adobe.com/xap/1.0/',
} as const;
const RDF = 'http://www.w3.org/1999/02/22-rdf-syntax-ns#';
const XMLNS = 'http://www.w3.org/2000/xmlns/';
/** These hold several values: one for each language, or for each person. */
const LISTS: Record<string, 'Alt' | 'Seq'> = { 'dc:title': 'Alt', 'dc:description': 'Alt', 'dc:creator': 'Seq' };

export type MetadataValues = Readonly<Partial<Record<`${keyof typeof NAMESPACES}:${string}`, string>>>;

export const EMPTY_PACKET = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="${RDF}"/></x:xmpmeta>`;

/** The same packet with these values, where "" takes one away; whatever else it says stays. Fails where it is no proper XML. */
export function changePacket(packet: string, values: MetadataValues): string {
  const document = new DOMParser({ onError: refuse }).parseFromString(packet.trim(), 'text/xml');
  const [root] = document.getElementsByTagNameNS(RDF, 'RDF');
  if (!root || !document.documentElement) throw new Error('The packet describes nothing.');
  const known = [...root.childNodes].filter((node) => node.nodeType === node.ELEMENT_NODE) as (typeof root)[];

  const description = document.createElementNS(RDF, 'rdf:Description');
  // All parts of a packet have to name the same document.
  description.setAttributeNS(RDF, 'rdf:about', known[0]?.getAttributeNS(RDF, 'about') ?? '');
  for (const [name, value = ''] of Object.entries(values)) {
    const [prefix, local] = name.split(':') as [keyof typeof NAMESPACES, string];
    const space = NAMESPACES[prefix];
    // Some readers look for it nowhere else.
    description.setAttributeNS(XMLNS, `xmlns:${prefix}`, space);
    for (const part of known) {
      part.removeAttributeNS(space, local);
      for (const old of [...part.getElementsByTagNameNS(space, local)])
        if (old.parentNode === part) part.removeChild(old);
    }
    if (!value) continue;
    const element = document.createElementNS(space, name);
    const list = LISTS[name];
    const item = list === undefined ? element : document.createElementNS(RDF, 'rdf:li');
    item.textContent = withoutControls(value);
    if (list) {
      if (list === 'Alt') item.setAttribute('xml:lang', 'x-default');
      element.appendChild(document.createElementNS(RDF, `rdf:${list}`)).appendChild(item);
    }
    description.appendChild(element);
  }
  root.appendChild(description);
  const content = new XMLSerializer().serializeToString(document.documentElement);
  return `<?xpacket begin="\uFEFF" id="W5M0MpCehiHzreSzNTczkc9d"?>\n${content}\n<?xpacket end="w"?>`;
}

function refuse(level: string, message: string): void {
  if (level !== 'warning') throw new Error(message);
}

/** XML has no way to write them. */
// eslint-disable-next-line no-control-regex -- see above
const withoutControls = (text: string): string => text.replace(/[\0-\x08\x0B-\x1F\uFFFE\uFFFF]/g, '');
