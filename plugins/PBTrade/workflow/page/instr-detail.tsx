/*
 * Draws one instruction with its account's money, its holding and the latest price, so that it can
 * be read before it is answered. The row handed in gives the key and serves as a fallback; what is
 * drawn comes from the store. Changes of the instruction, of the account's records and of the
 * quote each cause a new drawing by a hook of their own. Where `inHand` is given, a footer tells
 * it the drawn row after every render and asks it about the time of a press before the answer goes
 * on to answerWithConfirm.
 */
import type { CachedQuote } from '@ob/trade';
import {
  ApproveResult,
  amountOfInstr,
  areInDollars,
  balanceForBuying,
  decimalsOfPrice,
  PBDicts as F,
  formatMoneyDefault,
  formatPercent,
  formatQty,
  instrColor,
  instrFacts,
  instrValues,
  isHedge,
  isMultiPledgedBond,
  nameOfBalance,
  numberOf,
  PriceMode,
  priceDecimals,
  quantityOfInstr,
  storeEvent,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { Button, formatWithDatatype } from '@ob/ui';
import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { useInstructions } from '../../data/page/use-instructions';
import { rowHost } from '../../lists/page/list-host';
import { pledgeKindOf } from '../../query-panels/common/multi-pledged';
import { showPledgedBonds } from '../../query-panels/page/multi-pledged';
import { heldText } from '../../rules/common/holdings';
import { ChosenWords } from '../../universal/page/chosen-words';
import { detailColumns } from '../common/approval-columns';
import { approvalKindOf } from '../common/approval-kinds';
import { kindLook } from '../common/approval-lists';
import type { Answer } from '../common/approve';
import { execFieldsOf } from '../common/exec-types';
import type { InHand } from '../common/in-sight';
import { askedText } from '../common/what-is-asked';
import { answerWithConfirm, passCaption } from './approve-instructions';
import { ExchangedBonds } from './exchanged-bonds';
import { FlowLog } from './flow-log';
import './instr-detail.css';

const values = instrValues(rowHost);
/**
 * A value function has the first word on a field. The raw field is taken only where there is no
 * such function or it gives null or undefined; an empty text from it stays empty.
 */
const textIn = (field: string, row: TradeRow) => textOf(values[field]?.(row) ?? row[field]);

/**
 * The kind of approval decides which columns are told. A fact without a value becomes '--', so its
 * line stays in place.
 */
function ofBusiness(row: TradeRow): [label: string, value: string][] {
  const kind = approvalKindOf(row);
  const list = { values, ...kindLook(rowHost, kind), columns: detailColumns(kind) };
  const facts = instrFacts(list, [row], rowHost, formatWithDatatype);
  return facts.map(({ label, value }) => [label, value || '--']);
}

/**
 * The field named here picks the amount in moneyFor and also its label in the facts, so the two
 * can't drift apart. An account that the store doesn't have gets FN_T1INSASSETAVL.
 */
function balanceFor({ projectid, market }: TradeRow): string {
  const account = tradeCacheStore.asset(projectid);
  return account ? balanceForBuying(account, textOf(market)) : F.FN_T1INSASSETAVL;
}

/** What was told of the instruction's account, and nothing where its records aren't there yet. */
function moneyFor(row: TradeRow): string {
  const money = tradeCacheStore.asset(row[F.FN_PROJECTID])?.detail?.[balanceFor(row)];
  // An empty text or lacking records give '--' and no amount, as a figure would read as what the
  // account really has.
  const isKnown = textOf(money) !== '' && !tradeCacheStore.lacksRecords(row[F.FN_PROJECTID]);
  return isKnown ? formatMoneyDefault(numberOf(money), 2) : '--';
}

/**
 * The test for lacking records has to come first: a holding that isn't loaded yet must not be told
 * as none.
 */
function heldOf({ projectid, market, stkcode }: TradeRow): string {
  if (tradeCacheStore.lacksRecords(projectid)) return '--';
  return heldText(tradeCacheStore, { projectid, market: textOf(market), stkcode: textOf(stkcode) });
}

/**
 * Both useSyncExternalStore calls share this. It stands outside the component so that it stays the
 * same function and React doesn't subscribe anew at each render. The snapshots are strings,
 * compared by value, so an event that leaves the text as it was draws nothing.
 */
function followAccounts(changed: () => void): () => void {
  const events = [storeEvent.FundProjectCombChange, storeEvent.StkholdChange, storeEvent.LoadingProgress];
  const listening = [
    ...events.map((event) => tradeCacheStore.on(event, changed)),
    tradeCacheStore.onOwnRecords(changed),
  ];
  return () => {
    for (const one of listening) one.dispose();
  };
}

/** What has to be known of one instruction before it is answered. `inHand`: where it can be, here. */
export function InstrDetail({ row: given, inHand }: { row: TradeRow; inHand?: InHand | undefined }) {
  const kid = textOf(given[F.FN_KID]);
  // drawn anew when its manager changes it or wants it back, also where no price moves
  useInstructions([kid]);
  // The row handed in may have aged since the parent drew it, so it is used only where the store
  // has none for the key.
  const row = tradeCacheStore.getInstr(kid) ?? given;
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const { quote, fault } = useQuote(market, stkcode);
  const money = useSyncExternalStore(followAccounts, () => moneyFor(row));
  const held = useSyncExternalStore(followAccounts, () => heldOf(row));
  const price = numberOf(row[F.FN_INSTRPRICE]);
  const decimals = priceDecimals(tradeCacheStore, market, stkcode);
  const { isRate } = execFieldsOf(row);
  // Without known decimals the number is written as it is, since rounding to a guess could show
  // another price.
  const written = (value: number) =>
    decimals === undefined ? String(value) : toFixed(value, decimalsOfPrice(value, decimals));
  // a pledge has no price, and who subscribes for an amount no quantity
  const unpriced = textOf(row[F.FN_PRICEMODE]) === PriceMode.MARKET_PRICE ? '市价' : '';
  // A price of zero counts as none: 市价 is said for a market price, nothing for the rest. What is
  // empty is dropped when price and quantity are joined, so no lone × is left over.
  const priced = price ? (isRate ? formatPercent(price, 3) : written(price)) : unpriced;
  const quantity = quantityOfInstr(row);
  // Labels are the React keys of the lines, so no two facts may share one, those from ofBusiness
  // included. For 最新价 a known price stays visible and is marked when it is old or a fault came
  // after it; a fault without a price is shown in its own words, and '--' means that neither has
  // come.
  const facts: readonly (readonly [string, string, string?])[] = [
    ['产品/账户', textIn(F.FN_FUNDNAME_PROJECTNAME, row)],
    ['价格类型', [textIn(F.FN_EX_PRICEMODE_S, row), textIn(F.FN_EX_PRICETYPE_S, row)].filter(Boolean).join(' ')],
    [
      '最新价',
      quote?.lastprice ? `${written(quote.lastprice)}${quote.isOld || fault ? '（非最新）' : ''}` : fault || '--',
    ],
    [nameOfBalance(balanceFor(row)), money],
    ['现有持仓', held],
    [
      '已委托 / 已成交',
      `${formatQty(numberOf(row[F.FN_ORDERQTY]) || 0)} / ${formatQty(numberOf(row[F.FN_MATCHQTY]) || 0)}`,
    ],
    ...ofBusiness(row),
    ['投资备注', textOf(row[F.FN_INVESTSTRATEGY]) || '--'],
  ];
  return (
    <section className="instr-detail" aria-label="指令详情">
      <header>
        <b>指令详情</b>
        <span>{textOf(row[F.FN_INSTRSNO])}</span>
        <span className={instrColor(F.FN_EX_INSTRSTATUS_S, row)}>{textIn(F.FN_EX_INSTRSTATUS_S, row)}</span>
      </header>
      <div>
        <span className={instrColor(F.FN_BSFLAG_S, row)}>{askedText(row)}</span>
        <span className="name">
          {textIn(F.FN_STKNAME, row)} {stkcode}
        </span>
        <p className="sum">
          {formatMoneyDefault(amountOfInstr(row), 2)}
          {areInDollars([row]) && ' HKD'}
        </p>
        <ChosenWords instr={row} of={['price', 'instrqty']}>
          {[priced, quantity && formatQty(quantity)].filter(Boolean).join(' × ')}
        </ChosenWords>
      </div>
      <dl>
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {pledgeKindOf(row) !== undefined && (
        <div>
          <Button size="s" onClick={() => void showPledgedBonds(row, pledgeKindOf(row))}>
            质押库
          </Button>
        </div>
      )}
      <ExchangedBonds instr={row} />
      <div>
        <h3>流程</h3>
        <FlowLog row={row} />
      </div>
      {inHand && <OneOnly {...{ row, inHand }} />}
    </section>
  );
}

/** Answers this instruction alone, or the hedge it belongs to. */
function OneOnly({ row, inHand }: { row: TradeRow; inHand: InHand }) {
  // Runs after every render, so the row held for the next press is the one last drawn.
  useLayoutEffect(() => inHand.take(row));
  // The time stamp of the press itself is handed on and not the time at which this runs, because a
  // redraw may fall between the two.
  const answer = (wanted: Answer) => (press: { timeStamp: number }) =>
    void answerWithConfirm([row], wanted, inHand.isNew(press.timeStamp));
  return (
    <footer>
      <span>{isHedge(row) ? '整个期现单' : '仅本条'}</span>
      <Button size="s" onClick={answer(ApproveResult.PASS)}>
        {passCaption([row])}
      </Button>
      <Button size="s" onClick={answer(ApproveResult.REJECT)}>
        拒绝
      </Button>
    </footer>
  );
}

/**
 * Follows the price of one security and gives a result only for that one. After a change from
 * '1:600066' to '1:600000' the state still holds the former quote until something new arrives; the
 * comparison of `of` at the end gives undefined meanwhile, so no price stands under the wrong
 * name.
 */
export function useQuote(market: string, stkcode: string): { quote: CachedQuote | undefined; fault: string } {
  const [known, setKnown] = useState<{ of: string; quote?: CachedQuote; fault: string }>({ of: '', fault: '' });
  const of = `${market}:${stkcode}`;
  useEffect(() => {
    // several bonds have no price together
    if (!stkcode || isMultiPledgedBond(stkcode)) return;
    // A quote clears an earlier fault. A fault keeps the last quote of the same security, which
    // can then be shown as not the latest, but drops one that belongs to another.
    const watch = quoteWatch.follow(
      { market, stkcode },
      (quote) => setKnown({ of, quote, fault: '' }),
      (fault) => setKnown((before) => ({ ...(before.of === of ? before : { of }), fault })),
    );
    return () => watch.dispose();
  }, [of, market, stkcode]);
  return known.of === of ? { quote: known.quote, fault: known.fault } : { quote: undefined, fault: '' };
}
