/*
 * Renders the desk beside the instruction list, either for one instruction or for a whole basket
 * or hedge leg. A single one gets an editable form plus five price levels, and a click on a level
 * writes its price into that form. A basket has no form: its sums are worked out from its rows on
 * each render, and both buttons answer for the rows together. Below either desk stand the orders
 * and matches, found by the keys of the instructions and held in lists that this code makes and
 * disposes of itself.
 */
import {
  ApproveResult,
  add,
  areInDollars,
  PBDicts as F,
  formatMoneyDefault,
  formatQty,
  instrGroupValues,
  isHedge,
  type ListDescription,
  levels,
  marketType,
  numberOf,
  priceDecimals,
  storeEvent,
  type TradeRow,
  textOf,
  volumeOf,
} from '@ob/trade';
import { Button, ListPanel, ListTabs, newList, PriceLevels } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useMemo, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useBasket } from '../../data/page/use-instructions';
import { todayMatches } from '../../lists/common/today-matches';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheSource, matchesHost, rowHost } from '../../lists/page/list-host';
import type { Answer } from '../common/approve';
import { InstrExecForm, mayChange } from '../common/exec-form';
import { execFieldsOf } from '../common/exec-types';
import { askedOfWhole } from '../common/what-is-asked';
import { answerWithConfirm } from './approve-instructions';
import { ExecForm } from './exec-form';
import { useQuote } from './instr-detail';
import { ordersOf } from './instr-popup';

type ExecDeskProps = Pick<ComponentProps<typeof ExecForm>, 'row' | 'inHand' | 'isWaiting'>;

/** One instruction in a dealer's hands: his terms, the market, and what has become of it. */
export const ExecDesk = observer(function ExecDesk({ row, inHand, isWaiting }: ExecDeskProps) {
  // Made once per mount. The page keys this component by the instruction's key, so another
  // instruction mounts a new desk and what was typed for the last one does not carry over.
  const [form] = useState(() => new InstrExecForm());
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const { quote, fault } = useQuote(market, stkcode);
  const decimals = priceDecimals(tradeCacheStore, market, stkcode) ?? 2;
  const { price: caption, isRate } = execFieldsOf(row);
  // the bond's price is no rate for who lends it
  const canTake = isWaiting && mayChange(row) && caption && !isRate;
  // Takes the side first and the level second, so that the result can be handed straight to
  // `levels.map`. For side 'buy' and level 1 it reads `buyprice1` and `buyvolume1`. A missing,
  // zero or unreadable figure becomes 0 with the text '-', and a click on a price of 0 does
  // nothing.
  const levelOf = (side: 'buy' | 'sale') => (at: (typeof levels)[number]) => {
    const price = numberOf(quote?.[`${side}price${at}`]) || 0;
    const size = numberOf(quote?.[`${side}volume${at}`]) || 0;
    const texts = [price ? formatMoneyDefault(price, decimals) : '-', size ? volumeOf(size).display : '-'] as const;
    return { price, size, texts };
  };
  return (
    <>
      <ExecForm {...{ form, row, inHand, quote, isWaiting }} />
      <section className="exec-book" aria-label="五档行情">
        <p>{fault || (quote?.isOld && '行情已停止更新') || `均价 ${numberOf(quote?.avgprice) || '-'}`}</p>
        <PriceLevels
          of={`${market}:${stkcode}`}
          buy={levels.map(levelOf('buy'))}
          sale={levels.map(levelOf('sale'))}
          close={numberOf(quote?.closeprice) || 0}
          onClick={(_row, { price }) => price && canTake && form.setInstrValue(F.FN_INSTRPRICE, String(price))}
        />
      </section>
      <Records kids={[textOf(row[F.FN_KID])]} />
    </>
  );
});

/**
 * Built once for the module, as it depends on the row host and not on a basket.
 */
const groupValues = instrGroupValues(rowHost);

