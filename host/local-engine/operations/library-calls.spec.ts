/*
 * Runs whole operations through executeOp with a library that only records what it is asked to do.
 * RecordingDocument and the objects in context pass their calls to call, which appends a line to
 * calls and throws if failing has an entry for that name. A test sets failing where needed, starts
 * an operation with run on real temporary files, and compares the recorded order with the expected
 * one.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { beforeEach, expect, it } from 'vitest';
import { useTempFolder } from '../../testing/temp-folder';
import { LocalEngineError } from '../failures';
import type { SdkContext, SdkDocument } from '../paxlin';
import type { LocalOpName } from '../protocol';
import { executeOp } from './execute-op';

/** The calls to the library in order. They show what no result does: that everything opened is closed in every case. */
let calls: string[];
/** The names of library calls that fail, with their errors. */
let failing: Record<string, unknown>;
const file = useTempFolder();

beforeEach(() => {
  // Renewed for each test but not for each run, so a second run in the same test appends to the
  // lines of the first.
  calls = [];
  failing = {};
  mkdirSync(file('out'));
});

/**
 * The line is recorded before the error is thrown, so a failing call shows up in calls too.
 * Arguments appear as JSON, which puts quotes around texts, as in addPassword 1 "o".
 */
function call(name: string, ...given: unknown[]): void {
  calls.push([name, ...given.map((value) => JSON.stringify(value))].join(' '));
  if (name in failing) throw failing[name];
}

/**
 * Gives each name its position as value: User is 0 and Owner is 1. The numbers in the expected
 * calls therefore depend on the order of the names in raw.
 */
const named = (...names: string[]): Record<string, { value: number }> =>
  Object.fromEntries(names.map((name, value) => [name, { value }]));

class RecordingDocument implements SdkDocument {
  readonly #memory = Buffer.from('saved');

  constructor(_bytes: Uint8Array, password?: string) {
    call('open', ...(password === undefined ? [] : [password]));
  }
  getPageCount = (): number => 3;
  rotateRight = (page: number): void => call('rotateRight', page);
  deletePage = (page: number): void => call('deletePage', page);
  insertEntirePdf = (): void => call('insertEntirePdf');
  flattenPageAnnotations = (pages: readonly number[]): void => call('flatten', pages);
  addWatermark = (...[, ...given]: Parameters<SdkDocument['addWatermark']>): void => call('addWatermark', ...given);
  /**
   * The 3 is AuthenticatedAsOwner in raw below.
   */
  authenticate = (): { value: number } => ({ value: 3 });
  addPassword = (type: { value: number }, password: string): void => call('addPassword', type.value, password);
  removePassword = ({ value }: { value: number }): void => call(`removePassword${value}`);
  writeUserPermissions = (): void => call('writeUserPermissions');
  save(): Uint8Array {
    call('save');
    return this.#memory;
  }
  savePages(pages: readonly number[]): Uint8Array {
    call('savePages', pages);
    return this.#memory;
  }
  /** Clears the bytes of the last save, as the library does when it reuses their memory. */
  close(): void {
    this.#memory.fill(0);
    call('close');
  }
}

const raw = {
  PasswordType: named('User', 'Owner'),
  AuthenticationResult: named(
    'NoPasswordRequired',
    'Failure',
    'AuthenticatedAsUser',
    'AuthenticatedAsOwner',
    'AuthenticatedAsBoth',
  ),
  ContentDepth: named('AboveExisting', 'BelowExisting'),
  FlipMode: named('None'),
  FileTypeHint: named('png'),
  Permission: named('print', 'copyContents', 'extractContentsForAccessibility'),
  PermissionVector: class {
    push_back = (permission: { value: number }): void => call('push_back', permission.value);
    delete = (): void => call('delete');
  },
  getExceptionMessage: () => ['std::exception', 'Broken inside'],
};
/**
 * Here openDocument passes no password and records a plain open, while module.Document can be
 * given one and then records it, as in open "o".
 */
const context = {
  sdk: { sdk: raw, getVersion: () => '1', openDocument: (bytes: Uint8Array) => new RecordingDocument(bytes) },
  raw,
  module: {
    Document: RecordingDocument,
    CustomContent: class {
      getSize = (): object => ({ width: 40, height: 20 });
      close = (): void => call('close content');
    },
  },
} as unknown as SdkContext;

