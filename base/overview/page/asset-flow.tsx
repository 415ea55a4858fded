/*
 * Shows the flow figures of the active product for the chosen period, as the shared store holds
 * them. Choosing a period only tells the store, and the new figures come back through its
 * observable state.
 */
import { observer } from 'mobx-react-lite';
import { textOf } from '../../core/common/trade/row';
import { RadioGroup } from '../../ui/page/kit/checks';
import { amountOf, shown } from '../common/asset-classes';
import { periods } from '../common/periods';
import { fundOverviewInfo as info } from './stores';

/** What came to a product and left it in a period, and what it won or lost besides. */
export const AssetFlow = observer(function AssetFlow() {
  const { activeAsset, assetTimeType, assetsFlowData } = info;
  const known = assetsFlowData.get(textOf(activeAsset?.fundid));
  // The store's entry may still belong to the period chosen before. Its figures and its fault are
  // then both held back, so that old numbers never stand under a new label.
  const isOfPeriod = known?.period === assetTimeType;
  const flow = isOfPeriod ? known.flow : undefined;
  const net = amountOf(flow?.['net_trans_in']);
  const profit = amountOf(flow?.['fund_profit']);
  // A net of -5 is labelled as an outflow and keeps its sign; an unknown net keeps the label for
  // an inflow.
  const figures: readonly (readonly [string, unknown, string])[] = [
    ['银证转入', flow?.['trans_in'], 'red'],
    ['银证转出', flow?.['trans_out'], 'blue'],
    ['期初资产', flow?.['last_asset'], 'orange'],
    net !== undefined && net < 0 ? ['净流出', net, 'blue'] : ['净流入', net, 'red'],
    ['账户盈亏', profit, profit !== undefined && profit < 0 ? 'blue' : 'red'],
    ['期末资产', flow?.['curr_asset'], 'orange'],
  ];
  return (
    <div className="overview-flow">
      <RadioGroup
        joined
        label="资产流水区间"
        options={periods}
        value={assetTimeType}
        onChange={(period) => info.changeTimeType(period)}
      />
      <dl>
        {figures.map(([label, value, colour]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className={colour}>{shown(value)}</dd>
          </div>
        ))}
      </dl>
      {isOfPeriod && known.fault && <p className="fault">资产流水查询失败：{known.fault}</p>}
    </div>
  );
});
