/*
 * Each test writes its input files into a temporary folder, sends a request through `run` to one
 * shared engine, and judges the output files with separate PDF tools instead of the library that
 * made them. The first group covers successful requests, the second those that must fail with a
 * certain code, message and reason and leave the output folder empty or unchanged. The engine and
 * its worker are set up once for all tests, while the output folder is made again for each.
 */
import { copyFileSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { facts, faults, pictures, text } from '../../../platform/paxlin/fixtures/judges';
import { formWithoutPages } from '../../../platform/paxlin/fixtures/small-pdf';
import { useTempFolder } from '../../testing/temp-folder';
import type { LocalEngineError } from '../failures';
import { LocalPdfEngine } from '../local-pdf-engine';
import type { LocalOpName, LocalOpResult } from '../protocol';
import { buildWorker } from '../testing/build-worker';

/** Runs the real library in a real worker; qpdf and poppler check the results. */
let worker: Awaited<ReturnType<typeof buildWorker>>;
let engine: LocalPdfEngine;
const file = useTempFolder();

// The worker has to be built first, because the engine is given its folder as `appPath`.
beforeAll(async () => {
  worker = await buildWorker();
  engine = new LocalPdfEngine(
    { allows: async () => true, covers: async () => true },
    {},
    { isPackaged: false, appPath: worker.folder, resourcesPath: '' },
  );
});
// The engine is shut down before the worker it was started with is removed.
afterAll(async () => {
  await engine.dispose();
  worker.remove();
});
// `mkdirSync` throws when the folder exists, so this relies on `file` pointing to a fresh folder
// for each test.
beforeEach(() => mkdirSync(file('out')));

/**
 * Puts a copy of a shared fixture into the test's folder under the same name and returns its path,
 * so no operation works on the fixture itself.
 */
const fixture = (name: string): string => {
  copyFileSync(fileURLToPath(new URL(`../../../platform/paxlin/fixtures/${name}`, import.meta.url)), file(name));
  return file(name);
};

/**
 * The cast lets tests pass parameters that the types would forbid. Without `outputPath` the key is
 * left out altogether, and the output goes to `out` under a name the operation chooses.
 */
const run = (op: LocalOpName, inputPaths: string[], params: object, outputPath?: string): Promise<LocalOpResult> =>
  engine.run({
    requestId: op,
    op,
    inputPaths,
    outputDir: file('out'),
    params,
    ...(outputPath && { outputPath }),
  } as Parameters<LocalPdfEngine['run']>[0]);

/** The one file that an operation made, after qpdf found nothing wrong with it. */
async function resultOf(running: Promise<LocalOpResult>, password = ''): Promise<Buffer> {
  const { outputs } = await running;
  // Comparing with the folder's listing also proves that no temporary file was left behind. It
  // only works for outputs in `out`, so tests that pass an `outputPath` elsewhere read their file
  // directly.
  expect(outputs.map(({ name }) => name)).toEqual(readdirSync(file('out')));
  const saved = readFileSync(outputs[0]!.path);
  expect(faults(saved, password)).toBe('');
  return saved;
}

/** The texts of all pages, in order. */
const pagesOf = (pdf: Buffer): string[] =>
  text(pdf)
    .split('\f')
    .slice(0, -1)
    .map((page) => /page \d+/i.exec(page)?.[0].toLowerCase() ?? '');

/** Makes a document with its page number on each page. */
function numbered(name: string, pageCount: number): string {
  // Objects 1 to 3 are the catalog, the page tree and the font. Page n is then object 2n + 2 and
  // its content 2n + 3, so page 1 takes objects 4 and 5, page 3 takes 8 and 9. Adding an object
  // before the pages would shift all these references.
  const numbers = Array.from({ length: pageCount }, (_, index) => index + 1);
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pageCount}/Kids[${numbers.map((page) => `${page * 2 + 2} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...numbers.flatMap((page) => {
      // The text is plain ASCII, so the string's length is also the byte count that `/Length` must
      // give.
      const drawing = `BT /F 20 Tf 20 100 Td (Page ${page}) Tj ET`;
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 300]/Resources<</Font<</F 3 0 R>>>>/Contents ${page * 2 + 3} 0 R>>`,
        `<</Length ${drawing.length}>>\nstream\n${drawing}\nendstream`,
      ];
    }),
  ];
  const bodies = objects.map((body, index) => `${index + 1} 0 obj\n${body}\nendobj\n`);
  // No cross-reference table is written; a reader has to find the objects by scanning for their
  // `obj` headers. That saves computing byte offsets here.
  writeFileSync(file(name), `%PDF-1.7\n${bodies.join('')}trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\n%%EOF\n`);
  return file(name);
}

