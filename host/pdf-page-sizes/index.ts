export { PageSizeReader } from './page-size-reader';
export { FALLBACK_PAGE_SIZE, parsePageSizes } from './parse-page-sizes';
export type { PageSize } from './parse-page-sizes';
