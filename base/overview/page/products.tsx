/*
 * Shows what the products are worth, as sums and as a table with one row for each. All figures
 * come from the shared `fundOverviewInfo`, and clicks go back to it as calls: refresh, change of
 * organisation, choice of the active product, change of a mark. Each row is an observer of its own
 * and reads its mark and the active product itself.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { formatDate } from '../../core/common/date';
import { textOf } from '../../core/common/trade/row';
import { Button } from '../../ui/page/kit/button';
import { classes } from '../../ui/page/kit/classes';
import { Select } from '../../ui/page/kit/select';
import { Empty } from '../../ui/page/kit/states';
import { shown, sumOf } from '../common/asset-classes';
import type { Product } from '../common/fund-info';
import { fundOverviewInfo as info } from './stores';

/**
 * The order in which clicks go through the marks. The empty one means no mark and is also what a
 * row without a colour falls back to, so it has to be in the list.
 */
const marks = ['', 'red', 'yellow', 'green', 'blue'];
/**
 * Keyed by `diffVal`, which the row also uses as a class name; "equal" has no hint.
 */
const moves = { rise: '较上次刷新上升', low: '较上次刷新下降', equal: undefined } as const;

/** What all products of the user are worth, and each of them. `refresh` stands in the place of the button that does it. */
export const MyProducts = observer(function MyProducts({ refresh }: { refresh?: ReactNode }) {
  const { assets, fault, isLoading, toldAt } = info;
  const orgs = info.getOrgList();
  // A fault does not hide the rows: with products at hand it says that the figures are the earlier
  // ones. The empty state waits until nothing is loading and nothing failed, so that it is not
  // mistaken for either.
  return (
    <section className="tm-section overview-products">
      <header>
        <b>我的产品</b>
        <span>{assets.length || ''}</span>
        <span className="gap" />
        {toldAt !== undefined && <time title="数据时间">{formatDate('hh:mm:ss', new Date(toldAt))}</time>}
        {refresh ?? (
          <Button size="s" busy={isLoading} onClick={() => void info.queryFundInfo()}>
            刷新
          </Button>
        )}
      </header>
      {orgs.length > 1 && (
        <Select
          aria-label="机构"
          options={orgs.map(({ value, label }) => ({ value: textOf(value), label }))}
          value={textOf(info.organValue)}
          onChange={(orgid) => info.changeOrg(orgid)}
        />
      )}
      <div className="worth">
        <span>总资产（元）</span>
        <b>{shown(sumOf(assets, 'total_value'))}</b>
        <span>
          证券市值 <em>{shown(sumOf(assets, 'market_value'))}</em>
        </span>
        <span>
          可用资金 <em>{shown(sumOf(assets, 'enable_balance'))}</em>
        </span>
      </div>
      {fault && (
        <p className="fault" role="alert">
          {assets.length ? `刷新失败，以下为之前的数据：${fault}` : `产品资产加载失败：${fault}`}
        </p>
      )}
      <div className="list">
        <table className="tm-table">
          <thead>
            <tr>
              <th>产品</th>
              <th className="right">总资产</th>
              <th className="right">可用资金</th>
            </tr>
          </thead>
          <tbody>
            {assets.map((product) => (
              <ProductRow key={textOf(product.fundid)} product={product} />
            ))}
          </tbody>
        </table>
        {!assets.length && !isLoading && !fault && <Empty title="没有找到匹配的结果" />}
      </div>
    </section>
  );
});

const ProductRow = observer(function ProductRow({ product }: { product: Product }) {
  // The id as text serves as key of the mark and for the comparison with the active product, so
  // both sides have to go through `textOf`.
  const id = textOf(product.fundid);
  const colour = info.signColors[id] ?? '';
  const isActive = id === textOf(info.activeAsset?.fundid);
  const name = textOf(product['fundname']) || id;
  // The button with the name has no handler of its own: its click, by mouse or keyboard, bubbles
  // to the row and makes the product active.
  return (
    <tr aria-selected={isActive} onClick={() => info.setActiveAsset(product)}>
      <td title={name}>
        <button
          type="button"
          className={classes('bare sign', colour)}
          aria-label={`标记${name}`}
          title="点击更换标记颜色"
          onClick={(event) => {
            // Otherwise the click would reach the row as well, and changing a mark would also
            // change the active product.
            event.stopPropagation();
            // Goes round the five marks: "" at 0 gives "red", "blue" at 4 gives (4 + 1) % 5 = 0,
            // which is "" again. A colour that is not in the list is found at -1 and so also
            // becomes "".
            info.changeSign(product.fundid, marks[(marks.indexOf(colour) + 1) % marks.length]!);
          }}
        />
        <button type="button" className="bare name">
          {name}
        </button>
      </td>
      <td className={classes('right strong', product.diffVal)} title={moves[product.diffVal]}>
        {shown(product['total_value'])}
      </td>
      <td className="right">{shown(product['enable_balance'])}</td>
    </tr>
  );
});
