/*
 * Checks when the mark of an archive file outlives a change to the document. Small files that
 * carry the mark are built in memory, joined or stamped, saved and unpacked again, and the result
 * is searched for the text of the mark. The engine is started once, before the first case.
 */
import { beforeAll, expect, it } from 'vitest';
import { fixture, startEngine, unpacked } from '../fixtures/judges';
import { pdf, stream } from '../fixtures/small-pdf';
import { Document } from './document';
import { ContentDepth, FileTypeHint, FlipMode } from './surface';
import { CustomContent } from './watermark';

beforeAll(startEngine);

/** An archive file for the colors of a screen, with the mark written in one of the two ways that XML has. */
const archive = (part: number, mark = `<pdfaid:part>${part}</pdfaid:part>`): Document =>
  new Document(
    pdf({
      1: '<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R/OutputIntents[<</DestOutputProfile 5 0 R>>]>>',
      2: '<</Type/Pages/Count 1/Kids[3 0 R]>>',
      3: '<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]>>',
      4: stream('/Type/Metadata/Subtype/XML', Buffer.from(`<rdf:Description>${mark}<dc:title/></rdf:Description>`)),
      5: stream('/N 3', Buffer.from('profile')),
    }),
  );

/**
 * Changes the target in place and hands it back, so that a case fits into one expression.
 */
const joined = (target: Document, source: Document): Document => {
  const all = { addRotation: true, copyLinks: true, copyAnnotations: true, copyWidgets: true };
  target.insertEntirePdf(source, { ...all, joinDuplicateWidgets: true });
  return target;
};

const stamped = (target: Document, image: 'logo.png' | 'logo.jpg', opacity = 1): Document => {
  const content = new CustomContent(fixture(image), FileTypeHint[image === 'logo.png' ? 'png' : 'jpg'], image);
  const placement = { center: { x: 50, y: 50 }, width: 50, height: 50, rotation: 0 };
  const options = { centerOnPage: false, fitToPageWidth: false, fitToPageHeight: false, rotateWithPage: false };
  const appearance = { opacity, flip: FlipMode.None, depth: ContentDepth.AboveExisting };
  target.addWatermark(content, [1], placement, appearance, options);
  return target;
};

// The flag tells whether the mark stays. Joining compares the kinds as whole strings: two files of
// part 2 with three colors are equal and keep it, while part 1 against part 2 loses it.
it.each<[string, boolean, () => Document]>([
  ['joined with another of its kind', true, () => joined(archive(2), archive(2))],
  ['joined with another kind', false, () => joined(archive(1), archive(2))],
  ['joined with any other document', false, () => joined(archive(2), new Document(fixture('form.pdf')))],
  ['stamped', true, () => stamped(archive(1), 'logo.jpg')],
  ['stamped with a picture that is clear in parts', false, () => stamped(archive(1), 'logo.png')],
  ['stamped with a pale picture', false, () => stamped(archive(1), 'logo.jpg', 0.5)],
  ['stamped with either, where its kind allows that', true, () => stamped(archive(2), 'logo.png', 0.5)],
])('an archive file that was %s is still called one: %s', (_, isKept, change) => {
  const saved = unpacked(change().save());
  expect(saved.includes('pdfaid')).toBe(isKept);
  // The rest of the packet has to stay, whether or not the mark is cut out of it.
  expect(saved).toContain('<dc:title/>');
});

it('finds the mark also among the attributes', () => {
  // The kind here is "2B 3" and that of the other file starts with 3, so the mark goes. The
  // pattern also takes the white space before each attribute, which leaves the bare element.
  const saved = unpacked(joined(archive(2, '<x pdfaid:part="2" pdfaid:conformance="B"/>'), archive(3)).save());
  expect(saved).toContain('<x/>');
});
