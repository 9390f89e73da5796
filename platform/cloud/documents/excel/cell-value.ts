/** What one can calculate with, and how Excel shows it as the paper does. */
export interface CellValue {
  value: number;
  format: string | undefined;
}
