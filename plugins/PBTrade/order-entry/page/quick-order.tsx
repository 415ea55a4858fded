import { CacheStore, Panel, User } from '@ob/renderer';
import { accountBusiFlag, isHKMarket, marketToOutMarket, opTypeConst, raceTimeout, type Stock } from '@ob/trade';
import { Empty, Loader } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { sendOrder } from '../../confirm-popups/page/send-order';
import { hkPriceSteps } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { RowOutcome, SendOrder } from '../common/contracts';
import type { OrderTab } from '../common/order-tabs';
import { fillIn, type QuickChoice, quickTab } from '../common/quick-orders';
import { OrderDesk, type OrderPageParts, orderStores } from './order-page';
import './quick-order.css';

export interface QuickOrderProps {
  /** As the quote service names it: "sh" … */
  market: string;
  code: string;
  /** At which it is ordered, as it was read where it was clicked. None: the form's own. */
  price?: string;
  /** The price is that of a place in a chart: the nearest one that the exchange takes is meant. */
  isOfChart?: boolean;
  /** `opTypeConst`; bought unless given. */
  opType?: string;
  /** For credit accounts, else for those for shares. */
  isOnCredit?: boolean;
  /** Without: as long as it is there. */
  isShown?: boolean;
  /** All of it is with the firm. Functions are asked for once. */
  onSent?(): void;
  /** An order is on its way: what the form stands in has to stay until it is known what became of it. */
  onSending?(isSending: boolean): void;
}

const outMarketOf = (market: string) => marketToOutMarket[market as keyof typeof marketToOutMarket] ?? market;

/** So long a form waits for Hong Kong's steps of prices. */
const STEPS = 2000;

/** The order form for one security, with its book and the accounts that it can be ordered for. */
export function QuickOrder(props: QuickOrderProps) {
  const { market, code, isOfChart } = props;
  const [stock, setStock] = useState<Stock | null>();
  useEffect(() => {
    let isLeft = false;
    const own = outMarketOf(market);
    const find = async () => {
      const [found] = await CacheStore.getStocksAsync([{ market: own, stkcode: code }]);
      if (found && isOfChart && isHKMarket(own)) await raceTimeout(hkPriceSteps.load(), STEPS);
      return found ?? null;
    };
    find().then(
      (found) => isLeft || setStock(found),
      () => isLeft || setStock(null),
    );
    return () => {
      isLeft = true;
    };
  }, [market, code, isOfChart]);
  if (stock === undefined) return <Loader tip="加载中..." />;
  if (!stock) return <Empty title={`没有 ${code} 的证券信息`} hint="可能未能加载，请稍后重试。" />;
  const { opType = opTypeConst.Buy, price = '' } = props;
  const step = isOfChart && (hkPriceSteps.of(stock.market, stock.stkcode, price) || stock.priceunit);
  const choice = { stock, opType, price, ...(step && { step }) };
  const tab = quickTab(orderRulesRegistry.bond, choice, props.isOnCredit ?? false);
  if (!tab) return <Empty title={`${code} 不能在此下单`} hint="没有适用于该证券的下单业务。" />;
  if (!(tab.menuid in User.PB_USERMENU)) {
    return <Empty title="您没有此证券的下单权限" hint="请联系您的客户经理开通。" />;
  }
  return <QuickDesk {...{ ...props, choice, tab }} />;
}

const QuickDesk = observer(function QuickDesk(props: QuickOrderProps & { choice: QuickChoice; tab: OrderTab }) {
  const [{ parts, stores, order }] = useState(() => deskOf(props));
  const { isShown = true, onSending } = props;
  const { isSubmitting } = order.form;
  useEffect(() => onSending?.(isSubmitting), [isSubmitting, onSending]);
  useEffect(() => {
    // the code stands already
    order.form.focus('num');
    return () => {
      stores.tabs.dispose();
      stores.accountsOf().dispose();
    };
  }, [order, stores]);
  /** The dialog around it would take this key, and has no button for it. */
  const press = (event: KeyboardEvent) => {
    const { key, target, repeat, nativeEvent } = event;
    const isMeant = target instanceof HTMLInputElement && target.form?.name === order.business.type;
    if (key !== 'Enter' || !isMeant || event.defaultPrevented || nativeEvent.isComposing) return;
    event.preventDefault();
    if (!repeat) void order.form.submit();
  };
  return (
    <Panel className="quick-order" onKeyDown={press}>
      <OrderDesk {...{ parts, stores, isShown }} />
    </Panel>
  );
});

function deskOf({ choice, tab, isOnCredit, onSent }: QuickOrderProps & { choice: QuickChoice; tab: OrderTab }) {
  const send: SendOrder = async (request, about) => {
    const outcomes = await sendOrder(request, about);
    const count = (wanted: RowOutcome['state']) => outcomes.filter(({ state }) => state === wanted).length;
    if (count('done') && !count('refused') && !count('unknown')) onSent?.();
    return outcomes;
  };
  const parts: OrderPageParts = {
    catalog: isOnCredit ? 'quickCredit' : 'quickOrder',
    tabs: [tab],
    serving: [isOnCredit ? accountBusiFlag.credit : accountBusiFlag.stock],
    noAlgorithms: true,
    hostOf: () => ({ send }),
  };
  const stores = orderStores(parts);
  const order = stores.tabs.order!;
  fillIn(order, choice);
  return { parts, stores, order };
}
