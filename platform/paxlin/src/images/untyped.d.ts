/**
 * Types two image decoders: one reads a whole PNG synchronously, the other draws single GIF frames
 * into a buffer that its caller supplies.
 */
declare module 'pngjs' {
  export const PNG: {
    sync: { read(data: Buffer): { width: number; height: number; data: Buffer } };
  };
}

declare module 'omggif' {
  export class GifReader {
    constructor(data: Uint8Array);
    readonly width: number;
    readonly height: number;
    frameInfo(frame: number): { width: number; height: number };
    decodeAndBlitFrameRGBA(frame: number, pixels: Uint8Array): void;
  }
}
