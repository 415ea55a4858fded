/*
 * Lists the terms on which an issuer takes or gives back the fund chosen in an order form. An ETF
 * is described from the basket way chosen in the order, a LOF from the issuers' records, and both
 * are reduced to the same title and value pairs for one list. Nothing is drawn for other
 * businesses, without a stock or while no facts are known.
 */
import {
  Dict,
  div,
  FundTradeStateCn,
  formatMoneyDefault,
  formatPercent,
  formatQty,
  fundDicts,
  getETFIOPV,
  numberOf,
  PBDicts,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { classes } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';
import { hasBasket, issuersOf, wayOf } from '../common/fund-issue';
import type { OrderModel } from '../common/order-model';
import { nameIn } from './fund-issuers';
import './star-details.css';

/**
 * The title also serves as key in the list, so it must be unique among the facts of one fund.
 */
type Fact = readonly [title: string, value: string, colour?: string];

/** On what terms the form's fund can be had from its issuer. */
export const FundFacts = observer(function FundFacts({ order }: { order: OrderModel }) {
  if (!order.business.isRequest || !order.stock) return null;
  const way = wayOf(order);
  // Asked only if the order has no basket, so an ETF whose way isn't known yet is not looked up as
  // a LOF.
  const lof = hasBasket(order) ? undefined : issuersOf(order)?.lof(order.stock);
  const facts = way ? factsOfEtf(order, way) : lof ? factsOfLof(lof) : [];
  if (!facts.length) return null;
  return (
    <section className="star-details fund-facts" aria-label="申赎信息">
      <dl>
        {facts.map(([title, value, colour]) => (
          <div key={title}>
            <dt>{title}</dt>
            <dd className={classes(colour)}>{value || '-'}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
});

function factsOfEtf(order: OrderModel, way: TradeRow): Fact[] {
  const { market, stkcode } = order.stock!;
  const state = (FundTradeStateCn as Readonly<Record<string, { text: string; color: string }>>)[
    textOf(way['tradestate'])
  ];
  const worth = getETFIOPV(tradeCacheStore, market, stkcode, way[PBDicts.ETFChannelType]);
  const last = numberOf(order.quote?.lastprice) || 0;
  // A value of 0 counts as unknown: it becomes empty text, which the list shows as a dash.
  const price = (value: unknown) => (numberOf(value) ? formatMoneyDefault(value, 4) : '');
  // The premium needs both a reference value and a last price, or it would divide by 0 or show a
  // fund without quotes as a full discount. With 1.05 last and a worth of 1, the ratio is 0.05, or
  // 5%.
  return [
    ['申赎状态', state?.text ?? '', state?.color],
    ['参考净值', price(worth)],
    ['昨日净值', price(way['nav'])],
    ['溢价率', worth && last ? formatPercent(div(sub(last, worth), worth), 2) : ''],
    ['最小单位', formatQty(way['tradeunit'])],
    ['现金替代上限', formatPercent(numberOf(way['maxcashratio']) || 0, 0)],
    ['申购上限', formatQty(way['creationlimit'])],
    ['赎回上限', formatQty(way['redemptionlimit'])],
    [
      '成分股',
      `${(Dict.ETFType as Readonly<Record<string, string>>)[textOf(way['etftype'])] ?? ''} ${textOf(way['totalrecordnum'])}只`,
    ],
  ];
}

function factsOfLof(fund: TradeRow): Fact[] {
  // Only the code '0' counts as guaranteed settlement; any other value reads as not guaranteed.
  return [
    ['基金状态', nameIn(fundDicts.lofStates, fund['ofcodestatus'])],
    ['交收方式', textOf(fund['unassureflag']) === '0' ? '担保交收' : '非担保交收'],
    ['最低申购金额', formatQty(fund['minamountbyinst'])],
    ['最低赎回份额', formatQty(fund['minredemptionvol'])],
  ];
}
