import { PDFDict, PDFHexString, PDFName, PDFRawStream, PDFRef, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { contentOf } from '../drawn-names';
import { EMPTY_PACKET, changePacket, explainedPart } from './metadata-packet';
import type { MetadataValues } from './metadata-packet';

/** A document keeps its properties twice: these are their names in both records. */
const TEXTS = {
  Title: 'dc:title',
  Author: 'dc:creator',
  Subject: 'dc:description',
  Keywords: 'pdf:Keywords',
  Creator: 'xmp:CreatorTool',
  Producer: 'pdf:Producer',
} as const;
const DATES = { CreationDate: 'xmp:CreateDate', ModDate: 'xmp:ModifyDate' } as const;

export type Properties = Readonly<Partial<Record<keyof typeof TEXTS, string | undefined>>> &
  Readonly<Partial<Record<keyof typeof DATES, Date | undefined>>>;

const METADATA = PDFName.of('Metadata');
const PRODUCER = 'Ostrel Orvend';

/** Viewers prefer the second record, so it changes with the first. What else both say stays. */
export function changeProperties(document: PDFDocument, properties: Properties): void {
  const values = record(document, { ...properties, ModDate: new Date() });
  try {
    writePacket(document, changePacket(packetOf(document) ?? '', values));
  } catch {
    // There is none, or nobody can read it, and it would go on saying the old ones.
    document.catalog.delete(METADATA);
  }
}

/**
 * Gives an archive file the properties of `source`, if any, and the mark of its kind: `conformance` is such as "2b".
 * Both records have to agree to the letter.
 */
export function archiveProperties(document: PDFDocument, source: PDFDocument | undefined, conformance: string): void {
  const now = new Date();
  const { context } = document;
  context.trailerInfo.Info = context.register(context.obj({}));
  const known = source && readProperties(source);
  const values = record(document, { CreationDate: now, ...known, Producer: PRODUCER, ModDate: now });
  const [part = '', level = ''] = conformance.toUpperCase();
  const mark = { 'dc:format': 'application/pdf', 'pdfaid:part': part, 'pdfaid:conformance': level };
  writePacket(document, changePacket(conformance === '3b' ? ownWords(source) : EMPTY_PACKET, { ...mark, ...values }));
}

/** Electronic invoices are archive files of the third kind, and known by words of their own. */
function ownWords(source: PDFDocument | undefined): string {
  const packet = source && archivePartOf(source) === 3 ? packetOf(source) : undefined;
  try {
    return explainedPart(packet ?? EMPTY_PACKET);
  } catch {
    return EMPTY_PACKET;
  }
}

function readProperties(document: PDFDocument): Properties {
  const info = document.context.lookup(document.context.trailerInfo.Info);
  const textOf = (property: string): string | undefined => {
    const value = info instanceof PDFDict ? info.lookup(PDFName.of(property)) : undefined;
    // Some programs write a number or a list; viewers don't show these.
    return value instanceof PDFString || value instanceof PDFHexString ? value.decodeText() : undefined;
  };
  const texts = {
    Title: textOf('Title'),
    Author: textOf('Author'),
    Subject: textOf('Subject'),
    Keywords: textOf('Keywords'),
    Creator: textOf('Creator'),
  };
  const created = creationDate(document);
  return created ? { ...texts, CreationDate: created } : texts;
}

/** Some programs write none, or one that can't be read. */
function creationDate(document: PDFDocument): Date | undefined {
  try {
    const date = document.getCreationDate();
    return date && date.getUTCFullYear() > 0 ? date : undefined;
  } catch {
    return undefined;
  }
}

/** Writes the first record, and answers what the second has to say. */
function record({ context }: PDFDocument, properties: Properties): MetadataValues {
  const known = context.lookup(context.trailerInfo.Info);
  const info = known instanceof PDFDict ? known : context.obj({});
  if (info !== known) context.trailerInfo.Info = context.register(info);
  const values: Record<string, string> = {};
  for (const [key, value] of Object.entries(properties) as [keyof Properties, string | Date | undefined][]) {
    if (!value) continue;
    const text = value instanceof Date ? isoOf(value) : value;
    info.set(PDFName.of(key), value instanceof Date ? pdfDate(value) : PDFHexString.fromText(value));
    values[{ ...TEXTS, ...DATES }[key]] = text;
  }
  return values;
}

export const pdfDate = (date: Date): PDFString =>
  PDFString.of(`D:${isoOf(date).replace(/\D/g, '').slice(0, 14)}+00'00'`);

/** With its zone written out, as the other record has it. */
const isoOf = (date: Date): string => date.toISOString().replace(/\.\d+Z$/, '+00:00');

/** The kind of archive file that the document says it is: 1, 2 or 3; undefined for any other document. */
export function archivePartOf(document: PDFDocument): number | undefined {
  const [, part] = /pdfaid:part\s*(?:>|=\s*["'])\s*(\d)/.exec(packetOf(document) ?? '') ?? [];
  return part === undefined ? undefined : Number(part);
}

function packetOf({ catalog }: PDFDocument): string | undefined {
  const stream = catalog.lookup(METADATA);
  const content = stream instanceof PDFRawStream ? contentOf(catalog.context, [stream]) : undefined;
  return content === undefined ? undefined : Buffer.from(content, 'latin1').toString('utf8');
}

function writePacket({ catalog, context }: PDFDocument, packet: string): void {
  const stream = context.stream(Buffer.from(packet, 'utf8'), { Type: 'Metadata', Subtype: 'XML' });
  const known = catalog.get(METADATA);
  catalog.set(METADATA, context.register(stream));
  if (known instanceof PDFRef) context.delete(known);
}
