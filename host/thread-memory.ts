/**
 * For every thread that reads documents. One that runs out of memory ends alone only while few young objects survive at
 * once, hence the small space for them; otherwise it takes the whole process along.
 */
export const THREAD_MEMORY = { maxOldGenerationSizeMb: 2048, maxYoungGenerationSizeMb: 24 };
