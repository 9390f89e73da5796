/*
 * Builds a presentation in which each packed page becomes a slide with its ground, pictures and
 * text boxes. Pages are read and packed inside the callback of readTwice, where `usePage` is at
 * hand; what follows only works out positions and writes the file.
 */
import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { officeProperties } from '../conversion/office-properties';
import { packedPages } from '../placed/packed-pages';
import { readPage } from '../reading/pages/page-content';
import { readTwice } from '../reading/pages/read-document';
import { withOwnHyphens } from '../reading/texts/hyphens';
import { presentationFile } from '../slides/presentation';
import { movedArea, placeOn, slideSizeOf, slideWords } from '../slides/slide-size';
import { textBoxXml } from '../slides/slide-xml';
import { defineMethod } from '../method';

/** Slides with text that can be changed, in its place on a picture of everything else. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const pages = await readTwice(task, readPage, async (contents, usePage) => {
      // Hyphens are settled for all pages together before the words of each page are adapted to
      // slides.
      const wanted = withOwnHyphens(contents).map((content, index) => ({
        content: { ...content, words: slideWords(content.words) },
        index,
      }));
      return packedPages(wanted, usePage, { hasTables: false });
    });
    // One size serves the whole presentation, so each page needs a place of its own on it.
    const size = slideSizeOf(pages);
    const slides = pages.map((page) => {
      // The same place gives the margins and moves pictures and text boxes, which keeps them
      // aligned with each other.
      const place = placeOn(size, page);
      return {
        ground: page.ground,
        pictures: page.pictures.map((picture) => ({ ...picture, ...movedArea(picture, place) })),
        margins: [place.left, place.top] as const,
        shapes: page.boxes.map((box, at) => textBoxXml(box, place, at + 2)),
      };
    });
    const path = join(task.folder, 'slides');
    await writeFile(path, presentationFile(size, slides, await officeProperties(task)));
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.pptx` }], several: false };
  },
});
