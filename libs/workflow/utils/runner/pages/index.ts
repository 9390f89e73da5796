export * from './page-numbers';
export * from './result-boxes';
export * from './watermark-placement';