function run(op: LocalOpName, params: object, ...names: string[]): void {
  const inputPaths = ['a.pdf', ...names].map((name) => file(name));
  for (const path of inputPaths) writeFileSync(path, '');
  executeOp(
    context,
    { requestId: 'a', op, inputPaths, outputDir: file('out'), params } as Parameters<typeof executeOp>[1],
    () => undefined,
  );
}

it('copies what was saved before the document is closed', () => {
  run('delete', { pageIndices: [0, 2] });
  // Indices 0 and 2 mean pages 1 and 3. Page 3 goes first, since it would become page 2 once page
  // 1 is gone.
  expect(calls).toEqual(['open', 'deletePage 3', 'deletePage 1', 'save', 'close']);
  expect(readFileSync(file('out', 'a.pdf'), 'utf8')).toBe('saved');
});

it('protects with the owner password first, then the user password, then the permissions', () => {
  run('protect', { userPassword: 'u', ownerPassword: 'o', permissions: ['copy', 'print'] });
  // Copying is 1 and printing is 0; the 2 for extractContentsForAccessibility is added although
  // the request doesn't name it. The delete here belongs to the permission vector, not to a page.
  const steps = ['push_back 1', 'push_back 0', 'push_back 2', 'writeUserPermissions', 'delete', 'save', 'close'];
  expect(calls).toEqual(['open', 'addPassword 1 "o"', 'addPassword 0 "u"', ...steps]);
});

it('closes everything after a failure, which a failing close does not replace', () => {
  failing = { addWatermark: new Error('No room'), close: new Error('Stuck'), writeUserPermissions: new Error('No') };
  expect(() => run('watermark', { centerOnPage: true }, 'logo.png')).toThrow('No room');
  expect(calls.slice(-2)).toEqual(['close', 'close content']);
  // The center is half of the 40 by 20 that getSize returns.
  expect(calls[1]).toBe(
    'addWatermark [1,2,3] {"center":{"x":20,"y":10},"width":40,"height":20,"rotation":0} ' +
      '{"opacity":1,"flip":{"value":0},"depth":{"value":0}} ' +
      '{"centerOnPage":true,"fitToPageWidth":false,"fitToPageHeight":false,"rotateWithPage":false}',
  );
  expect(() => run('protect', { ownerPassword: 'o', permissions: ['print'] })).toThrow('No');
  // The permission vector is deleted before the document closes, even though writeUserPermissions
  // threw.
  expect(calls.slice(-2)).toEqual(['delete', 'close']);
  failing = { insertEntirePdf: new Error('Too much') };
  expect(() => run('merge', {}, 'b.pdf')).toThrow('Too much');
  // The inserted document closes first and the target second, because merge nests one withDocument
  // call in the other.
  expect(calls.slice(-2)).toEqual(['close', 'close']);
});

it('removes both passwords, of which one may not exist', () => {
  // The recorded name ends in the password type, so removing the owner password (1) can fail while
  // removing the user password (0) succeeds.
  failing = { removePassword1: new Error('Failed: Document does not have an owner password to remove.') };
  run('unprotect', { password: 'o' });
  expect(calls).toEqual(['open "o"', 'removePassword0', 'removePassword1', 'save', 'close']);
  failing = { removePassword0: new Error('The password is locked') };
  expect(() => run('unprotect', { password: 'o' })).toThrow('The password is locked');
});

it('passes on what ends the worker, and puts native exceptions into words', () => {
  const trap = new WebAssembly.RuntimeError('unreachable');
  failing = { open: trap };
  expect(() => run('unprotect', { password: 'o' })).toThrow(trap);
  const { Exception, Tag } = WebAssembly as unknown as Record<string, new (...given: unknown[]) => object>;
  // This exception carries no values, so its text comes from getExceptionMessage, of which
  // extractSdkMessage takes the last entry.
  failing = { open: new Exception!(new Tag!({ parameters: [] }), []) };
  expect(() => run('flatten', {})).toThrow(new LocalEngineError('LOCAL_OP_FAILED', 'Broken inside'));
});
