export { LocalEngineError, isLocalEngineError } from './failures';
export type * from './health';
export { LocalPdfEngine } from './local-pdf-engine';
export type { LocalEngineOptions } from './local-pdf-engine';
export * from './protocol';
