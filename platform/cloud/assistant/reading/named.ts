/** A value that a text names, and where. */
export interface Named {
  readonly value: string;
  readonly start: number;
  readonly end: number;
}
