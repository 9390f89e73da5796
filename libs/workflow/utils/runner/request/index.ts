export * from './content-types';
export * from './params-json';
export * from './resolved-values';
export { buildEndpointUrl, buildMethodName, getOutputExtension } from './target';
export * from './template-variables';
