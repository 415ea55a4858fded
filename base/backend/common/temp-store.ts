/** What parts of a window leave for each other. It lives in the window's memory alone. */
export class TempStore {
  private static shared: TempStore | undefined;

  static getInstance(): TempStore {
    TempStore.shared ??= new TempStore();
    return TempStore.shared;
  }

  private readonly values = new Map<string, unknown>();

  getValue(key: string): unknown {
    return this.values.get(key);
  }

  setValue(key: string, value: unknown): this {
    this.values.set(key, value);
    return this;
  }
}
