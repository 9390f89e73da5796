/**
 * Memory limits for threads that read documents. A thread that runs out of memory must end alone and not end the whole
 * process, which holds only while few young objects survive at once: hence their small limit.
 */
export const THREAD_MEMORY = { maxOldGenerationSizeMb: 2048, maxYoungGenerationSizeMb: 24 };
