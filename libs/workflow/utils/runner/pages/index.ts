export * from './page-numbers';
export * from './result-boxes';
export * from './stamped-pages';
export * from './watermark-placement';
