import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import type { PDFRef } from '@cantoo/pdf-lib';
import { withDrawnFields } from '../forms/drawn-fields';
import { inverse } from '../layers';
import type { Matrix } from '../layers';
import { OBJECT, movedBox, objectsOf } from '../page-objects';
import { PdfDocument, lib } from '../pdfium';
import type { Box, PdfPage } from '../pdfium';
import { filePictures } from './file-pictures';
import { LIGHTS, colorAt, colorOf, lampIn, placeLamps } from './lamps';

const SWITCHES = PDFName.of('OCProperties');
const MOST_DPI = 100;
/** In dots: the longer side of a drawn page, and at most of a picture. */
const MOST_DOTS = 1000;
/** In dots, from the middle of one to what it may show: half of it, and as far as the library may shift a picture. */
const REACH = 1.5;
const WHOLE: Box = [0, 0, 1, 1];
const NEARLY_BLACK = 8;
const NEARLY_WHITE = 247;
const NOBODY = -1;
/** No lamp alone. */
const ANYBODY = -2;

/** A picture or mask, row by row: 1 where anybody sees it. */
export interface SeenParts {
  across: number;
  down: number;
  parts: Uint8Array;
}

/**
 * Tells what anybody can see of each picture and its masks, whatever cuts it off or covers it: lamps take the places of the
 * pictures, and where their light changes a page, they are seen. Nothing is told of what no page lists as its own, such as
 * the picture of a pattern.
 */
export async function seenParts(pdf: Uint8Array): Promise<Map<PDFRef, SeenParts>> {
  const document = await PDFDocument.load(pdf, { updateMetadata: false });
  const { context, catalog } = document;
  const all = new Map(filePictures(document).map(({ ref, width, height }) => [ref, unseen(width, height)]));
  const { light, layers } = placeLamps(document);
  const lamps = layers.map((refs) => refs.flatMap((ref) => all.get(ref) ?? []));
  const told = new Set<SeenParts>();
  // Whoever switches a layer on sees what it holds, but no longer what it covers.
  for (const isOn of catalog.has(SWITCHES) ? [false, true] : [false]) {
    if (isOn) catalog.delete(SWITCHES);
    const lit: PdfDocument[] = [];
    try {
      for (const colors of lamps.length > 0 ? LIGHTS : []) {
        context.assign(light, context.obj(colors));
        const saved = await document.save({ updateFieldAppearances: false, useObjectStreams: false });
        lit.push(PdfDocument.open(await withDrawnFields(Buffer.from(saved))));
      }
      for (let index = 0; index < (lit[0]?.pageCount ?? 0); index += 1)
        for (const parts of lookAt(lit, index, lamps)) told.add(parts);
    } finally {
      for (const each of lit) each.close();
    }
  }
  return new Map([...all].filter(([, parts]) => told.has(parts)));
}

function unseen(width: number, height: number): SeenParts {
  const across = Math.min(width, MOST_DOTS);
  const down = Math.min(height, MOST_DOTS);
  return { across, down, parts: new Uint8Array(across * down) };
}

