export { PageSizeReader } from './page-size-reader';
