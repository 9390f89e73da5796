export { PdfOpener } from './pdf-opener';
