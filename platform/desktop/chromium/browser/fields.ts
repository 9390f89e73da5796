/** Reads an object from outside; missing values and those of another type read as empty. */
export class Fields {
  constructor(private readonly values: ReadonlyMap<string, unknown>) {}

  has(name: string): boolean {
    return this.values.has(name);
  }

  value(name: string): unknown {
    return this.values.get(name);
  }

  /**
   * Nothing is converted: the number 5 reads as empty, not as '5'.
   */
  text(name: string): string {
    const value = this.values.get(name);
    return typeof value === 'string' ? value : '';
  }

  /**
   * Null keeps a missing number apart from 0.
   */
  number(name: string): number | null {
    const value = this.values.get(name);
    return typeof value === 'number' ? value : null;
  }

  /**
   * Only true itself counts, not 1 or 'true'.
   */
  flag(name: string): boolean {
    return this.values.get(name) === true;
  }

  /**
   * Never null, so fields('error').text('message') ends in an empty text when either is missing.
   */
  fields(name: string): Fields {
    return fieldsOf(this.values.get(name));
  }
}

export function fieldsOf(value: unknown): Fields {
  return new Fields(new Map(typeof value === 'object' && value !== null ? Object.entries(value) : []));
}
