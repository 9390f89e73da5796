import { DOMParser, XMLSerializer } from '@xmldom/xmldom';
import type { Document, Element } from '@xmldom/xmldom';
import { withoutControls } from '../markup-text';

/** What a document says of itself in XML, beside the plainer record that all readers know. */
const NAMESPACES = {
  dc: 'http://purl.org/dc/elements/1.1/',
  pdf: 'http://ns.adobe.com/pdf/1.3/',
  pdfaid: 'http://www.aiim.org/pdfa/ns/id/',
  xmp: 'http://ns.adobe.com/xap/1.0/',
} as const;
const RDF = 'http://www.w3.org/1999/02/22-rdf-syntax-ns#';
const XMLNS = 'http://www.w3.org/2000/xmlns/';
/** With these a packet explains words of its own. */
const EXPLANATIONS = 'http://www.aiim.org/pdfa/ns/extension/';
const SCHEMA = 'http://www.aiim.org/pdfa/ns/schema#';
/** Promises a structure for people who can't see the page. */
const ACCESSIBLE = 'http://www.aiim.org/pdfua/ns/id/';
/** These hold several values: one for each language, or for each person. */
const LISTS: Record<string, 'Alt' | 'Seq'> = { 'dc:title': 'Alt', 'dc:description': 'Alt', 'dc:creator': 'Seq' };

export type MetadataValues = Readonly<Partial<Record<`${keyof typeof NAMESPACES}:${string}`, string>>>;

export const EMPTY_PACKET = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="${RDF}"/></x:xmpmeta>`;

interface Packet {
  document: Document;
  root: Element;
  descriptions: Element[];
}

/** Fails where the packet is no proper XML. */
function read(text: string): Packet {
  const onError = (level: string, message: string): void => {
    if (level !== 'warning') throw new Error(message);
  };
  const document = new DOMParser({ onError }).parseFromString(text.trim(), 'text/xml');
  const [root] = document.getElementsByTagNameNS(RDF, 'RDF');
  if (!root) throw new Error('The packet describes nothing.');
  return { document, root, descriptions: elementsIn(root) };
}

const elementsIn = (parent: Element): Element[] =>
  [...parent.childNodes].filter((node): node is Element => node.nodeType === node.ELEMENT_NODE);

function write({ document, root }: Packet): string {
  const content = new XMLSerializer().serializeToString(document.documentElement ?? root);
  return `<?xpacket begin="\uFEFF" id="W5M0MpCehiHzreSzNTczkc9d"?>\n${content}\n<?xpacket end="w"?>`;
}

/** The same packet with these values; whatever else it says stays. */
export function changePacket(text: string, values: MetadataValues): string {
  const packet = read(text);
  const { document, root, descriptions } = packet;
  const changed = document.createElementNS(RDF, 'rdf:Description');
  // All parts of a packet have to name the same document.
  changed.setAttributeNS(RDF, 'rdf:about', descriptions[0]?.getAttributeNS(RDF, 'about') ?? '');
  for (const [name, value = ''] of Object.entries(values)) {
    const [prefix, local] = name.split(':') as [keyof typeof NAMESPACES, string];
    const space = NAMESPACES[prefix];
    keepOnly(descriptions, (other, otherLocal) => other !== space || otherLocal !== local);
    // Some readers look for it nowhere else.
    changed.setAttributeNS(XMLNS, `xmlns:${prefix}`, space);
    changed.appendChild(elementOf(document, space, name, value));
  }
  root.appendChild(changed);
  return write(packet);
}

/** What the packet says in words that it explains itself: archive files may say nothing else of their own. */
export function explainedPart(text: string): string {
  const packet = read(text);
  const explained = [...packet.document.getElementsByTagNameNS(SCHEMA, 'namespaceURI')].map((each) => each.textContent);
  const others: (string | null)[] = [ACCESSIBLE, ...Object.values(NAMESPACES)];
  const kept = [RDF, XMLNS, EXPLANATIONS, ...explained.filter((space) => !others.includes(space))];
  keepOnly(packet.descriptions, (space) => kept.includes(space));
  return write(packet);
}

/** A value is an attribute or an element. */
function keepOnly(descriptions: readonly Element[], isKept: (space: string | null, local: string | null) => boolean) {
  for (const description of descriptions) {
    for (const value of [...description.attributes]) {
      if (!isKept(value.namespaceURI, value.localName)) description.removeAttributeNode(value);
    }
    for (const value of elementsIn(description)) {
      if (!isKept(value.namespaceURI, value.localName)) description.removeChild(value);
    }
  }
}

function elementOf(document: Document, space: string, name: string, value: string): Element {
  const element = document.createElementNS(space, name);
  const list = LISTS[name];
  const item = list === undefined ? element : document.createElementNS(RDF, 'rdf:li');
  item.textContent = withoutControls(value);
  if (list === 'Alt') item.setAttribute('xml:lang', 'x-default');
  if (list) element.appendChild(document.createElementNS(RDF, `rdf:${list}`)).appendChild(item);
  return element;
}
