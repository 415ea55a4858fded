import {
  PBDicts as F,
  formatMoneyDefault,
  type ListDescription,
  numberOf,
  storeEvent,
  type TradeRow,
  textOf,
  volumeOf,
} from '@ob/trade';
import { ListPanel, ListTabs, newList, PriceLevels } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo, useState } from 'react';
import { priceDecimals } from '../../data/common/price-decimals';
import { tradeCacheStore } from '../../data/page/trade-data';
import { todayMatches } from '../../lists/common/today-matches';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheSource, matchesHost } from '../../lists/page/list-host';
import { levels } from '../../rules/common/order-quote';
import { InstrExecForm, mayChange } from '../common/exec-form';
import { execFieldsOf } from '../common/exec-types';
import { ExecForm } from './exec-form';
import { useQuote } from './instr-detail';
import { ordersOf } from './instr-popup';

/** One instruction in a dealer's hands: his terms, the market, and what has become of it. */
export const ExecDesk = observer(function ExecDesk({ row, isWaiting }: { row: TradeRow; isWaiting: boolean }) {
  const [form] = useState(() => new InstrExecForm());
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const { quote, fault } = useQuote(market, stkcode);
  const decimals = priceDecimals(tradeCacheStore, market, stkcode) ?? 2;
  const { price: caption, isRate } = execFieldsOf(row);
  // the bond's price is no rate for who lends it
  const canTake = isWaiting && mayChange(row) && caption && !isRate;
  const levelOf = (side: 'buy' | 'sale') => (at: (typeof levels)[number]) => {
    const price = numberOf(quote?.[`${side}price${at}`]) || 0;
    const size = numberOf(quote?.[`${side}volume${at}`]) || 0;
    const texts = [price ? formatMoneyDefault(price, decimals) : '-', size ? volumeOf(size).display : '-'] as const;
    return { price, size, texts };
  };
  return (
    <>
      <ExecForm {...{ form, row, quote, isWaiting }} />
      <section className="exec-book" aria-label="五档行情">
        <p>{fault || (quote?.isOld && '行情已停止更新') || `均价 ${numberOf(quote?.avgprice) || '-'}`}</p>
        <PriceLevels
          buy={levels.map(levelOf('buy'))}
          sale={levels.map(levelOf('sale'))}
          close={numberOf(quote?.closeprice) || 0}
          onClick={(_row, { price }) => price && canTake && form.setInstrValue(F.FN_INSTRPRICE, String(price))}
        />
      </section>
      <Records kid={textOf(row[F.FN_KID])} />
    </>
  );
});

const matchesOf = (kid: string): ListDescription => {
  const all = () => new Map(tradeCacheStore.getMatchByInstrkid(kid).map((one) => [textOf(one[F.FN_KID]), one]));
  return {
    ...todayMatches(matchesHost(cacheSource(all, storeEvent.CalcMatchChange))),
    name: 'match.query.instrExecQry',
    accepts: (row) => textOf(row[F.FN_INSTRKID]) === kid,
    filters: [],
    empty: '该指令还没有成交',
  };
};

/** What of it was ordered and matched. */
function Records({ kid }: { kid: string }) {
  const [tab, setTab] = useState('order');
  const pages = useMemo(() => {
    const make = (list: ListDescription) => newList(list, createCatalog({ tabIndex: 'instrExecQry' }));
    return { order: make({ ...ordersOf([kid]), name: 'order.query.instrExecQry' }), match: make(matchesOf(kid)) };
  }, [kid]);
  useEffect(
    () => () => {
      for (const page of Object.values(pages)) page.dispose();
    },
    [pages],
  );
  return (
    <section className="exec-records">
      <ListTabs
        label="该指令的记录"
        value={tab}
        onChange={setTab}
        tabs={[
          { id: 'order', label: '委托', content: (toolbar) => <ListPanel page={pages.order} toolbar={toolbar} /> },
          { id: 'match', label: '成交', content: (toolbar) => <ListPanel page={pages.match} toolbar={toolbar} /> },
        ]}
      />
    </section>
  );
}
