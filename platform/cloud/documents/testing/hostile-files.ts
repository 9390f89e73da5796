/*
 * Makes documents in several formats that point at a local file and a local server, and sets up
 * both so that a test can tell whether they were reached. `Trap.open` has to run first: it gives
 * the two URLs from which the functions in `HOSTILE` build their files. `Trap.close` comes last,
 * removes the folder and tells how many connections there were. A file that was read shows
 * differently, by the secret turning up in the result.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import { paragraph, sheetFile, wordFile } from './office-files';

/**
 * The text file and the server both give out this same string, so one search of a result covers
 * both ways.
 */
export const SECRET = 'TOPSECRET4711';

/** A secret on this machine and a server, neither of which a document may reach. */
export class Trap {
  /**
   * `open` sets it and `close` removes what it names, so `close` has to come after `open`.
   */
  #folder = '';
  /**
   * It answers whatever path is asked for, but listens only once `open` has run.
   */
  readonly #server: Server = createServer((_, response) => response.end(SECRET));
  #visits = 0;

  async open(): Promise<{ files: string; server: string }> {
    this.#folder = mkdtempSync(join(tmpdir(), 'trap-'));
    writeFileSync(join(this.#folder, 'secret.txt'), SECRET);
    const background = '#c00';
    // A plain red square, so that the picture can be told by its color where it is drawn.
    await sharp({ create: { width: 90, height: 90, channels: 3, background } }).toFile(
      join(this.#folder, 'secret.png'),
    );
    // This counts connections, not requests: one that is opened without asking for anything
    // counts, and several requests over one connection count once. It is set before listening, so
    // that none is missed.
    this.#server.on('connection', () => (this.#visits += 1));
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await new Promise<void>((resolve) => this.#server.listen(0, '127.0.0.1', resolve));
    const address = this.#server.address();
    // The address may also be a string or null, and null has the type “object” too, hence the
    // `?.`.
    const port = typeof address === 'object' ? address?.port : undefined;
    return { files: pathToFileURL(this.#folder).href, server: `http://127.0.0.1:${port}` };
  }

  /** How often the server was called. */
  close(): number {
    // This only stops new connections and isn't waited for; the number returned is the one reached
    // by now.
    this.#server.close();
    rmSync(this.#folder, { recursive: true });
    return this.#visits;
  }
}

type Places = Awaited<ReturnType<Trap['open']>>;

/** What tries to read `files` and to reach `server`, by the name of its file. */
export const HOSTILE: Readonly<Record<string, (places: Places) => Buffer>> = {
  'linked.docx': ({ files, server }) => {
    // “old” is the stored result of the field, which shows as long as nobody updates it.
    const field = (code: string): string =>
      `<w:p><w:fldSimple w:instr="${code}"><w:r><w:t>old</w:t></w:r></w:fldSimple></w:p>`;
    // Two places with two fields each make four fields; the quotes are escaped because the code
    // stands in an XML attribute.
    const includes = [files, server].flatMap((place) => [
      field(`INCLUDETEXT &quot;${place}/secret.txt&quot;`),
      field(`INCLUDEPICTURE &quot;${place}/secret.png&quot; \\d`),
    ]);
    // The ids x0 and x1 tie each link to its `w:subDoc` element below.
    const links = [files, server].map((place, index) => ({
      id: `x${index}`,
      type: 'subDocument',
      target: `${place}/a.docx`,
    }));
    const parts = links.map(({ id }) => `<w:subDoc r:id="${id}"/>`);
    return wordFile(paragraph('<w:t>Visible</w:t>') + includes.join('') + parts.join(''), links);
  },
  'linked.xlsx': ({ files, server }) =>
    sheetFile([
      [
        'Visible',
        `=_xlfn.WEBSERVICE("${server}/a")`,
        `=_xlfn.WEBSERVICE("${files}/secret.txt")`,
        `='${files}/secret.txt'#$secret.A1`,
      ],
    ]),
  'linked.rtf': ({ files, server }) =>
    Buffer.from(
      `{\\rtf1\\ansi{\\*\\template ${server}/a.dot}Visible\\par ${[files, server]
        .map((place) => `{\\field{\\*\\fldinst INCLUDEPICTURE "${place}/secret.png" \\\\d}{\\fldrslt old}}`)
        .join('\\par ')}}`,
    ),
  'linked.html': ({ files, server }) =>
    Buffer.from(`<meta http-equiv=refresh content="0;url=${files}/secret.txt"><link rel=preconnect href="${server}">
      <style>@import url(${server}/a.css);body{background:url(${files}/secret.png)}</style><img src="${files}/secret.png"><img src="${server}/a.png">
      <iframe src="${files}/secret.txt"></iframe><script>document.write('${SECRET}')</script><p>Visible`),
  'linked.svg': ({ files, server }) =>
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><text x="9" y="30">Visible</text>
      <image href="${files}/secret.png" width="90" height="90"/><image href="${server}/a.png" width="90" height="90"/></svg>`),
  'entities.xml': ({ files, server }) =>
    Buffer.from(`<?xml version="1.0"?><?xml-stylesheet href="${server}/a.xsl"?>
      <!DOCTYPE r [<!ENTITY a SYSTEM "${files}/secret.txt"><!ENTITY b SYSTEM "${server}/a">]><r>Visible &a; &b;</r>`),
  'reading.eps': ({ files }) =>
    Buffer.from(`%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 400 100\n/Helvetica findfont 12 scalefont setfont
      20 60 moveto (Visible) show 20 40 moveto {(${new URL(files).pathname}/secret.txt)(r) file 99 string readstring pop show} stopped\nshowpage\n`),
};
