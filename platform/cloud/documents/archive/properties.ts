import { PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';

export interface Properties {
  title?: string | undefined;
  author?: string | undefined;
  subject?: string | undefined;
  keywords?: string | undefined;
  creator?: string | undefined;
  created?: Date | undefined;
}

const PRODUCER = 'Ostrel Orvend';

export function readProperties(document: PDFDocument): Properties {
  return {
    title: document.getTitle(),
    author: document.getAuthor(),
    subject: document.getSubject(),
    keywords: document.getKeywords(),
    creator: document.getCreator(),
    created: creationDate(document),
  };
}

/** Some programs write none, or one that can't be read. */
function creationDate(document: PDFDocument): Date | undefined {
  try {
    return document.getCreationDate();
  } catch {
    return undefined;
  }
}

/**
 * An archive file holds its properties twice, and both records have to agree to the letter. `conformance` is such as
 * "2b".
 */
export function writeProperties(document: PDFDocument, properties: Properties, conformance: string): void {
  const now = new Date();
  const { title, author, subject, keywords, creator, created = now } = properties;
  const texts = { Title: title, Author: author, Subject: subject, Keywords: keywords, Creator: creator };
  const { context, catalog } = document;
  const info = context.obj({ Producer: PDFHexString.fromText(PRODUCER) });
  for (const [name, text] of Object.entries(texts)) if (text) info.set(PDFName.of(name), PDFHexString.fromText(text));
  for (const [name, date] of Object.entries({ CreationDate: created, ModDate: now })) {
    info.set(PDFName.of(name), PDFString.of(`D:${isoOf(date).replace(/\D/g, '').slice(0, 14)}+00'00'`));
  }
  context.trailerInfo.Info = context.register(info);

  const [part, level] = conformance;
  const packet = `<?xpacket begin="\uFEFF" id="W5M0MpCehiHzreSzNTczkc9d"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/" xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmlns:pdf="http://ns.adobe.com/pdf/1.3/">
<pdfaid:part>${part ?? ''}</pdfaid:part>
<pdfaid:conformance>${level?.toUpperCase() ?? ''}</pdfaid:conformance>
<dc:format>application/pdf</dc:format>
<xmp:CreateDate>${isoOf(created)}</xmp:CreateDate>
<xmp:ModifyDate>${isoOf(now)}</xmp:ModifyDate>
<pdf:Producer>${PRODUCER}</pdf:Producer>
${element('dc:title', title, 'Alt', ' xml:lang="x-default"')}${element('dc:creator', author, 'Seq')}${element('dc:description', subject, 'Alt', ' xml:lang="x-default"')}${element('pdf:Keywords', keywords)}${element('xmp:CreatorTool', creator)}</rdf:Description>
</rdf:RDF>
</x:xmpmeta>
<?xpacket end="w"?>`;
  const metadata = context.stream(Buffer.from(packet, 'utf8'), { Type: 'Metadata', Subtype: 'XML' });
  catalog.set(PDFName.of('Metadata'), context.register(metadata));
}

/** With its zone written out, as the other record has it. */
const isoOf = (date: Date): string => date.toISOString().replace(/\.\d+Z$/, '+00:00');

function element(name: string, text: string | undefined, list?: 'Alt' | 'Seq', attribute = ''): string {
  if (!text) return '';
  const value = escaped(text);
  return `<${name}>${list ? `<rdf:${list}><rdf:li${attribute}>${value}</rdf:li></rdf:${list}>` : value}</${name}>\n`;
}

function escaped(text: string): string {
  const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };
  // eslint-disable-next-line no-control-regex -- XML has no way to write them
  return text.replace(/[\0-\x08\x0B-\x1F\uFFFE\uFFFF]/g, '').replace(/[&<>]/g, (sign) => signs[sign] ?? '');
}
