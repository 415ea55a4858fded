import { type TradeRow, textOf } from '@ob/trade';

/**
 * Records of one kind by their key. A record that comes again is merged into the one that is there, so that everyone who
 * holds it, such as a basket or a list, sees its new values.
 */
export class RecordTable<Row extends TradeRow = TradeRow> {
  readonly rows = new Map<string, Row>();

  constructor(private readonly keyOf: (row: TradeRow) => string = ({ kid }) => textOf(kid)) {}

  /** The records as they are kept, those without a key left out. `onNew` gets those that were not there. */
  put(rows: readonly TradeRow[], onNew?: (row: Row) => void): Row[] {
    const kept: Row[] = [];
    for (const row of rows) {
      const key = this.keyOf(row);
      if (!key) continue;
      const known = this.rows.get(key);
      if (known) kept.push(Object.assign(known, row));
      else {
        this.rows.set(key, row as Row);
        kept.push(row as Row);
        onNew?.(row as Row);
      }
    }
    return kept;
  }

  get(key: unknown): Row | undefined {
    return this.rows.get(textOf(key));
  }

  clear(): void {
    this.rows.clear();
  }
}

/** The records that share something, such as an account's holdings of one security. */
export class RecordIndex<Row extends TradeRow = TradeRow> {
  private readonly groups = new Map<string, Row[]>();

  constructor(private readonly groupOf: (row: Row) => string) {}

  /** Once for each record, which keeps its place: what groups it never changes. */
  add(row: Row): void {
    const key = this.groupOf(row);
    const group = this.groups.get(key);
    if (group) group.push(row);
    else this.groups.set(key, [row]);
  }

  get(key: string): Iterable<Row> {
    return this.groups.get(key) ?? [];
  }

  /** With all that share it. */
  drop(row: Row): void {
    this.groups.delete(this.groupOf(row));
  }

  clear(): void {
    this.groups.clear();
  }
}
