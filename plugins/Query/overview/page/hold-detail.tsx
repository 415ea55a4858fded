/*
 * Draws two views of one store: the product's units as a table, and the holdings of the chosen
 * unit as cards with totals. Choosing a unit in the table or in the tab strip calls `setCurAsset`,
 * and since both components observe the store, each follows the other. The cards pass from the
 * store's `shown` through the text filter, and each row is then put into words by `cardOf`.
 */
import { fundOverviewApi, fundOverviewInfo as info, shown } from '@ob/overview';
import { CacheStore, checkStockOption } from '@ob/renderer';
import { formatDate, type TradeRow, textOf } from '@ob/trade';
import { classes, Empty, Loader, TabStrip, TextField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { cardOf, found, sumsOf } from '../common/hold-detail';
import { holdDetail as store } from './hold-store';

/** What one unit of the product holds, a card each. */
export const HoldDetail = observer(function HoldDetail() {
  const [text, setText] = useState('');
  // Holds back the cards, not the totals, until the option check has ended. `finally` sets it
  // after a failure too, so the loader can't stay for that reason.
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    // their names and terms; without them the cards say what the firm said
    void checkStockOption().finally(() => setReady(true));
  }, []);
  // Reading these during the render is what subscribes the component to them.
  const { fundid, assets, curProjectId, toldAt, isLoading, faults } = store;
  // The filter works on the chosen unit alone; blank text lets all of its rows through.
  const rows = found(store.shown, text);
  // Sums follow the filter, so the footer tells what the found cards come to. One row without a
  // market value makes the whole value undefined rather than too small.
  const { value, profit } = sumsOf(rows);
  const fault = faults.join('；');
  // without the units nobody can say what one of them holds
  const isKnown = toldAt !== undefined && (curProjectId !== '' || !fault);
  // If the units fail on the first load but holdings arrive, `toldAt` is set while `curProjectId`
  // is empty and a fault is there. `isKnown` is then false, and neither 没有持仓 nor totals are
  // claimed. If a later load fails after a good one, the unit and `toldAt` remain, so the old
  // cards stay with a note that they are old.
  return (
    <section className="tm-section hold-detail">
      <header>
        <b>持仓明细</b>
        <span className="gap" />
        {toldAt !== undefined && <time title="数据时间">{formatDate('hh:mm:ss', new Date(toldAt))}</time>}
        <TextField
          aria-label="查找持仓"
          placeholder="代码 / 名称"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </header>
      {fault && (
        <p className="fault" role="alert">
          {fault}
          {isKnown && '，以下为之前的数据'}
        </p>
      )}
      {info.isFundEmpty ? (
        <Empty title="没有找到匹配的结果" />
      ) : (
        <>
          {assets.length > 0 && (
            <TabStrip
              label="资产单元"
              tabs={assets.map(({ projectid, projectname }) => ({ id: textOf(projectid), label: textOf(projectname) }))}
              value={curProjectId}
              onChange={(projectid) => store.setCurAsset(fundid, projectid)}
            />
          )}
          {!isReady || (isLoading && toldAt === undefined) ? (
            <Loader tip={isReady ? '加载中...' : '期权信息加载中'} />
          ) : (
            <div className="cards">
              {rows.map((row) => (
                <HoldDetailCard key={textOf(row['kid'])} data={row} />
              ))}
              {!rows.length && isKnown && <Empty title={text ? '没有找到匹配的结果' : '没有持仓'} />}
            </div>
          )}
          {isKnown && (
            <footer>
              共 {rows.length} 项 <span>市值 {shown(value)}</span> <span>浮动盈亏 {shown(profit)}</span>
            </footer>
          )}
        </>
      )}
    </section>
  );
});

function HoldDetailCard({ data }: { data: TradeRow }) {
  // The security gives the decimals of the price. Where it is undefined or has no precision,
  // `cardOf` falls back to 3 for ordinary shares.
  const card = cardOf(data, CacheStore.stock(textOf(data['market']), textOf(data['stkcode'])));
  const [kind, style] = fundOverviewApi.getFundStkTypeStr(data);
  const { profit, change } = card.colours;
  // what hasn't won anything isn't shown as won
  const worth = profit === 'red' ? 'red' : 'green';
  // The third entry is the class of the figure, and is absent where no colour is wanted. With a
  // floating profit of 0, 浮动盈亏 has no colour but 最新价 and 市值 are green; 涨跌幅 goes by its own sign.
  const figures = [
    ['成本价', card.costPrice],
    ['最新价', card.lastPrice, worth],
    ['浮动盈亏', card.profit, profit],
    ['涨跌幅', card.change, change],
    ['持仓数量', card.qty],
    ['持仓成本', card.cost],
    ['市值', card.value, worth],
  ] as const;
  return (
    <article aria-label={card.name}>
      <h4>
        <i className={style}>{kind}</i>
        <b title={card.name}>{card.name}</b>
        <span>{card.code}</span>
      </h4>
      <dl>
        {figures.map(([label, text, colour]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className={classes(colour)}>{text}</dd>
          </div>
        ))}
      </dl>
    </article>
  );
}

/** The units that the product consists of. One that is clicked shows what it holds. */
export const FundUnits = observer(function FundUnits() {
  // `fundid` comes from the store along with the units, so a choice is remembered under the
  // product that these units belong to.
  const { assets, curProjectId, fundid } = store;
  return (
    <section className="tm-section fund-units">
      <header>
        <b>资产单元</b>
        <span>{assets.length || ''}</span>
      </header>
      <div className="list">
        <table className="tm-table">
          <thead>
            <tr>
              <th>资产单元</th>
              <th>资金账户</th>
              {columns.map(([, label]) => (
                <th key={label} className="right">
                  {label}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {assets.map((unit) => {
              // As text, since the store keeps the chosen id as text: a unit told as 22 has to
              // equal '22' to be marked as selected.
              const projectid = textOf(unit['projectid']);
              return (
                <tr
                  key={projectid}
                  aria-selected={projectid === curProjectId}
                  onClick={() => store.setCurAsset(fundid, projectid)}
                >
                  <td>
                    <button type="button" className="bare">
                      {textOf(unit['projectname'])}
                    </button>
                  </td>
                  <td>{textOf(unit['exfundacct'])}</td>
                  {columns.map(([field, label]) => (
                    <td key={label} className="right">
                      {shown(unit[field])}
                    </td>
                  ))}
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
    </section>
  );
});

/**
 * Stands below its user, which is fine because it is read at render time, after the module has
 * loaded. The labels are React keys and must differ.
 */
const columns = [
  ['projectvalue', '净资产'],
  ['total_value', '总资产'],
  ['enable_balance', '可用资金'],
  ['ext_fetch_balance', '可取资金'],
] as const;
