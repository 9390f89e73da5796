const MIB = 1024 * 1024;

/** A file of exactly this size is still accepted. The host applies its own copies of the first two limits. */
export const MAX_UPLOAD_BYTES = 100 * MIB;

export const MAX_DOWNLOAD_BYTES = 500 * MIB;

/** From this size on, a run handles one file at a time. */
export const LARGE_FILE_CONCURRENCY_THRESHOLD = 100 * MIB;

export function concurrencyForFileSizes(sizes: readonly number[], requested: number): number {
  return sizes.some((size) => size >= LARGE_FILE_CONCURRENCY_THRESHOLD) ? 1 : Math.max(1, requested);
}
