export { Document } from './document';
export { PaxlinEngine } from './engine';
export { readPageSizes } from './page-sizes';
export { CustomContent } from './watermark';
export type * from './surface';
