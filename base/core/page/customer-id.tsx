import { getCustidGroups } from '../common/trade/record-display';
import type { TradeRow } from '../common/trade/row';

/** A customer's number for a cell, in groups that can be read aloud. */
export function getCustid(row: TradeRow | undefined) {
  const groups = getCustidGroups(row).map((group, index) => ({ group, id: index }));
  return groups.map(({ group, id }) => (
    <span key={id} style={{ margin: 5 }}>
      {group}
    </span>
  ));
}
