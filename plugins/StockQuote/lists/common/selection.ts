// Which rows of a list are chosen, by their keys. The rows may have moved since.

export interface SelectionHost {
  /** Nothing for a row that isn't known. */
  keyAt(place: number): string | undefined;
  placeOf(key: string): number;
  changed(): void;
}

export class Selection {
  private keys = new Set<string>();
  /** Where the last click was; a range begins there. */
  private last: string | undefined;
  private range: readonly string[] = [];

  constructor(private readonly host: SelectionHost) {}

  get all(): readonly string[] {
    return [...this.keys];
  }

  /** The row that keys go on from. */
  get current(): string | undefined {
    return this.last;
  }

  has(key: string): boolean {
    return this.keys.has(key);
  }

  choose(key: string): void {
    this.set([key], key);
  }

  toggle(key: string): void {
    this.set(this.keys.has(key) ? this.all.filter((other) => other !== key) : [...this.keys, key], key);
  }

  /** From the last click to this row, instead of the range before. */
  extend(key: string): void {
    const [here, from] = [key, this.last ?? this.host.keyAt(0) ?? key].map((one) =>
      Math.max(0, this.host.placeOf(one)),
    );
    const [first, end] = [Math.min(here!, from!), Math.max(here!, from!)];
    const range = Array.from({ length: end - first + 1 }, (_, at) => this.host.keyAt(first + at));
    const known = range.filter((one) => one !== undefined);
    const before = new Set(this.range);
    this.set([...this.all.filter((one) => !before.has(one)), ...known], this.last ?? key);
    this.range = known;
  }

  private set(keys: readonly string[], last: string): void {
    this.keys = new Set(keys);
    this.last = last;
    this.range = [];
    this.host.changed();
  }
}
