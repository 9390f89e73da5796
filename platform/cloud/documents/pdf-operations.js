import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * The operations that the application's own engine knows too, on the same library. Pages count from 0 in what they
 * are given and from 1 in the library.
 *
 * @import { PaxlinEngineInstance, SdkDocument, SdkModuleExports } from '../../paxlin/src/surface'
 * @import { Operation } from './operation'
 */

/** @typedef {{ module: SdkModuleExports, engine: PaxlinEngineInstance }} Library */
/** @template {Operation['method']} M @typedef {Extract<Operation, { method: M }>['params']} ParamsOf */

/** @type {Promise<Library> | undefined} */
let library;

function loadLibrary() {
  library ??= (async () => {
    const module = /** @type {SdkModuleExports} */ (
      await import(import.meta.resolve('@orvend/paxlin/dist/paxlin.es.js'))
    );
    const engineFile = fileURLToPath(import.meta.resolve('@orvend/paxlin/dist/paxlin_engine.wasm'));
    return { module, engine: await module.PaxlinEngine.getInstance(engineFile) };
  })();
  return library;
}

/**
 * Opens a document, lets `change` edit it, and gives the saved bytes; a copy, since the next call may reuse them.
 * @param {Uint8Array} bytes
 * @param {(document: SdkDocument, library: Library) => void} change
 */
async function edit(bytes, change) {
  const library = await loadLibrary();
  const document = library.engine.openDocument(bytes);
  try {
    change(document, library);
    return document.save().slice();
  } finally {
    document.close();
  }
}

/** @param {Uint8Array} bytes */
export function flatten(bytes) {
  return edit(bytes, (document) => document.flattenPageAnnotations(allPages(document)));
}

/**
 * @param {Uint8Array} bytes
 * @param {ParamsOf<'rotate'>['rotations']} rotations
 */
export function rotate(bytes, rotations) {
  return edit(bytes, (document) => {
    for (const { page_index: index, amount } of rotations) {
      for (const page of index === -1 ? allPages(document) : pagesOf(document, [index])) {
        for (let turned = 0; turned < amount; turned += 90) document.rotateRight(page);
      }
    }
  });
}

/**
 * @param {Uint8Array} bytes
 * @param {number[]} indices
 */
export function deletePages(bytes, indices) {
  return edit(bytes, (document) => {
    const pages = pagesOf(document, indices);
    if (pages.length === document.getPageCount()) throw new Error('At least one page has to remain.');
    for (const page of pages.reverse()) document.deletePage(page);
  });
}

/**
 * @param {Uint8Array} bytes
 * @param {number[][]} groups
 */
export async function split(bytes, groups) {
  const { engine } = await loadLibrary();
  const document = engine.openDocument(bytes);
  try {
    return groups.map((group) => document.savePages(pagesOf(document, group)).slice());
  } finally {
    document.close();
  }
}

/** @param {Uint8Array[]} inputs */
export function merge([first = new Uint8Array(), ...others]) {
  return edit(first, (document, { engine }) => {
    for (const bytes of others) {
      const other = engine.openDocument(bytes);
      try {
        document.insertEntirePdf(other, {
          addRotation: true,
          copyLinks: true,
          copyAnnotations: true,
          copyWidgets: true,
          joinDuplicateWidgets: true,
        });
      } finally {
        other.close();
      }
    }
  });
}

/** @type {Record<string, 'print' | 'modifyContents' | 'copyContents' | 'modifyAnnotations' | 'fillFormFields' | 'assembleDocument' | 'printHighQuality'>} */
const PERMISSIONS = {
  print: 'print',
  modify: 'modifyContents',
  copy: 'copyContents',
  annotate: 'modifyAnnotations',
  form: 'fillFormFields',
  assemble: 'assembleDocument',
  'print-hq': 'printHighQuality',
};

/**
 * @param {Uint8Array} bytes
 * @param {ParamsOf<'protect'>} params
 */
