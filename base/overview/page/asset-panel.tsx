/*
 * Draws the panel of the active product, with two tabs: its kinds of assets as a ring and a table,
 * or its flow. Both tabs read the same shared store, so a change of product or a refresh reaches
 * them without props. Only the chosen tab is local state, and the tab that isn't chosen is not
 * mounted.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { formatPercent } from '../../core/common/format';
import { textOf } from '../../core/common/trade/row';
import { RadioGroup } from '../../ui/page/kit/checks';
import { Icon } from '../../ui/page/kit/icons';
import { Empty } from '../../ui/page/kit/states';
import { SizeTracker } from '../../ui/page/layout/size-tracker';
import { amountOf, filterAssets, shown } from '../common/asset-classes';
import { AssetFlow } from './asset-flow';
import { RingChart } from './ring-chart';
import { fundOverviewInfo as info } from './stores';

/**
 * `as const` keeps the values as literals, from which the type of the tab state is derived.
 */
const tabs = [
  { value: 'kinds', label: '资产分布' },
  { value: 'flow', label: '资产流水' },
] as const;

/** What the product that is looked at consists of, and what came and went. */
export const AssetPanel = observer(function AssetPanel() {
  const [tab, setTab] = useState<(typeof tabs)[number]['value']>('kinds');
  const { activeAsset } = info;
  return (
    <section className="tm-section overview-assets">
      <header>
        <RadioGroup joined label="产品资产" options={tabs} value={tab} onChange={setTab} />
        <b className="name" title={textOf(activeAsset?.['fundname'])}>
          {textOf(activeAsset?.['fundname'])}
        </b>
        <button
          type="button"
          className="tm-icon-button"
          title="刷新"
          aria-label="刷新产品资产"
          disabled={!activeAsset}
          onClick={() => activeAsset && void info.refreshData(activeAsset.fundid)}
        >
          <Icon name="reload" size={14} />
        </button>
      </header>
      {tab === 'flow' ? <AssetFlow /> : <AssetClasses />}
    </section>
  );
});

/**
 * An observer of its own, so it follows the store's figures itself.
 */
const AssetClasses = observer(function AssetClasses() {
  const { activeAsset, isLoading, fault } = info;
  // Empty without a product as well as for one that has none of the kinds, so the branch below has
  // to tell these cases apart.
  const assets = filterAssets(activeAsset);
  if (!assets.length) {
    if (isLoading) return <div className="overview-none">--</div>;
    // what wasn't told isn't nothing
    const isPoor = amountOf(activeAsset?.['total_value']) === 0;
    // Three cases: no product at all, a total told as exactly 0, and a total that is unknown or
    // not 0 although no kinds were told.
    const title = !activeAsset ? '没有找到匹配的结果' : isPoor ? '该产品暂无资产' : '暂无资产分布数据';
    return <Empty title={title} hint={fault} />;
  }
  // Kept as the firm told it for the table's foot, while the ring gets it as a number.
  const total = activeAsset?.['total_value'];
  return (
    <>
      <SizeTracker className="overview-ring">
        {(size) => <RingChart assets={assets} total={amountOf(total)} {...size} />}
      </SizeTracker>
      <div className="overview-kinds">
        <table className="tm-table">
          <thead>
            <tr>
              <th>资产类别</th>
              <th className="right">金额</th>
              <th className="right">占比</th>
            </tr>
          </thead>
          <tbody>
            {assets.map(({ field, label, description, colour, amount, share }) => (
              <Row key={field} title={description} amount={amount} share={share}>
                <i style={{ background: colour }} />
                {label}
              </Row>
            ))}
          </tbody>
          <tfoot>
            <Row amount={total} share={amountOf(total) ? 1 : undefined}>
              合计
            </Row>
          </tfoot>
        </table>
      </div>
    </>
  );
});

interface RowProps {
  title?: string;
  amount: unknown;
  /**
   * Left undefined where no share can be given, which shows as '--'. The foot does so when the
   * total is 0 or unknown, and otherwise passes 1, the whole.
   */
  share: number | undefined;
  children: ReactNode;
}

/**
 * Serves both the body and the foot, so that their columns stay alike.
 */
const Row = ({ title, amount, share, children }: RowProps) => (
  <tr>
    <td title={title}>{children}</td>
    <td className="right strong">{shown(amount)}</td>
    <td className="right">{share === undefined ? '--' : formatPercent(share)}</td>
  </tr>
);
