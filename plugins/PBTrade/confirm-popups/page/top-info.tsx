import { systemDict } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { instrTopInfo, type TopInfo } from '@ob/trade';
import { algoParamsTold } from '../../algorithms/page/algo-selections';

/** What holds for all rows of a confirmation, six in a line. What has no value takes no place. */
export function TopInfoTable({ dataSource }: { dataSource: TopInfo }) {
  return dataSource.map((items) => (
    <dl key={items.map(({ label }) => label).join()} className="items">
      {items
        .filter(({ value }) => value !== '')
        .map(({ label, value, colour }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className={colour} title={value}>
              {value}
            </dd>
          </div>
        ))}
    </dl>
  ));
}

/** Of instructions that are there. */
export const topInfoOf = (rows: readonly TradeRow[]): TopInfo =>
  instrTopInfo({ algorithmName: (id) => systemDict.QXAlgo_type[id] ?? '', algorithmParams: algoParamsTold }, rows);
