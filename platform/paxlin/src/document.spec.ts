/*
 * Runs whole documents through the changes that the class offers and judges the saved bytes, not
 * the state in memory. A case opens a fixture or a small file written out by hand, changes it,
 * saves it, and then looks at the result in several ways: faults in its structure, its fields and
 * bookmarks, its text, its unpacked content, or the colors of single points. Page numbers count
 * from 1, while points in a picture count from its top left corner. Only the group about
 * flattening starts the engine.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { SHARINGS, confidential, tracesOf } from '../fixtures/confidential';
import { facts, faults, fixture, pictures, startEngine, text, unpacked } from '../fixtures/judges';
import { OLD_PACKINGS } from '../fixtures/old-packings';
import { formWithoutPages, pdf, stream } from '../fixtures/small-pdf';
import { Document } from './document';
import { PasswordType } from './surface';
import type { SdkInsertPdfOptions } from './surface';

/**
 * Every option is on, so that a merge brings along all that it can and fields of the same name
 * meet.
 */
const EVERYTHING: SdkInsertPdfOptions = {
  addRotation: true,
  copyLinks: true,
  copyAnnotations: true,
  copyWidgets: true,
  joinDuplicateWidgets: true,
};

/**
 * The first file is the target and the others are added to it in the order given. Each name opens
 * a document of its own, so the same name may come twice.
 */
function merge(...names: string[]): Uint8Array {
  const [first = '', ...rest] = names;
  const target = new Document(fixture(first));
  for (const name of rest) target.insertEntirePdf(new Document(fixture(name)), EVERYTHING);
  return target.save();
}

/**
 * The page expects its tree in object 2. It has a single closing bracket pair, so cases add
 * entries by replacing the first one that they find.
 */
const blank = '<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]>>';

