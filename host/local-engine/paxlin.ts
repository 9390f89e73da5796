/** What the operations use of the PDF library. Pages count from 1, sizes are in points, angles in degrees. */

export interface SdkEnumValue {
  readonly value: number;
}

/** This record and the next three have exactly the fields that the library reads. */
export interface SdkWatermarkPlacement {
  readonly center: { readonly x: number; readonly y: number };
  readonly width: number;
  readonly height: number;
  readonly rotation: number;
}

export interface SdkWatermarkAppearance {
  readonly opacity: number;
  readonly flip: SdkEnumValue;
  readonly depth: SdkEnumValue;
}

export interface SdkWatermarkOptions {
  readonly centerOnPage: boolean;
  readonly fitToPageWidth: boolean;
  readonly fitToPageHeight: boolean;
  readonly rotateWithPage: boolean;
}

export interface SdkInsertPdfOptions {
  readonly addRotation: boolean;
  readonly copyLinks: boolean;
  readonly copyAnnotations: boolean;
  readonly copyWidgets: boolean;
  readonly joinDuplicateWidgets: boolean;
}

export interface SdkCustomContent {
  getSize(): { readonly width: number; readonly height: number };
  close(): void;
}

/** Stays in the library's memory until `delete` is called. */
export interface SdkPermissionVector {
  push_back(permission: SdkEnumValue): void;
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
  /** The bytes last until the next call to the library. */
  save(): Uint8Array;
  /** Like `save`, for a document that has only these pages. */
  savePages(pages: readonly number[]): Uint8Array;
  close(): void;
}

type SdkEnum<Key extends string> = Readonly<Record<Key, SdkEnumValue>>;

export interface RawSdkModule {
  readonly PasswordType: SdkEnum<'User' | 'Owner'>;
  readonly AuthenticationResult: SdkEnum<
    'NoPasswordRequired' | 'AuthenticatedAsUser' | 'AuthenticatedAsOwner' | 'AuthenticatedAsBoth' | 'Failure'
  >;
  readonly ContentDepth: SdkEnum<'AboveExisting' | 'BelowExisting'>;
  readonly FlipMode: SdkEnum<'None'>;
  /** `FileTypeHint` and `Permission` may lack members in another version of the library. */
  readonly FileTypeHint: Partial<SdkEnum<string>>;
  readonly Permission: Partial<SdkEnum<string>>;
  readonly PermissionVector: new () => SdkPermissionVector;
  /** Answers the type and then the message of an exception that compiled code has thrown. */
  readonly getExceptionMessage?: (exception: unknown) => readonly string[];
}

export interface PaxlinEngineInstance {
  readonly sdk: RawSdkModule;
  getVersion(): string;
  openDocument(bytes: Uint8Array): SdkDocument;
}

export interface SdkModuleExports {
  readonly Document: new (bytes: Uint8Array, password: string) => SdkDocument;
  readonly CustomContent: new (bytes: Uint8Array, type: SdkEnumValue, name: string) => SdkCustomContent;
}

export interface SdkContext {
  readonly sdk: PaxlinEngineInstance;
  readonly module: SdkModuleExports;
  readonly raw: RawSdkModule;
}