/** Marks what a page shows of the pictures that it lists, and answers these with their masks. */
function lookAt(lit: readonly PdfDocument[], index: number, lamps: readonly (readonly SeenParts[])[]): SeenParts[] {
  const listed = lit[0]?.page(index, placesOn) ?? [];
  const told = listed.flatMap(({ lamp }) => lamps[lamp] ?? []);
  // A logo that one page shows as a whole needn't be looked for on the others.
  const isOpen = told.some(({ parts }) => parts.includes(0));
  const [dark, bright, colored] = isOpen ? lit.map((document) => document.page(index, draw)) : [];
  if (!dark || !bright || !colored) return told;
  const { width, height, inDots } = colored;
  const owners = new Int16Array(width * height);
  for (let at = 0; at < owners.length; at += 1) owners[at] = ownerOf(at * 4, dark.data, bright.data, colored.data);
  const isClear = new Uint8Array(owners.length);
  /** Marks a picture at those of its dots that `isMeant` chooses. */
  const markAt = (lamp: number, place: Matrix, isMeant: (dot: number) => boolean): void => {
    const back = inverse(place);
    if (!back) return;
    const [a, b, c, d, e, f] = back;
    const [left, top, right, bottom] = movedBox(WHOLE, place);
    const across = REACH * (Math.abs(a) + Math.abs(c));
    const down = REACH * (Math.abs(b) + Math.abs(d));
    for (let y = Math.max(0, Math.floor(top) - 1); y < Math.min(height, bottom + 1); y += 1) {
      for (let x = Math.max(0, Math.floor(left) - 1); x < Math.min(width, right + 1); x += 1) {
        if (!isMeant(y * width + x)) continue;
        const u = a * (x + 0.5) + c * (y + 0.5) + e;
        const v = 1 - (b * (x + 0.5) + d * (y + 0.5) + f);
        for (const layer of lamps[lamp] ?? []) mark(layer, [u - across, v - down, u + across, v + down]);
      }
    }
  };
  const places = listed.map(({ lamp, matrix }) => [lamp, inDots(matrix)] as const);
  for (const [lamp, place] of places)
    markAt(lamp, place, (dot) => {
      if (owners[dot] !== colorOf(lamp)) return false;
      isClear[dot] = 1;
      return true;
    });
  // Any other color is that of several pictures, or of one that something lies over.
  for (const [lamp, place] of places) markAt(lamp, place, (dot) => owners[dot] !== NOBODY && !isClear[dot]);
  markElsewhere(owners, isClear, width, lamps);
  return told;
}

function mark({ across, down, parts }: SeenParts, [left, top, right, bottom]: Box): void {
  const from = Math.max(0, Math.floor(left * across));
  for (let row = Math.max(0, Math.floor(top * down)); row < Math.min(down, bottom * down); row += 1)
    for (let column = from; column < Math.min(across, right * across); column += 1) parts[row * across + column] = 1;
}

/** A picture that also shows where the page doesn't place it, as in a pattern, is seen as a whole. */
function markElsewhere(
  owners: Int16Array,
  isClear: Uint8Array,
  width: number,
  lamps: readonly (readonly SeenParts[])[],
): void {
  const elsewhere = new Set<number>();
  for (let at = width; at < owners.length - width; at += 1) {
    const owner = owners[at] ?? NOBODY;
    if (owner < 0 || isClear[at]) continue;
    // Where two lamps meet, their light may look like that of a third one.
    if ([-width, -1, 1, width].every((step) => owners[at + step] === owner)) elsewhere.add(owner);
  }
  lamps.forEach((layers, lamp) => elsewhere.has(colorOf(lamp)) && layers.forEach(({ parts }) => parts.fill(1)));
}

interface Drawing {
  data: Buffer;
  width: number;
  height: number;
  /** The same matrix, but from the upper left corner and in dots. */
  inDots(matrix: Matrix): Matrix;
}

function draw(page: PdfPage): Drawing {
  // Pictures lie in the page's own space.
  lib.FPDFPage_SetRotation(page.handle, 0);
  const [left, , , top] = page.box;
  const scale = Math.min(MOST_DPI / 72, MOST_DOTS / Math.max(page.width, page.height));
  const { data, width, height } = page.render(scale * 72);
  const inDots = ([a, b, c, d, e, f]: Matrix): Matrix => [
    ...([a * scale, -b * scale, c * scale, -d * scale] as const),
    ...([(e - left) * scale, (top - f) * scale] as const),
  ];
  return { data, width, height, inDots };
}

const placesOn = (page: PdfPage): { lamp: number; matrix: Matrix }[] =>
  objectsOf(page).flatMap(({ type, handle, matrix }) => {
    const lamp = type === OBJECT.image ? lampIn(handle) : undefined;
    return lamp === undefined ? [] : [{ lamp, matrix }];
  });

/** Whose light reaches a dot of the page. */
function ownerOf(at: number, dark: Buffer, bright: Buffer, colored: Buffer): number {
  const channels = [at, at + 1, at + 2];
  if (channels.every((channel) => dark[channel] === bright[channel])) return NOBODY;
  const isOpaque = channels.every(
    (channel) => (dark[channel] ?? 0) < NEARLY_BLACK && (bright[channel] ?? 0) > NEARLY_WHITE,
  );
  return isOpaque ? colorAt(colored, at) : ANYBODY;
}