/** A basket, or one leg of a hedge: each security at the price of its instruction, and all of them together. */
export const BasketDesk = observer(function BasketDesk({
  id,
  isWaiting,
}: {
  /** Of the instruction. */
  id: string;
  isWaiting(row: TradeRow): boolean;
}) {
  const rows = useBasket(id);
  // The basket may have no rows; the empty record lets the title and the hedge test below still
  // run.
  const [first = {}] = rows;
  // One waiting row is enough to keep both buttons open.
  const isOpen = rows.some(isWaiting);
  const whole = isHedge(first) ? '期现单' : '组合指令';
  // Missing or unreadable figures count as 0, so one incomplete row does not turn the sum into
  // NaN.
  const sumOf = (field: string) => add(0, ...rows.map((row) => numberOf(row[field]) || 0));
  // as its row in the list has it: dollars and yuan have no sum of their own
  const amount = groupValues(rows, { [F.FN_INSTRAMT]: sumOf(F.FN_INSTRAMT) })[F.FN_INSTRAMT];
  // Hands over all rows of the basket, also those that no longer wait. The last argument is the
  // one that exec-page passes as `isAsked`.
  const answer = (wanted: Answer) => void answerWithConfirm(rows, wanted, true);
  const facts = [
    ['证券', `${rows.length} 只`],
    ['已委托 / 指令数量', `${formatQty(sumOf(F.FN_ORDERQTY))} / ${formatQty(sumOf(F.FN_INSTRQTY))}`],
    ['指令金额', amount === '' ? '--' : `${formatMoneyDefault(amount, 2)}${areInDollars(rows) ? ' HKD' : ''}`],
  ] as const;
  return (
    <>
      <section className="exec-form" aria-label="指令执行">
        <h3>
          {whole} {textOf(first[F.FN_INSTRSNO])}
        </h3>
        <dl>
          {facts.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        <p>
          {isHedge(first)
            ? '现货与期货按期现单的条件一起执行。'
            : '各证券按其指令价格执行。选中其中一只，可单独定价、分批执行。'}
        </p>
        <footer>
          <Button kind="main" disabled={!isOpen} onClick={() => answer(ApproveResult.PASS)}>
            {askedOfWhole(rows.find(isWaiting) ?? first, whole)}
          </Button>
          <Button disabled={!isOpen} onClick={() => answer(ApproveResult.REJECT)}>
            拒绝
          </Button>
        </footer>
      </section>
      <Index />
      <Records kids={rows.map((row) => textOf(row[F.FN_KID]))} />
    </>
  );
});

/**
 * The market belongs to the key: in Shenzhen the same code is a stock, not an index.
 */
const INDEX = { market: marketType.sh, stkcode: '000001', name: '上证指数' } as const;

/** What the market as a whole does meanwhile. */
function Index() {
  const { quote, fault } = useQuote(INDEX.market, INDEX.stkcode);
  const last = numberOf(quote?.lastprice) || 0;
  return (
    <section className="exec-book" aria-label={INDEX.name}>
      <p>{INDEX.name}</p>
      <p>{fault || (last ? formatMoneyDefault(last, 2) : '-')}</p>
      {quote?.isOld && <p>行情已停止更新</p>}
    </section>
  );
}

/**
 * Reads matches instruction by instruction and keys them by their own key, so a match that turns
 * up twice is listed once. The properties after the spread replace those of the general list of
 * today's matches.
 */
const matchesOf = (kids: readonly string[]): ListDescription => {
  const own = new Set(kids);
  const ofAll = () => kids.flatMap((kid) => tradeCacheStore.getMatchByInstrkid(kid));
  const all = () => new Map(ofAll().map((one) => [textOf(one[F.FN_KID]), one]));
  return {
    ...todayMatches(matchesHost(cacheSource(all, storeEvent.MatchChange))),
    name: 'match.query.instrExecQry',
    // Holds any row put to the list to the same instructions that `all` reads.
    accepts: (row) => own.has(textOf(row[F.FN_INSTRKID])),
    filters: [],
    empty: '该指令还没有成交',
  };
};

/** What of it was ordered and matched. */
function Records({ kids }: { kids: readonly string[] }) {
  // `kids` is a new array on each render, so the joined text serves as the dependency; with the
  // array itself both lists would be rebuilt every time. Keys 'a' and 'b' give 'a,b', which splits
  // back into two and selects the '.basket' name. No keys give '', which splits into one empty
  // entry and keeps the plain name. A key must hold no comma.
  const key = kids.join();
  const [tab, setTab] = useState('order');
  const pages = useMemo(() => {
    const make = (list: ListDescription) => newList(list, createCatalog({ tabIndex: 'instrExecQry' }));
    const known = key.split(',');
    const name = `order.query.instrExecQry${known.length > 1 ? '.basket' : ''}`;
    return { order: make({ ...ordersOf(known), name }), match: make(matchesOf(known)) };
  }, [key]);
  // These lists are not kept in `listPages` as those of the page are, so they are disposed of when
  // the keys change or the desk goes away.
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
