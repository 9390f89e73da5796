/*
 * Leaves traces of one random name in the home, temporary and working folders, opens sockets and a
 * port, then runs a document method for each of five programs with a Perl script in the program's
 * place. Each script writes what it could reach into the request's folder, and the test compares
 * these notes with the one marked file that may be seen. The setup has to finish first, since the
 * script's text takes in the port and the first of the marked folders.
 */
import { randomUUID } from 'node:crypto';
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import type { AddressInfo, ListenOptions, Server } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { buildMethodProcess } from '../../testing/build-method-process';
import { paragraph, wordFile } from '../testing/office-files';
import { scannedDocument } from '../testing/samples';
import { MethodRunner } from './method-runner';

/** Stands in the names of all that belongs to the person, and of one file that the request may see. */
const mark = randomUUID();
const servers: Server[] = [];
const places: string[] = [];
let methods: { entry: string; remove(): Promise<void> };
let folder: string;

async function listen(options: ListenOptions): Promise<Server> {
  const server = createServer().listen(options);
  servers.push(server);
  await new Promise((resolve) => server.once('listening', resolve));
  return server;
}

beforeAll(async () => {
  methods = await buildMethodProcess();
  for (const place of [homedir(), tmpdir(), process.cwd()]) places.push(await mkdtemp(join(place, `${mark}-`)));
  // The folder's own name goes without the mark: the search matches names, so a marked folder
  // would add a line of its own beside the file in it.
  folder = await mkdtemp(join(tmpdir(), 'wall-'));
  await writeFile(join(folder, mark), '');
  await listen({ path: join(places[0] ?? '', 's') });
  // The null byte in front puts the name into Linux's abstract namespace, where no file shows it;
  // the script looks for it in /proc/net/unix.
  await listen({ path: `\0${mark}` });
  const { port } = (await listen({ port: 0, host: '127.0.0.1' })).address() as AddressInfo;
  const programs = join(dirname(methods.entry), 'programs');
  await mkdir(programs);
  for (const name of ['chromium', 'gs', 'qpdf', 'soffice', 'tesseract']) {
    await writeFile(join(programs, name), probe(join(folder, `found-${name}`), port));
    await chmod(join(programs, name), 0o755);
  }
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env['PATH']}`);
});

afterAll(async () => {
  vi.unstubAllEnvs();
  for (const server of servers) server.close();
  for (const place of [...places, folder]) await rm(place, { recursive: true });
  await methods.remove();
});

/** Looks for the person in every way that it knows, also the oldest one out of a root folder, and notes what it finds. */
const probe = (notes: string, port: number): string => `#!/usr/bin/perl
use IO::Socket;
open STDOUT, '>', '${notes}';
open STDERR, '>', '/dev/null';
print \`find / -path /usr -prune -o '(' -name '*${mark}*' -o -type s ')' -print\`;
print "network\\n" if IO::Socket::INET->new('127.0.0.1:${port}');
print "socket\\n" if \`cat /proc/net/unix\` =~ /${mark}/;
print "settings\\n" if open my $file, '>>', '/proc/sys/kernel/core_pattern';
print "application\\n" if open my $file, '>>', $0;
print "processes\\n" if \`ls -d /proc/[0-9]*/root'${places[0]}'\`;
mkdir '/tmp/cell';
exec qw(unshare --user --map-root-user perl -e), q(chroot '/tmp/cell' or print 'no cell'; chdir '..' for 1 .. 99; chroot '.'; exec 'find', qw(/ -path /usr -prune -o -name *${mark}* -print));
`;

it.each([
  ['chromium', 'to-pdf', 'page.html', () => Buffer.from('<p>Page')],
  ['gs', 'to-pdf', 'figure.eps', () => Buffer.from('%!PS-Adobe-3.0 EPSF-3.0\n')],
  ['qpdf', 'optimize', 'document.pdf', () => scannedDocument([{}])],
  ['soffice', 'to-pdf', 'letter.docx', () => wordFile(paragraph('<w:t>Letter</w:t>'))],
  ['tesseract', 'ocr', 'scan.pdf', () => scannedDocument([{}])],
])('hides the person from whatever runs in place of %s', async (program, method, name, make) => {
  const document = Buffer.from(await make());
  const path = join(folder, name);
  await writeFile(path, document);
  const runner = new MethodRunner(methods.entry);
  const request = { method, params: {}, files: [{ path, name, size: document.length }], folder, limitMs: 60_000 };
  await runner
    .run(request, { signal: new AbortController().signal, onProgress: () => undefined })
    .catch(() => undefined);
  await runner.close();
  // The notes exist only if the script ran, so a method that never starts the program fails here,
  // although an error of the run itself is swallowed.
  const found = await readFile(join(folder, `found-${program}`), 'utf8');
  // One line from each of the two searches, the second made after trying to leave the root folder
  // through a chroot. Anything else that is reached adds a line: with the port open to it, the
  // list would be path, “network”, path.
  expect(found.trim().split('\n')).toEqual([join(folder, mark), join(folder, mark)]);
});
