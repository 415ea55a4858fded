import { DisposableStore, Emitter, type RowTest, type TradeRow } from '@ob/trade';
import { Checkbox, type GridSearch } from '@ob/ui';
import { useState } from 'react';
import { isOrderOf } from '../../lists/common/own-records';

/** The instruction that the user looked at last. The lists of orders and matches show its own alone, where he wants that. */
export class RelatedInstruction {
  private test: RowTest | undefined;
  private readonly changed = new Emitter<void>();

  /** The row of a basket stands for all its instructions. */
  look(row: TradeRow | undefined): void {
    if (!row) return;
    const { children } = row;
    const [first] = Array.isArray(children) ? (children as TradeRow[]) : [];
    this.test = isOrderOf(first ?? row, first !== undefined);
    this.changed.fire();
  }

  /** One for each list: it narrows what the list's own filters let through. */
  narrowed(search: GridSearch): RelatedSearch {
    return new RelatedSearch(search, () => this.test, this.changed);
  }
}

export class RelatedSearch implements GridSearch {
  isOn = false;
  private readonly turned = new Emitter<void>();

  constructor(
    private readonly search: GridSearch,
    private readonly test: () => RowTest | undefined,
    private readonly changed: Emitter<void>,
  ) {}

  get lastUpdateTime(): number | undefined {
    return this.search.lastUpdateTime;
  }

  readonly onFilter = (row: TradeRow): boolean =>
    (!this.isOn || (this.test()?.(row) ?? true)) && (this.search.onFilter?.(row as never) ?? true);

  readonly event = {
    on: (name: 'update', listener: () => void) => {
      const listening = new DisposableStore();
      if (this.search.event) listening.add(this.search.event.on(name, listener));
      listening.add(this.turned.event(listener));
      listening.add(this.changed.event(() => this.isOn && listener()));
      return listening;
    },
  };

  turn(isOn: boolean): void {
    this.isOn = isOn;
    this.turned.fire();
  }
}

export function RelatedBox({ search }: { search: RelatedSearch }) {
  // the box goes with its tab, and comes back as it was
  const [isOn, setOn] = useState(search.isOn);
  return (
    <Checkbox
      id="relateOrderCheckbox"
      checked={isOn}
      onChange={(next) => {
        setOn(next);
        search.turn(next);
      }}
    >
      <span title="只显示「今日指令」中选中指令的记录">指令关联</span>
    </Checkbox>
  );
}
