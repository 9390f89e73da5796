/** What callers of the library see: page numbers count from 1, sizes are in points, angles in degrees clockwise. */

/** The value of an error's field `reason` when the document itself is at fault. */
export type SdkFailureReason = 'wrong-password' | 'password-protected' | 'damaged-file' | 'form-without-pages';

export interface SdkEnumValue {
  readonly value: number;
}

/**
 * `center` is measured from the top-left corner of the page as a viewer shows it, y growing downwards.
 */
export interface SdkWatermarkPlacement {
  center: { x: number; y: number };
  width: number;
  height: number;
  rotation: number;
}

export interface SdkWatermarkAppearance {
  opacity: number;
  flip: SdkEnumValue;
  depth: SdkEnumValue;
}

export interface SdkWatermarkOptions {
  centerOnPage: boolean;
  fitToPageWidth: boolean;
  fitToPageHeight: boolean;
  /** True: the image turns with a rotated page. False: it stays upright for the reader. */
  rotateWithPage: boolean;
}

export interface SdkInsertPdfOptions {
  addRotation: boolean;
  copyLinks: boolean;
  copyAnnotations: boolean;
  copyWidgets: boolean;
  joinDuplicateWidgets: boolean;
}

export interface SdkPageBounds {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface SdkPage {
  getBoundsInPoints(): SdkPageBounds;
  getAnnotations(): readonly unknown[];
  close(): void;
}

export interface SdkCustomContent {
  getSize(): { width: number; height: number };
  close(): void;
}

export interface SdkPermissionVector {
  push_back(permission: SdkEnumValue): void;
  size(): number;
  get(index: number): SdkEnumValue | undefined;
  delete(): void;
}

export interface SdkDocument {
  getPageCount(): number;
  rotateRight(page: number): void;
  deletePage(page: number): void;
  insertEntirePdf(source: SdkDocument, options: SdkInsertPdfOptions): void;
  flattenPageAnnotations(pages: readonly number[]): void;
  addWatermark(
    content: SdkCustomContent,
    pages: readonly number[],
    placement: SdkWatermarkPlacement,
    appearance: SdkWatermarkAppearance,
    options: SdkWatermarkOptions,
  ): void;
  authenticate(type: SdkEnumValue, password: string): SdkEnumValue;
  addPassword(type: SdkEnumValue, password: string): void;
  removePassword(type: SdkEnumValue): void;
  writeUserPermissions(permissions: SdkPermissionVector): void;
  save(): Uint8Array;
  /** A document of these pages alone; its cost depends on them, not on the whole document. */
  savePages(pages: readonly number[]): Uint8Array;
  close(): void;
  loadPage(page: number): SdkPage;
  getRotation(page: number): number;
  hasPermission(permission: SdkEnumValue): boolean;
}

export interface PaxlinEngineInstance {
  readonly sdk: RawSdkModule;
  getVersion(): string;
  /** Opens a document that needs no password. */
  openDocument(bytes: Uint8Array): SdkDocument;
}

export interface RawSdkModule {
  readonly PasswordType: typeof PasswordType;
  readonly AuthenticationResult: typeof AuthenticationResult;
  readonly FileTypeHint: typeof FileTypeHint;
  readonly ContentDepth: typeof ContentDepth;
  readonly FlipMode: typeof FlipMode;
  readonly Permission: typeof Permission;
  readonly PermissionVector: new () => SdkPermissionVector;
}

/** The exports of `paxlin.es.js`. */
export interface SdkModuleExports {
  readonly PaxlinEngine: { getInstance(engineFile: string): Promise<PaxlinEngineInstance> };
  readonly Document: new (bytes: Uint8Array, password?: string) => SdkDocument;
  readonly CustomContent: new (bytes: Uint8Array, type: SdkEnumValue, name: string) => SdkCustomContent;
  /** Answers every page's MediaBox in document order, without a started engine. */
  readonly readPageSizes: (bytes: Uint8Array) => { width: number; height: number }[];
  /** The same as a viewer shows them: cropped and turned. */
  readonly readShownSizes: (bytes: Uint8Array) => { width: number; height: number }[];
}

export const PasswordType = { User: { value: 0 }, Owner: { value: 1 } } as const;

export const AuthenticationResult = {
  NoPasswordRequired: { value: 1 },
  AuthenticatedAsUser: { value: 2 },
  AuthenticatedAsOwner: { value: 4 },
  AuthenticatedAsBoth: { value: 6 },
  Failure: { value: 128 },
} as const;

export const FileTypeHint = {
  none: { value: 0 },
  pdf: { value: 1 },
  svg: { value: 2 },
  jpg: { value: 3 },
  jpeg: { value: 3 },
  png: { value: 4 },
  gif: { value: 5 },
  tiff: { value: 6 },
  bmp: { value: 7 },
} as const;

export const ContentDepth = { AboveExisting: { value: 0 }, BelowExisting: { value: 1 } } as const;

export const FlipMode = {
  None: { value: 0 },
  Horizontal: { value: 1 },
  Vertical: { value: 2 },
  Both: { value: 3 },
} as const;

/** Each value is the permission's bit in a protected document. */
export const Permission = {
  print: { value: 4 },
  modifyContents: { value: 8 },
  copyContents: { value: 16 },
  modifyAnnotations: { value: 32 },
  fillFormFields: { value: 256 },
  extractContentsForAccessibility: { value: 512 },
  assembleDocument: { value: 1024 },
  printHighQuality: { value: 2048 },
} as const;
