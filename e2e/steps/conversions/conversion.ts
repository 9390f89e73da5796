import { basename, join, parse } from 'node:path';
import type { Browser } from 'playwright-core';
import type { ServiceCaller } from '../../../platform/cloud/documents/testing/service-caller';
import { readDocument } from './files';
import { findLook, lookAtPdf, lookAtPicture, lookInBrowser, undrawnWords } from './looks';
import type { Look } from './looks';
import { missingWords, wordsOf } from './words';

/** The steps, each with its request. */
export const CONVERSIONS = {
  word: { name: 'PDF to Word', method: 'to-docx' },
  excel: { name: 'PDF to Excel', method: 'to-xlsx' },
  powerpoint: { name: 'PDF to PowerPoint', method: 'to-pptx' },
  images: { name: 'PDF to images', method: 'to-png' },
  archive: { name: 'PDF to PDF/A', method: 'to-pdfa' },
  office: { name: 'Word, Excel, PowerPoint to PDF', method: 'to-pdf' },
  pictures: { name: 'Images to PDF', method: 'to-pdf' },
  other: { name: 'HTML, CSV, RTF, EPS to PDF', method: 'to-pdf' },
} as const;
export type ConversionName = keyof typeof CONVERSIONS;

export interface Example {
  conversion: ConversionName;
  path: string;
  /** From 1. */
  page: number;
  title: string;
}

export interface Pair extends Example {
  before: Look | undefined;
  after: Buffer;
  /** How many words the page has, where that is known. */
  words: number;
  missing: string[];
  seconds: number;
}

export async function convert(service: ServiceCaller, browser: Browser, example: Example): Promise<Pair> {
  const { path, page, conversion } = example;
  const { method } = CONVERSIONS[conversion];
  const source = readDocument(path);
  if (!source) throw new Error(`There is no “${path}”.`);
  const before = await lookBefore(browser, path, source, page);

  const start = performance.now();
  const params = { 'to-png': { pageRange: page }, 'to-pdfa': { conformance: '2b' } }[method as string] ?? {};
  const result = await service.change(method, params, source, basename(path));
  const seconds = (performance.now() - start) / 1000;

  const text = before?.text ?? '';
  const pair = { ...example, before, words: wordsOf(text).length, seconds };
  if (method === 'to-png') return { ...pair, after: result, missing: await undrawnWords(source, page, result) };
  const kind = /^to-(docx|xlsx|pptx)$/.exec(method)?.[1];
  const pdf = kind ? await service.change('to-pdf', {}, result, `result.${kind}`) : result;
  const after = await findLook(pdf, text, page);
  return { ...pair, after: after.picture, missing: missingWords(text, after.whole) };
}

/** What other programs show, their authors have saved beside it as a PDF or a picture of the same name. */
async function lookBefore(browser: Browser, path: string, source: Buffer, page: number): Promise<Look | undefined> {
  const { dir, name, ext } = parse(path);
  if (/^\.pdf$/i.test(ext)) return lookAtPdf(source, page);
  if (/^\.(png|jpe?g|gif|tiff?|svg)$/i.test(ext)) return lookAtPicture(source, page);
  if (/^\.html?$/i.test(ext)) return lookInBrowser(browser, source.toString());
  if (/^\.csv$/i.test(ext)) return lookInBrowser(browser, `<pre>${source.toString()}</pre>`);
  const [pdf, picture] = ['pdf', 'png'].map((kind) => readDocument(join(dir, `${name}.${kind}`)));
  return pdf ? lookAtPdf(pdf, page) : picture && lookAtPicture(picture);
}