describe('a document from an odd program', () => {
  // A place such as [2/Fit] counts pages from 0 and means the third page. Once page 1 is gone, or
  // only pages 2 and 3 are taken, that page is the second. The last bookmark names index 3, which
  // three pages don't have, so it leads nowhere.
  it.each<[string, (document: Document) => Uint8Array, (number | null)[]]>([
    ['other pages are deleted', (document) => (document.deletePage(1), document.save()), [2, 2, 2, null]],
    ['it is split', (document) => document.savePages([2, 3]), [2, 2, 2, null]],
    [
      'it is merged',
      (document) => {
        // The three pages of the target come first, so the third page of the odd document becomes
        // page 6.
        const target = new Document(fixture('hier.pdf'));
        target.insertEntirePdf(document, EVERYTHING);
        return target.save();
      },
      [6, 6, 6, null],
    ],
  ])('leads to the pages that it names by number, also when %s', (_, change, pages) => {
    // The bookmarks reach the same page by a direct place, by a name and by an action. Two of
    // these share object 10 with a link, so a shared place must come out right for all that use
    // it.
    const bookmark = (title: string, place: string): string => `<</Title(${title})/Parent 6 0 R${place}>>`;
    const saved = change(
      new Document(
        pdf({
          1: '<</Type/Catalog/Pages 2 0 R/Outlines 6 0 R/Dests<</third 10 0 R>>>>',
          2: '<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>',
          3: blank,
          4: blank.replace('>>', '/Annots[11 0 R<</Subtype/Link/Rect[9 9 18 18]/Dest[2/Fit]>>]>>'),
          5: blank,
          6: '<</First 7 0 R/Last 12 0 R/Count 4>>',
          7: bookmark('direct', '/Dest[2/Fit]/Next 8 0 R'),
          8: bookmark('named', '/Dest/third/Prev 7 0 R/Next 9 0 R'),
          9: bookmark('action', '/A<</S/GoTo/D 10 0 R>>/Prev 8 0 R/Next 12 0 R'),
          10: '[2/FitB]',
          11: '<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest 10 0 R>>',
          12: bookmark('nowhere', '/Dest[3/Fit]/Prev 9 0 R'),
        }),
      ),
    );
    expect(faults(saved)).toBe('');
    expect(facts(saved).outlines.map(({ destpageposfrom1 }) => destpageposfrom1)).toEqual(pages);
    // Numbers would point to the wrong page as soon as pages move, so none may be left as a place.
    expect(unpacked(saved)).not.toMatch(/\[\s*\d\s*\/Fit/);
  });

  it('keeps what stands in the trailer itself, and all digits of a measure', () => {
    // JavaScript prints this number as 3.5277e-7, a notation that PDF doesn't know. It has to be
    // written out in plain digits.
    const measured = blank.replace('>>', '/VP[<</Measure<</X[<</C .00000035277>>]>>>>]>>');
    // There is no object 1 here: the catalogue and the information stand directly in the trailer,
    // without a number by which they could be referred to.
    const odd = pdf({ 2: '<</Type/Pages/Count 1/Kids[3 0 R]>>', 3: measured })
      .toString('latin1')
      .replace('/Root 1 0 R', '/Root<</Type/Catalog/Pages 2 0 R>>/Info<</Title(My title)>>');
    const document = new Document(Buffer.from(odd, 'latin1'));
    // The turn makes sure that the page with the measure has changed before it is written.
    document.rotateRight(1);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    expect(unpacked(saved)).toMatch(/My title[^]*0\.00000035277/);
  });

  it('can still be filled in when a change has broken the signature of the rights to do so', () => {
    const document = new Document(
      pdf({
        1: '<</Type/Catalog/Pages 2 0 R/Perms<</UR3 4 0 R/DocMDP 5 0 R>>>>',
        2: '<</Type/Pages/Count 1/Kids[3 0 R]>>',
        3: blank,
        4: '<</Type/Sig/Name(rights)>>',
        5: '<</Type/Sig/Name(author)>>',
      }),
    );
    document.rotateRight(1);
    const content = unpacked(document.save());
    // Only the signature of the rights goes. That of the author is another entry of the same
    // dictionary and has to stay.
    expect([content.includes('(rights)'), content.includes('(author)')]).toEqual([false, true]);
  });

  it('is refused where its pages are only made when it is opened, unless they stay as they are', () => {
    const form = formWithoutPages();
    const other = new Document(fixture('form.pdf'));
    // Each change opens the form anew, so that none profits from an earlier one. The last two try
    // both directions of a merge, as the target and the source are checked alike.
    for (const change of [
      () => new Document(form).rotateRight(1),
      () => new Document(form).savePages([1]),
      () => new Document(form).flattenPageAnnotations([1]),
      () => new Document(form).insertEntirePdf(other, EVERYTHING),
      () => other.insertEntirePdf(new Document(form), EVERYTHING),
    ]) {
      expect(change).toThrow(expect.objectContaining({ reason: 'form-without-pages' }));
    }
    // A password touches no page, and saving without losses doesn't ask for the pages either, so
    // this is allowed.
    const locked = new Document(form);
    locked.addPassword(PasswordType.User, 'user');
    expect(new Document(locked.save(), 'user').getPageCount()).toBe(1);
  });
});

describe('rotating', () => {
  it('turns pages clockwise, whatever they were turned by before', () => {
    const document = new Document(fixture('rot.pdf'));
    const before = [1, 2, 3, 4].map((page) => document.getRotation(page));
    // Page 1 goes from 0 to 90. Page 4 starts at 270 and is turned twice, so it passes through 0
    // and ends at 90, which shows that the angle wraps around.
    document.rotateRight(1);
    document.rotateRight(4);
    document.rotateRight(4);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    expect(before).toEqual([0, 90, 180, 270]);
    expect([1, 2, 3, 4].map((page) => new Document(saved).getRotation(page))).toEqual([90, 90, 180, 90]);
  });
});

describe('taking a document apart', () => {
  const sharings = Object.keys(SHARINGS) as (keyof typeof SHARINGS)[];

  // Every way of sharing is tried with the usual packing, and every old packing with one way of
  // sharing only. This covers both lists without trying each pair.
  it.each([
    ...sharings.map((sharing) => [sharing, 'as usual', undefined] as const),
    ...Object.entries(OLD_PACKINGS).map((packing) => ['one list', ...packing] as const),
  ])(
    'leaves each page what it has, and nothing of the others, when pages share %s, packed %s',
    (...[sharing, , pack]) => {
      const original = confidential(sharing, pack);
      const document = new Document(original);
      const before = pictures(original);
      // The three parts come from one open document, so taking the first must leave the content of
      // the others whole for the next calls.
      const parts = [1, 2, 3].map((page) => document.savePages([page]));
      for (const [index, part] of parts.entries()) {
        expect(faults(part)).toBe('');
        const content = unpacked(part);
        // One list of traces for each original page. For the part with page 2, the first and the
        // last must be empty and the middle one complete: a missing trace fails just as a foreign
        // one does.
        const found = [1, 2, 3].map((page) => tracesOf(page).filter((trace) => content.includes(trace)));
        expect(found).toEqual([1, 2, 3].map((page) => (page === index + 1 ? tracesOf(page) : [])));
        // Comparing the pictures catches what the traces can't: content that is still there but is
        // drawn differently.
        expect(pictures(part)[0]?.data.equals(before[index]?.data ?? Buffer.alloc(0))).toBe(true);
      }
      // Pages that a part leaves out are still in the document.
      document.deletePage(2);
      const rest = unpacked(document.save());
      // Each page that stays has all of its ten traces, and the deleted one has none.
      expect([1, 2, 3].map((page) => tracesOf(page).filter((trace) => rest.includes(trace)).length)).toEqual([
        10, 0, 10,
      ]);
    },
  );

  it('says so where nobody can tell whose pictures are whose', () => {
    // The filter has a name that no program knows, so the content can't be searched for what it
    // uses. The part is refused as a whole, as it might otherwise carry something of another page.
    const document = new Document(confidential('one list', (data) => ['/Filter/Unheard', data]));
    expect(() => document.savePages([1])).toThrow("can't be unpacked");
  });
});

describe('deleting pages', () => {
  it('leaves nothing behind that belonged to them', () => {
    const document = new Document(fixture('form.pdf'));
    document.deletePage(2);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    // The value has to be gone from the bytes as well, not only from the list of fields.
    expect(unpacked(saved)).not.toContain('London 2');
    const { fields, outlines } = facts(saved);
    expect(fields.map(({ fullname }) => fullname)).toContain('city1');
    expect(fields.map(({ fullname }) => fullname)).not.toContain('city2');
    // The bookmark to page 2 goes with its page, while the one to page 1 still leads there.
    expect(outlines).toMatchObject([{ title: 'Page 1', destpageposfrom1: 1 }]);
  });

  // The field has a place on each of the three pages. Two of these remain, and both still have to
  // find the value that they share.
  it('keeps the value of a field that other pages still show', () => {
    const document = new Document(fixture('hier.pdf'));
    document.deletePage(1);
    const { fields } = facts(document.save());
    expect(fields.map(({ fullname, value }) => [fullname, value])).toEqual([
      ['person.name', 'u:Grace'],
      ['person.name', 'u:Grace'],
    ]);
  });

  it('refuses to save a document without pages', () => {
    const document = new Document(fixture('form.pdf'));
    // The last page goes first, since deleting page 1 would make page 2 the new page 1. Removing
    // all pages is allowed by itself; only saving is refused.
    document.deletePage(2);
    document.deletePage(1);
    expect(() => document.save()).toThrow('at least one page');
  });
});

describe('merging', () => {
  it('joins fields that agree, and keeps links and bookmarks alive', () => {
    const saved = merge('form.pdf', 'form.pdf', 'hier.pdf');
    expect(faults(saved)).toBe('');
    const { fields, outlines } = facts(saved);
    const city = fields.filter(({ fullname }) => fullname === 'city1');
    // The second copy's first page comes after the two pages of the first copy, so the field is
    // shown on pages 1 and 3 under its own name.
    expect(city).toMatchObject([
      { value: 'u:London 1', pageposfrom1: 1 },
      { value: 'u:London 1', pageposfrom1: 3 },
    ]);
    expect(fields.filter(({ fullname }) => fullname === 'person.name')).toHaveLength(3);
    // Only the two copies of the form bring bookmarks, two each, and those of the second are moved
    // on by two pages.
    expect(outlines.map(({ destpageposfrom1 }) => destpageposfrom1)).toEqual([1, 2, 3, 4]);
  });

  it('keeps all pages under one node and all bookmarks, however many documents come together', () => {
    // In this fixture, the bookmarks are stored in the catalogue itself.
    const target = new Document(confidential('one list'));
    for (let count = 0; count < 5; count++) target.insertEntirePdf(new Document(confidential('one list')), EVERYTHING);
    const saved = target.save();
    expect(faults(saved)).toBe('');
    expect(unpacked(saved).match(/\/Type \/Pages/g)).toHaveLength(1);
    // Six copies of three pages make 18. The titles repeat after every third, while the pages
    // count on: the fourth bookmark has the first title again but leads to page 4.
    const bookmarks = Array.from({ length: 18 }, (_, index) => [`bookmark-${(index % 3) + 1};`, index + 1]);
    expect(facts(saved).outlines.map(({ title, destpageposfrom1 }) => [title, destpageposfrom1])).toEqual(bookmarks);
  });

  it('renames a field whose value differs, so that both values stay', () => {
    // Latin-1 maps each byte to one character and back, so the rest of the file stays as it is.
    // The new name is as long as the old one, so no position in the file moves.
    const other = Buffer.from(fixture('hier.pdf').toString('latin1').replaceAll('(Grace)', '(Alice)'), 'latin1');
    const target = new Document(fixture('hier.pdf'));
    target.insertEntirePdf(new Document(other), EVERYTHING);
    const values = new Map(facts(target.save()).fields.map(({ fullname, value }) => [fullname, value]));
    expect([...values]).toEqual([
      ['person.name', 'u:Grace'],
      ['person.name_2', 'u:Alice'],
    ]);
  });

  it('gives a field that has to be renamed its new name for good', () => {
    const other = Buffer.from(fixture('form.pdf').toString('latin1').replaceAll('(London 1)', '(Berlin 1)'), 'latin1');
    const target = new Document(fixture('form.pdf'));
    target.insertEntirePdf(new Document(other), EVERYTHING);
    // The map holds one value for each name. Had both fields kept the name, the later value would
    // replace the earlier one and the second name would be missing.
    const values = new Map(facts(target.save()).fields.map(({ fullname, value }) => [fullname, value]));
    expect([values.get('city1'), values.get('city1_2')]).toEqual(['u:London 1', 'u:Berlin 1']);
  });

  it('leaves the text of fields where it was, whatever the first form says of its own', () => {
    // The first form centres all fields that don't say otherwise. Fields of the other document
    // relied on the default, which is left, so they must say so themselves once they share this
    // form.
    const centred = fixture('hier.pdf').toString('latin1').replace('/Fields', '/Q 1/Fields');
    const target = new Document(Buffer.from(centred, 'latin1'));
    target.insertEntirePdf(new Document(fixture('form.pdf')), EVERYTHING);
    // Inner dictionaries that are followed by another key are cut out first. What is left of the
    // field then has no brackets inside, which the pattern needs to match it from end to end.
    const city = /<<[^<>]*\/T \(city1\)[^<>]*>>/.exec(unpacked(target.save()).replace(/<<[^<>]*>>(?=\s+\/)/g, ''));
    expect(city?.[0]).toContain('/Q 0');
  });

  it('shows the layers that each document shows, and keeps its files', () => {
    // Each file has a layer A and a layer B, and draws one word on each. The state decides which
    // of them is seen.
    const layered = (word: string, state: string): Document =>
      new Document(
        pdf({
          1: `<</Type/Catalog/Pages 2 0 R/Collection<</View/D>>/AF[7 0 R]/OCProperties<</OCGs[5 0 R 6 0 R]/D<<${state}>>>>>>`,
          2: '<</Type/Pages/Count 1/Kids[3 0 R]>>',
          3: blank.replace(
            '>>',
            '/Contents 4 0 R/Resources<</Properties<</A 5 0 R/B 6 0 R>>/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>',
          ),
          4: stream(
            '',
            Buffer.from(
              `BT /F 20 Tf 20 300 Td /OC/A BDC (shown-${word}) Tj EMC 0 -50 Td /OC/B BDC (hidden-${word}) Tj EMC ET`,
            ),
          ),
          5: '<</Type/OCG/Name(A)>>',
          6: '<</Type/OCG/Name(B)>>',
          7: `<</Type/Filespec/F(${word}.xml)>>`,
        }),
      );
    // Both states show A and hide B, one by hiding all but A, the other by hiding only B. A merged
    // file has one basic state for all layers, so one of the two has to be put differently.
    const states = ['/BaseState/OFF/ON[5 0 R]', '/OFF[6 0 R]'];
    // Both orders are tried, since the basic state of the first document could otherwise hide or
    // show the layers of the second.
    for (const [first = '', second = ''] of [states, [...states].reverse()]) {
      const target = layered('one', first);
      target.insertEntirePdf(layered('two', second), EVERYTHING);
      const saved = target.save();
      expect(text(saved).match(/\w+-\w+/g)).toEqual(['shown-one', 'shown-two']);
      expect(unpacked(saved)).toMatch(/one\.xml[^]*two\.xml/);
      // A portfolio opens with its files, whatever pages it has.
      expect(unpacked(saved)).not.toContain('/Collection');
    }
  });

  it('leaves no description of the first form alone, which viewers would show in place of all pages', () => {
    const described = fixture('form.pdf').toString('latin1').replace('/Fields', '/XFA(form)/Fields');
    const target = new Document(Buffer.from(described, 'latin1'));
    target.insertEntirePdf(new Document(fixture('rot.pdf')), EVERYTHING);
    const saved = target.save();
    expect(unpacked(saved)).not.toContain('XFA');
    expect(facts(saved).fields.map(({ fullname }) => fullname)).toContain('city1');
  });

  it('can be followed by deleting what was merged', () => {
    const document = new Document(merge('hier.pdf', 'form.pdf'));
    // Three pages come from the first file and two from the second. Going from the end keeps the
    // number 4 valid after the first deletion.
    document.deletePage(5);
    document.deletePage(4);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    expect(unpacked(saved)).not.toMatch(/London|Lovelace/);
  });
});

describe('flattening', () => {
  beforeAll(startEngine);

  it('turns fields and notes into page content, and leaves links alone', () => {
    const document = new Document(fixture('form.pdf'));
    document.flattenPageAnnotations([1, 2]);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    expect(facts(saved).fields).toEqual([]);
    // Of all the kinds looked for, only the four links may be left. The pattern would also find
    // fields, notes and stamps that were drawn but not removed.
    expect(unpacked(saved).match(/\/Subtype \/(Link|Widget|Text|Stamp)/g)).toEqual(
      Array.from({ length: 4 }, () => '/Subtype /Link'),
    );
    expect(text(saved)).toMatch(/Ada Lovelace[^]*green[^]*NoAppearance value[^]*London 2/);
    // What was hidden before must not become visible by being made part of the page.
    expect(text(saved)).not.toContain('hidden stamp');
  });

  // The backslashes are doubled so that the codes reach the PDF as octal escapes. Some of these
  // letters, such as ü and the euro sign, don't exist in the old standard encoding, so a field
  // can't rely on the encoding that its font names.
  const letters = '/FT/Tx/V(Gr\\374\\337e \\205 it\\220s 5 \\240)/DA(/Helv 12 Tf 0 g)';
  it.each([
    ['every letter where the font names no encoding', letters, '', 'Grüße – it’s 5 €'],
    ['every letter where the font names an old one', letters, '/Encoding/StandardEncoding', 'Grüße – it’s 5 €'],
    ['text whose settings name no font', '/FT/Tx/V(plain)/DA(1 0 0 rg)', '', 'plain'],
    [
      'what a menu shows, not what it stores',
      '/FT/Ch/Ff 131072/V(de)/Opt[[(de)(Germany)]]/DA(/Helv 12 Tf 0 g)',
      '',
      'Germany',
    ],
  ])('shows %s', (_, field, encoding, shown) => {
    const font = `<</Type/Font/Subtype/Type1/BaseFont/Helvetica${encoding}>>`;
    const document = new Document(
      pdf({
        1: `<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DR 5 0 R/DA(/Helv 12 Tf 0 g)>>>>`,
        2: '<</Type/Pages/Count 1/Kids[3 0 R]>>',
        3: blank.replace('>>', '/Annots[4 0 R]>>'),
        4: `<</Subtype/Widget/T(a)/Rect[0 0 300 30]${field}>>`,
        5: `<</Font<</Helv ${font}>>>>`,
      }),
    );
    document.flattenPageAnnotations([1]);
    expect(text(document.save()).trim()).toBe(shown);
  });

  // Both stamps share one picture, so only the layer can make a difference between them. A
  // recording can't be drawn on a page, so it has to stay an annotation.
  it('hides what lies on a hidden layer, and keeps recordings', () => {
    const document = new Document(
      pdf({
        1: '<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[7 0 R]/D<</OFF[7 0 R]>>>>>>',
        2: '<</Type/Pages/Count 1/Kids[3 0 R]>>',
        3: blank.replace('>>', '/Annots[4 0 R 5 0 R 6 0 R]>>'),
        4: '<</Type/Annot/Subtype/Stamp/Rect[0 300 100 400]/OC 7 0 R/AP<</N 8 0 R>>>>',
        5: '<</Type/Annot/Subtype/Stamp/Rect[300 300 400 400]/AP<</N 8 0 R>>>>',
        6: '<</Type/Annot/Subtype/Sound/Rect[0 0 9 9]/Sound 9 0 R>>',
        7: '<</Type/OCG/Name(A)>>',
        8: stream('/Subtype/Form/BBox[0 0 100 100]', Buffer.from('0 0 100 100 re f')),
        9: stream('/Type/Sound/R 8000', Buffer.from('la la la')),
      }),
    );
    document.flattenPageAnnotations([1]);
    const saved = document.save();
    // The stamps cover the top hundred points of the page. The left one is on the hidden layer and
    // leaves white at x 50, the right one paints black at x 350.
    expect([50, 350].map((x) => pictures(saved)[0]?.at(x, 50)[0])).toEqual([255, 0]);
    expect(unpacked(saved)).toContain('la la la');
  });

  it('ticks the boxes that a program has only given a value', () => {
    const ticked = fixture('form.pdf').toString('latin1');
    // The second file keeps the value of each box but sets its state to off and asks viewers to
    // draw the fields anew. The value then has to decide, not the state.
    const filledIn = ticked.replaceAll('/AS /Yes', '/AS /Off').replace('/Fields', '/NeedAppearances true /Fields');
    const darkPoints = [ticked, filledIn].map((pdf) => {
      const document = new Document(Buffer.from(pdf, 'latin1'));
      document.flattenPageAnnotations([1]);
      const [page] = pictures(document.save());
      // Reads a square of 12 by 12 points over one box and counts those that are dark.
      const points = Array.from({ length: 144 }, (_, index) =>
        page?.at(54 + (index % 12), 166 + Math.floor(index / 12)),
      );
      return points.filter((point) => point && point[0] < 100).length;
    });
    // Without this lower bound, two empty boxes would also count as equal.
    expect(darkPoints[0]).toBeGreaterThan(10);
    expect(darkPoints[1]).toBe(darkPoints[0]);
  });

  it('shows what has no stored picture, in any script', () => {
    const document = new Document(fixture('no-appearances.pdf'));
    document.flattenPageAnnotations([1]);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    const shown = text(saved);
    for (const part of [
      'Grüße',
      'Привет, мир',
      '日本語の文字 中文 한국어',
      'مرحبا',
      'שלום',
      'Zażółć gęślą',
      'नमस्ते',
      'สวัสดี',
      'APPROVED',
    ]) {
      expect(shown).toContain(part);
    }
    expect(shown).not.toContain('secret');
    const [page] = pictures(saved);
    expect(page?.at(100, 75)).toEqual([255, 255, 0]);
  });

  // Each case names a point that must have a color. Heights are turned over: the highlight lies
  // between 50 and 99 from the bottom of a page of 400, so its middle is at about 325 from the
  // top.
  it.each([
    ['a line outside the box that it states', '/Line/Rect[0 0 0 0]/L[50 300 350 300]/C[1 0 0]/BS<</W 8>>', [200, 100]],
    [
      'marked text, not the box around it',
      '/Highlight/Rect[0 0 400 400]/QuadPoints[50 99 350 99 50 50 350 50]/C[1 1 0]',
      [200, 325],
    ],
    ['a small sign for a note with a large box', '/Text/Rect[50 50 350 350]/C[1 1 0]', [60, 55]],
    [
      'a box to tick whose pictures are empty',
      '/Widget/FT/Btn/T(a)/Rect[50 50 90 90]/MK<</BG[0 0 1]>>/AP<</N<</Yes<<>>>>>>/AS/Off',
      [55, 345],
    ],
    [
      'which line of a list is chosen',
      '/Widget/FT/Ch/T(a)/Rect[50 300 350 400]/Opt[(one)(two)]/V(one)/DA(/Helv 20 Tf 0 g)',
      [300, 10],
    ],
  ])('shows %s', (_, annotation, [x = 0, y = 0]) => {
    // The page's list of annotations also names the page itself, which must not be removed with them.
    const page = `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]/Annots[<</Subtype${annotation}>> 3 0 R]>>`;
    // The file has no table of its objects, so opening it also depends on finding them in the text
    // itself.
    const document = new Document(
      Buffer.from(
        `%PDF-1.7\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj 3 0 obj${page}endobj trailer<</Root 1 0 R>>`,
      ),
    );
    document.flattenPageAnnotations([1]);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    const [shown] = pictures(saved);
    expect(shown?.at(x, y)).not.toEqual([255, 255, 255]);
    // The middle of the page stays white in all cases. It would be filled if the highlight or the
    // note were drawn as large as its box.
    expect(shown?.at(200, 200)).toEqual([255, 255, 255]);
  });
});
