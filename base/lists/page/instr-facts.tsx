/*
 * Draws what is known of an instruction or a basket as terms with their values. `instrFacts` picks
 * the facts from the list's columns and formats them with the grid's formatter; the caller's own
 * pairs follow.
 */
import type { TradeRow } from '../../core/common/trade/row';
import { formatWithDatatype } from '../../ui/common/grid/format-value';
import { instrFacts } from '../common/instr-facts';
import type { ListDescription } from '../common/list';
import type { RowHost } from '../common/row-host';
import './instr-facts.css';

export interface InstrFactsProps {
  /** Whose columns say what there is to know. */
  list: ListDescription;
  /** One instruction, or all of a basket. */
  members: readonly TradeRow[];
  host: RowHost;
  /** Behind the facts. */
  more?: readonly (readonly [label: string, value: string])[];
}

/**
 * An empty fact shows as a dash, while the pairs in `more` are drawn as they come. Their labels
 * serve as React keys and so must differ from each other.
 */
export function InstrFacts({ list, members, host, more = [] }: InstrFactsProps) {
  return (
    <dl className="instr-facts">
      {instrFacts(list, members, host, formatWithDatatype).map(({ field, label, value, look }) => (
        <div key={field} data-field={field}>
          <dt>{label}</dt>
          <dd className={look} title={value}>
            {value || '-'}
          </dd>
        </div>
      ))}
      {more.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