export function protect(bytes, { ownerPassword, userPassword, permissions }) {
  return edit(bytes, (document, { engine: { sdk } }) => {
    // A document without an owner's password takes the user's, as the format says.
    document.addPassword(sdk.PasswordType.Owner, ownerPassword ?? userPassword ?? '');
    if (userPassword) document.addPassword(sdk.PasswordType.User, userPassword);
    if (!permissions) return;

    const granted = new sdk.PermissionVector();
    try {
      for (const name of permissions) granted.push_back(sdk.Permission[PERMISSIONS[name] ?? 'print']);
      granted.push_back(sdk.Permission.extractContentsForAccessibility);
      document.writeUserPermissions(granted);
    } finally {
      granted.delete();
    }
  });
}

/**
 * @param {Uint8Array} bytes
 * @param {string} password
 */
export async function unprotect(bytes, password) {
  const { module, engine } = await loadLibrary();
  const { AuthenticationResult, PasswordType } = engine.sdk;
  const document = new module.Document(bytes, password);
  try {
    const rights = document.authenticate(PasswordType.Owner, password).value;
    // Folders may mix protected and open documents: an open one stays as it is.
    if (rights === AuthenticationResult.NoPasswordRequired.value) return bytes;
    const isOwner = [AuthenticationResult.AuthenticatedAsOwner, AuthenticationResult.AuthenticatedAsBoth];
    if (!isOwner.some(({ value }) => value === rights)) throw new Error('This is not the owner’s password.');
    for (const type of [PasswordType.User, PasswordType.Owner]) removePassword(document, type);
    return document.save().slice();
  } finally {
    document.close();
  }
}

/**
 * @param {SdkDocument} document
 * @param {{ value: number }} type
 */
function removePassword(document, type) {
  try {
    document.removePassword(type);
  } catch (error) {
    // A document need not have both passwords.
    if (!(error instanceof Error && /does not have an? /i.test(error.message))) throw error;
  }
}

/** @type {Record<string, 'png' | 'jpg' | 'gif' | 'tiff' | 'svg'>} */
const IMAGE_TYPES = {
  '.png': 'png',
  '.jpg': 'jpg',
  '.jpeg': 'jpg',
  '.gif': 'gif',
  '.tif': 'tiff',
  '.tiff': 'tiff',
  '.svg': 'svg',
};

/**
 * @param {Uint8Array} bytes
 * @param {{ bytes: Uint8Array, name: string }} image
 * @param {ParamsOf<'watermark'>} params
 */
export async function watermark(bytes, image, params) {
  const { module, engine } = await loadLibrary();
  const { ContentDepth, FileTypeHint, FlipMode } = engine.sdk;
  const type = IMAGE_TYPES[extname(image.name).toLowerCase()];
  if (!type) throw new Error(`“${image.name}” is no image that can be a watermark here.`);

  const content = new module.CustomContent(image.bytes, FileTypeHint[type], image.name);
  try {
    const size = content.getSize();
    const [left, top, right, bottom] = params.boundingBox ?? [0, 0, size.width, size.height];
    const placement = {
      center: { x: (left + right) / 2, y: (top + bottom) / 2 },
      width: right - left,
      height: bottom - top,
      rotation: params.rotation,
    };
    const below = params.contentDepth === 'below_existing';
    const depth = below ? ContentDepth.BelowExisting : ContentDepth.AboveExisting;
    return await edit(bytes, (document) => {
      const pages = params.pageIndices.length > 0 ? pagesOf(document, params.pageIndices) : allPages(document);
      const appearance = { opacity: params.opacity, flip: FlipMode.None, depth };
      document.addWatermark(content, pages, placement, appearance, {
        centerOnPage: params.centerOnPage,
        fitToPageWidth: params.fitToPageWidth,
        fitToPageHeight: false,
        rotateWithPage: false,
      });
    });
  } finally {
    content.close();
  }
}

/** @param {SdkDocument} document */
function allPages(document) {
  return Array.from({ length: document.getPageCount() }, (_, index) => index + 1);
}

/**
 * The library's numbers of these pages, in document order and each once.
 * @param {SdkDocument} document
 * @param {number[]} indices
 */
function pagesOf(document, indices) {
  const count = document.getPageCount();
  const beyond = indices.find((index) => index >= count);
  if (beyond !== undefined) throw new Error(`There is no page ${beyond + 1}; the document has ${count}.`);
  return [...new Set(indices)].sort((a, b) => a - b).map((index) => index + 1);
}