describe('the eight operations', () => {
  it('rotate one page or all', async () => {
    // A quarter turn shows as swapped sides: a 200 by 300 page is drawn as 300 by 200.
    const sizes = (pdf: Buffer): string[] => pictures(pdf).map(({ width, height }) => `${width}x${height}`);
    const one = await resultOf(run('rotate', [numbered('a.pdf', 3)], { pageIndex: 1, amount: 270 }));
    expect(sizes(one)).toEqual(['200x300', '300x200', '200x300']);
    // Turns the result of the first rotation again. The middle page had 270 degrees and gets 90
    // more, which makes a full turn, so it is upright while its neighbours now lie on their side.
    // This shows that a rotation adds to the one a page already has.
    const all = await run('rotate', [file('out', 'a.pdf')], { pageIndex: -1, amount: 90 }, file('all.pdf'));
    expect(all.outputs).toEqual([{ path: file('all.pdf'), name: 'all.pdf' }]);
    expect(sizes(readFileSync(file('all.pdf')))).toEqual(['300x200', '200x300', '300x200']);
  });

  it('delete the right pages, whatever their order', async () => {
    // Indices count from 0 and a repeated one counts once: 0, 2, 2 removes pages 1 and 3 of five.
    const saved = await resultOf(run('delete', [numbered('a.pdf', 5)], { pageIndices: [0, 2, 2] }));
    expect(pagesOf(saved)).toEqual(['page 2', 'page 4', 'page 5']);
  });

  it('split into parts that keep the order of the document', async () => {
    // The second group is given backwards, yet its part must hold page 2 before page 3.
    const groups = [[0], [2, 1]];
    // Only the last extension is cut from the input's name, so `in.v2` stays whole. The output
    // path passed here must have no effect, since split names its parts itself.
    const { outputs } = await run('split', [numbered('in.v2.pdf', 3)], { groups }, file('ignored.pdf'));
    expect(outputs.map(({ name }) => name)).toEqual(['in.v2_part1.pdf', 'in.v2_part2.pdf']);
    const parts = outputs.map(({ path }) => readFileSync(path));
    expect(parts.map((part) => faults(part))).toEqual(['', '']);
    expect(parts.map(pagesOf)).toEqual([['page 1'], ['page 2', 'page 3']]);
  });

  it('write a file whose name is as long as a name can be', async () => {
    // The character takes three bytes in UTF-8, so the name has 83 * 3 + 4 = 253 bytes, and one
    // more character would exceed the limit of 255. A temporary name built by adding to this one
    // could fail.
    const name = `${'報'.repeat(83)}.pdf`;
    await resultOf(run('rotate', [numbered(name, 1)], { pageIndex: 0, amount: 90 }));
    expect(readdirSync(file('out'))).toEqual([name]);
    // With `_part1` added the name would need 259 bytes, so split has to fall back to a short
    // name. `out` now holds two files, which is why `resultOf` can't be used.
    const { outputs } = await run('split', [file(name)], { groups: [[0]] });
    expect(outputs).toHaveLength(1);
  });

  it('merge in the given order', async () => {
    // `b.pdf` comes before `a.pdf` on purpose: a merge that sorted its inputs by name would give
    // page 1, page 1, page 2.
    const saved = await resultOf(run('merge', [numbered('b.pdf', 2), numbered('a.pdf', 1), fixture('form.pdf')], {}));
    expect(readdirSync(file('out'))).toEqual(['merged.pdf']);
    expect(pagesOf(saved).slice(0, 3)).toEqual(['page 1', 'page 2', 'page 1']);
    expect(facts(saved).fields.length).toBeGreaterThan(0);
  });

  it('merge many forms, each with its own values on its own pages', async () => {
    // Latin-1 maps each byte to one character and back, so the binary parts of the PDF survive the
    // replacement of the text.
    const form = readFileSync(fixture('form.pdf'), 'latin1');
    const cities = Array.from({ length: 60 }, (_, index) => `City ${index + 10}`);
    for (const city of cities) writeFileSync(file(`${city}.pdf`), form.replaceAll('London 1', city), 'latin1');
    const paths = cities.map((city) => file(`${city}.pdf`));
    const { fields, outlines } = facts(await resultOf(run('merge', paths, {})));
    // The prefix is matched instead of the full name, so fields that were renamed to avoid clashes
    // between the forms are found too.
    const shown = fields.filter(({ fullname }) => fullname.startsWith('city1'));
    const found = shown
      .map(({ value, pageposfrom1 }) => [pageposfrom1, value])
      .sort(([a], [b]) => Number(a) - Number(b));
    // The form has two pages with this field on the first, so document number `index` shows its
    // city on page `index * 2 + 1`: City 10 on page 1, City 11 on page 3, City 69 on page 119.
    expect(found).toEqual(cities.map((city, index) => [index * 2 + 1, `u:${city}`]));
    const pages = outlines.map(({ destpageposfrom1 }) => destpageposfrom1);
    // Two bookmarks per form must survive, with targets in ascending page order. The count is
    // compared as well, because an empty list would also pass as sorted.
    expect([pages.length, pages]).toEqual([cities.length * 2, pages.toSorted((a, b) => Number(a) - Number(b))]);
  });

  it('merge a single document, as a folder may hold no other', async () => {
    const saved = await resultOf(run('merge', [numbered('a.pdf', 2)], {}));
    expect(readdirSync(file('out'))).toEqual(['merged.pdf']);
    expect(pagesOf(saved)).toEqual(['page 1', 'page 2']);
  });

  it('flatten', async () => {
    const saved = await resultOf(run('flatten', [fixture('form.pdf')], {}));
    // The fields must be gone while a value typed into one remains as ordinary page text.
    expect(facts(saved).fields).toEqual([]);
    expect(text(saved)).toContain('Ada Lovelace');
  });

  it.each(['png', 'jpg', 'gif', 'tiff', 'bmp', 'svg'])('stamp a %s, on chosen pages or on all', async (type) => {
    const params = { boundingBox: [50, 100, 150, 200], pageIndices: [1] };
    const isBlank = (pdf: Buffer): boolean[] =>
      pictures(pdf).map((page) => {
        // Samples 30 points, 16 apart, from (60, 110) to (140, 174), all inside the stamp's box.
        // The box lies in the middle of the 200 by 300 page, so it covers the same area whether y
        // is counted from the top or from the bottom.
        const middle = [0, 1, 2, 3, 4, 5].flatMap((x) =>
          [0, 1, 2, 3, 4].map((y) => page.at(60 + x * 16, 110 + y * 16)),
        );
        // One point that isn't pure white is enough to count as stamped, so a logo with white
        // areas or half opacity is still noticed.
        return middle.every((colour) => colour.join() === '255,255,255');
      });
    const one = await resultOf(run('watermark', [numbered('a.pdf', 2), fixture(`logo.${type}`)], params));
    expect(isBlank(one)).toEqual([true, false]);
    // An empty `pageIndices` means all pages, and centring or fitting to the width makes a
    // bounding box unnecessary.
    const centered = { centerOnPage: true, fitToPageWidth: true, pageIndices: [], opacity: 0.5 };
    await run('watermark', [file('a.pdf'), file(`logo.${type}`)], centered, file('all.pdf'));
    expect(isBlank(readFileSync(file('all.pdf')))).toEqual([false, false]);
  });

  it('stamp several places, and store the image once', async () => {
    // The sizes grow from page to page, so the largest stamp comes last in the request and the
    // operation has to reorder them itself.
    const stamps = [60, 90, 120].map((width, page) => ({ boundingBox: [0, 0, width, width], pageIndices: [page] }));
    const inputs = [numbered('a.pdf', 3), fixture('logo.jpg')];
    // The first stamp's fields also stand at the top level; `stamps` takes precedence over them
    // when it is given.
    const saved = await resultOf(run('watermark', inputs, { ...stamps[0], stamps }));
    expect(saved.toString('latin1').match(/\/Subtype\s*\/Image/g)).toHaveLength(1);
  });

  it.each<[string, object, string]>([
    ['both passwords', { userPassword: 'user', ownerPassword: 'owner', permissions: ['print', 'copy'] }, 'owner'],
    ['a user password only', { userPassword: 'geheim' }, 'geheim'],
  ])('protect with %s, and unprotect again', async (_, params, password) => {
    // The check needs a password that opens the file. Without one, the next line expects qpdf to
    // refuse it.
    const closed = await resultOf(run('protect', [numbered('a.pdf', 2)], params), password);
    expect(faults(closed)).toContain('invalid password');
    // In the second case there is no separate owner password, so the user password has to pass the
    // owner check of unprotect as well.
    const open = await run('unprotect', [file('out', 'a.pdf')], { password }, file('open.pdf'));
    const saved = readFileSync(open.outputs[0]!.path);
    expect(faults(saved)).toBe('');
    expect(pagesOf(saved)).toEqual(['page 1', 'page 2']);
  });
});

