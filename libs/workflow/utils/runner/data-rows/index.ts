export * from './data-source';
export * from './output-names';
