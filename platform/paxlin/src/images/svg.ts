/*
 * Renders SVG drawings to pixels through a WebAssembly module. `startSvg` has to finish before
 * `readSvg` is called. Reading only determines the size; the pixels are drawn in `addTo`, when the
 * width on paper is known. The renderer's objects are released by hand, since their memory belongs
 * to the module.
 */
import { readFileSync } from 'node:fs';
import { Resvg, initWasm } from '@resvg/resvg-wasm';
import { PdfError } from '../objects/types';
import { resource } from '../resources';
import { fontFilesFor } from '../text/font-files';
import { addRaster } from './picture';
import type { Picture } from './picture';

/**
 * SVG counts 96 pixels to the inch, PDF 72 points.
 */
const PIXELS_PER_POINT = 96 / 72;
/** 300 pixels per inch, which looks sharp in print. */
const DRAWN_PIXELS_PER_POINT = 300 / 72;
const MAX_DRAWN_PIXELS = 4000;

/** Starts the SVG renderer. That works only asynchronously, so it happens before any image is read. */
export async function startSvg(): Promise<void> {
  await initWasm(readFileSync(resource('svg_renderer.wasm')));
}

export function readSvg(bytes: Buffer): Picture {
  const files = ['NotoSans-Bold.ttf', ...fontFilesFor(bytes.toString('utf8'))].filter(
    (name) => !name.endsWith('.woff'),
  );
  const fonts = files.map((name) => readFileSync(resource(`fonts/${name}`)));
  const render = (scale: number) => {
    const fitTo = { mode: 'zoom', value: scale } as const;
    try {
      return new Resvg(bytes, { fitTo, font: { fontBuffers: fonts, defaultFontFamily: 'Noto Sans' } });
    } catch (error) {
      // Left unwrapped so that `readPicture` can recognize a crash.
      if (error instanceof WebAssembly.RuntimeError) throw error;
      throw new PdfError(`The drawing cannot be read: ${String(error)}`);
    }
  };
  const drawing = render(1);
  const { width, height } = drawing;
  drawing.free();
  return {
    width: width / PIXELS_PER_POINT,
    height: height / PIXELS_PER_POINT,
    orientation: 1,
    addTo: (file, widthInPoints) => {
      // A drawing 200 pixels wide, placed 150 points wide, needs 625 pixels and thus a scale of
      // 3.125.
      const wanted = (widthInPoints * DRAWN_PIXELS_PER_POINT) / width;
      // Caps the longer side at the limit: for 1000 pixels the scale is at most 4.
      const scaled = render(Math.min(wanted, MAX_DRAWN_PIXELS / Math.max(width, height)));
      const image = scaled.render();
      try {
        return addRaster(file, { width: image.width, height: image.height, rgba: unmultiplied(image.pixels) });
      } finally {
        // Runs even if adding fails. By then `addRaster` has copied the pixels.
        image.free();
        scaled.free();
      }
    },
  };
}

/** The renderer darkens see-through pixels by their transparency, which a PDF does itself. */
function unmultiplied(pixels: Uint8Array): Uint8Array {
  for (let i = 0; i < pixels.length; i += 4) {
    const alpha = pixels[i + 3] ?? 0;
    // 0 would be a divisor of 0, and 255 changes nothing.
    if (alpha === 0 || alpha === 255) continue;
    for (let channel = i; channel < i + 3; channel++) {
      // A stored 40 at transparency 100 was 102 before.
      pixels[channel] = Math.min(255, Math.round(((pixels[channel] ?? 0) * 255) / alpha));
    }
  }
  return pixels;
}