/**
 * In the table below, malformed parameters get the first code, while an index beyond the end of
 * this particular document gets the second.
 */
const UNSUPPORTED = 'LOCAL_UNSUPPORTED';
const FAILED = 'LOCAL_OP_FAILED';

describe('a request that cannot be carried out', () => {
  const box = [0, 0, 9, 9];
  // Each row holds the code, the operation, the input names, the parameters and the exact message.
  // Some rows test a conversion too: the amount `'90'` is accepted as a number, so that request
  // fails only for its page index, while an empty string is malformed and must not count as page
  // 0.
  it.each<[string, LocalOpName, string[], object, string]>([
    [UNSUPPORTED, 'flatten', ['a.pdf', 'a.pdf'], {}, 'flatten requires exactly one input file'],
    [UNSUPPORTED, 'rotate', ['a.pdf'], { pageIndex: 0, amount: 45 }, 'rotate amount must be 90, 180 or 270 (got 45)'],
    [
      UNSUPPORTED,
      'rotate',
      ['a.pdf'],
      { pageIndex: -5, amount: 90 },
      'rotate pageIndex must be -1 (all pages) or a 0-based index (got -5)',
    ],
    [FAILED, 'rotate', ['a.pdf'], { pageIndex: 10, amount: '90' }, 'rotate page index out of range: 10 (0..2)'],
    [UNSUPPORTED, 'delete', ['a.pdf'], {}, 'delete requires a non-empty array of page indices'],
    [UNSUPPORTED, 'delete', ['a.pdf'], { pageIndices: [0, ''] }, 'delete page index is malformed: '],
    [
      UNSUPPORTED,
      'delete',
      ['a.pdf'],
      { pageIndices: [2, 1, 0] },
      'delete would remove every page; at least one page must remain',
    ],
    [UNSUPPORTED, 'split', ['a.pdf'], { groups: [] }, 'split requires a non-empty array of page-index groups'],
    [
      UNSUPPORTED,
      'split',
      ['a.pdf'],
      { groups: [[0], []] },
      'split group 2 requires a non-empty array of page indices',
    ],
    [FAILED, 'split', ['a.pdf'], { groups: [[0], [99]] }, 'split group 2 page index out of range: 99 (0..2)'],
    [UNSUPPORTED, 'watermark', ['a.pdf'], {}, 'watermark requires exactly two inputs: the PDF and the watermark image'],
    [UNSUPPORTED, 'watermark', ['a.pdf', 'logo.webp'], {}, 'watermark image type not supported locally: logo.webp'],
    [
      UNSUPPORTED,
      'watermark',
      ['a.pdf', 'logo.png'],
      { opacity: 2 },
      'watermark opacity must be between 0 and 1 (got 2)',
    ],
    [UNSUPPORTED, 'watermark', ['a.pdf', 'logo.png'], { rotation: 'up' }, 'watermark rotation must be a number'],
    [
      UNSUPPORTED,
      'watermark',
      ['a.pdf', 'logo.png'],
      {},
      'watermark requires a boundingBox unless centerOnPage or fitToPageWidth is set',
    ],
    [
      UNSUPPORTED,
      'watermark',
      ['a.pdf', 'logo.png'],
      { boundingBox: [...box, 9] },
      'watermark boundingBox must be [x0, y0, x1, y1] in PDF points',
    ],
    [
      UNSUPPORTED,
      'watermark',
      ['a.pdf', 'logo.png'],
      { boundingBox: [9, 0, 0, 9] },
      'watermark boundingBox must have positive width and height (x1 > x0, y1 > y0)',
    ],
    [
      FAILED,
      'watermark',
      ['a.pdf', 'logo.png'],
      { boundingBox: box, pageIndices: [3] },
      'watermark page index out of range: 3 (0..2)',
    ],
    [UNSUPPORTED, 'protect', ['a.pdf'], { userPassword: '' }, 'protect requires a user password or an owner password'],
    [
      UNSUPPORTED,
      'protect',
      ['a.pdf'],
      { userPassword: 'a', permissions: ['print'] },
      'SDK limitation: writing permissions requires an owner password',
    ],
    [
      UNSUPPORTED,
      'protect',
      ['a.pdf'],
      { ownerPassword: 'a', permissions: ['fly'] },
      'Unknown protect permission: fly',
    ],
    [FAILED, 'protect', ['a.pdf'], { userPassword: 'x'.repeat(200) }, 'The password is too long: 127 bytes at most'],
    [UNSUPPORTED, 'unprotect', ['a.pdf'], { password: '' }, 'unprotect requires a password'],
  ])('answers %s for %s of %j with %j', async (code, op, names, params, message) => {
    // Three pages, hence the range 0..2 in the messages.
    numbered('a.pdf', 3);
    if (names.includes('logo.png')) fixture('logo.png');
    // An empty file will do, as the type is refused by its extension before the image is read.
    if (names.includes('logo.webp')) writeFileSync(file('logo.webp'), '');
    // Turns the rejection into a value. Should the request succeed, its result has no `code` and
    // the match fails.
    const error = await run(
      op,
      names.map((name) => file(name)),
      params,
    ).catch((thrown: unknown) => thrown);
    // A `reason` is kept for faults in the document, so none may appear when the request itself is
    // to blame.
    expect(error).toMatchObject({ code, message, details: expect.not.objectContaining({ reason: expect.anything() }) });
    expect(readdirSync(file('out'))).toEqual([]);
  });

  // The sentence counts pages from 1, so index 3 becomes page 4.
  it.each<[LocalOpName, object, string]>([
    ['split', { groups: [[0], [3]] }, 'There is no page 4; the document has 3.'],
    ['delete', { pageIndices: [0, 1, 2] }, 'At least one page has to remain.'],
  ])('tells the person why the document is too short to %s by %j', async (op, params, sentence) => {
    numbered('a.pdf', 3);
    await expect(run(op, [file('a.pdf')], params)).rejects.toMatchObject({ details: { sentence } });
  });

  // The last entry lists further inputs. The parameters of each row are valid, so the input file
  // is the only thing that can make the request fail.
  it.each<[LocalOpName, object, string[]]>([
    ['rotate', { pageIndex: 0, amount: 90 }, []],
    ['delete', { pageIndices: [0] }, []],
    ['split', { groups: [[0]] }, []],
    ['merge', {}, []],
    ['merge', {}, ['a.pdf']],
    ['flatten', {}, []],
    ['watermark', { centerOnPage: true }, ['logo.png']],
    ['protect', { userPassword: 'a' }, []],
    ['unprotect', { password: 'a' }, []],
  ])('declares why no attempt to %s with %j can ever work', async (op, params, others) => {
    numbered('a.pdf', 2);
    fixture('logo.png');
    // Three kinds of damage: a form cut off after 9000 bytes, plain text under a PDF name, and a
    // file without any bytes.
    writeFileSync(file('cut.pdf'), readFileSync(fixture('form.pdf')).subarray(0, 9000));
    writeFileSync(file('letter.pdf'), 'Dear Sir or Madam');
    writeFileSync(file('empty.pdf'), '');
    const reasonFor = async (input: string): Promise<unknown> => {
      // The faulty document must be the first input where an image follows, and comes last in a merge.
      const names = op === 'merge' ? [...others, input] : [input, ...others];
      const inputs = names.map((name) => file(name));
      const error: unknown = await run(op, inputs, params).catch((thrown: unknown) => thrown);
      expect(error).toMatchObject({ code: FAILED });
      return (error as LocalEngineError).details.reason;
    };
    for (const name of ['cut.pdf', 'letter.pdf', 'empty.pdf']) expect(await reasonFor(name)).toBe('damaged-file');
    // The password `a` doesn't open this file. Only unprotect passes a password when opening its
    // input, so it alone reports a wrong one; the others report that the file is protected.
    fixture('enc256.pdf');
    expect(await reasonFor('enc256.pdf')).toBe(op === 'unprotect' ? 'wrong-password' : 'password-protected');
    // A document without any password gives unprotect nothing to remove, which has its own reason.
    if (op === 'unprotect') expect(await reasonFor('a.pdf')).toBe('not-protected');
    expect(readdirSync(file('out'))).toEqual([]);
  });

  it('declares why a form cannot be turned whose pages are only made when it is opened', async () => {
    writeFileSync(file('form.pdf'), formWithoutPages());
    const running = run('rotate', [file('form.pdf')], { pageIndex: -1, amount: 90 });
    await expect(running).rejects.toMatchObject({ code: FAILED, details: { reason: 'form-without-pages' } });
  });

  it('blames the document for nothing that is wrong with the image', async () => {
    // The extension is accepted, so the request fails only once the content turns out not to be an
    // image.
    writeFileSync(file('torn.png'), 'no picture');
    const running = run('watermark', [numbered('a.pdf', 1), file('torn.png')], { centerOnPage: true });
    await expect(running).rejects.toMatchObject({
      code: FAILED,
      details: expect.not.objectContaining({ reason: expect.anything() }),
    });
  });

  // `nobody` doesn't open the document at all. `user` opens it but isn't the owner's password,
  // which is refused in a later step with a different reason.
  it.each([
    ['nobody', 'Incorrect password: The document does not open with this password', 'wrong-password'],
    ['user', 'Incorrect password: the owner password is required to remove protection', 'owner-password-needed'],
  ])('says that "%s" is the wrong password', async (password, message, reason) => {
    await expect(run('unprotect', [fixture('enc256.pdf')], { password })).rejects.toMatchObject({
      code: FAILED,
      message,
      details: { reason },
    });
  });

  it('never touches a file that exists, the input least of all', async () => {
    const input = numbered('a.pdf', 1);
    const before = readFileSync(input);
    const rotation = { pageIndex: 0, amount: 90 };
    // This path leads back to the input by a detour, so the check has to compare resolved paths.
    await expect(run('rotate', [input], rotation, file('out/../a.pdf'))).rejects.toMatchObject({
      message: 'Output path must differ from the input paths',
    });
    // Occupies the name that rotate would choose by default. The request must fail before anything
    // is written, so the listing below may show no temporary file either.
    writeFileSync(file('out', 'a.pdf'), 'precious');
    await expect(run('rotate', [input], rotation)).rejects.toMatchObject({
      message: `Output file already exists: ${file('out', 'a.pdf')}`,
    });
    expect(readFileSync(input)).toEqual(before);
    expect(readFileSync(file('out', 'a.pdf'), 'utf8')).toBe('precious');
    expect(readdirSync(file('out'))).toEqual(['a.pdf']);
  });
});
