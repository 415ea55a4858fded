/*
 * Puts the debts found in the trade cache, of several accounts together, into one repayment popup,
 * either loans or borrowed securities. `repay` builds the rows of a kind and gives the popup a
 * `PushedDebtsBar`. While mounted, that bar follows cache events and rewrites what is owed; for
 * securities it also asks the counters what can be returned and what must be. Both ways end in
 * `confirmation.learn`, keyed by `kid`, so a debt has to keep its `kid` when the rows are built
 * anew.
 */
import {
  CashType,
  captionText,
  Dict,
  PBDicts as F,
  getPrivateContractInfo,
  Limiter,
  numberOf,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { Button, ShowMessageBox, toast } from '@ob/ui';
import { useEffect } from 'react';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import { type PopupConfig, withColumns } from '../../confirm-popups/common/popup-config';
import { Config } from '../../confirm-popups/page/config';
import { dueOf } from '../../data/common/credit-counters';
import { recordsNote } from '../../data/page/records-note';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { borrowedOf, type DebtHost, loansOf, moneyToRepay, quantitiesFor, repaymentsFor } from '../common/pushed-debts';
import { askToRepay, cash, fillQuantities, gapOf, mostOf, type RepaymentKind, securities } from './ask-repayment';
import { ReturnFilterBar } from './return-filter-bar';

// Debts that the firm pushes, of all accounts at once. They go on following the pushes while the question is open.

const host: DebtHost = {
  // These read the cache at each call, so rows built later from the same host reflect the pushes
  // that came in between.
  contracts: () => tradeCacheStore.getCreditContract().values(),
  account: (projectid) => tradeCacheStore.asset(projectid),
  money: ({ detail }) => moneyToRepay(detail),
};

const heldOf = ({ projectid, market, stkcode }: TradeRow) =>
  numberOf(tradeCacheStore.holding(projectid, textOf(market), textOf(stkcode))?.[F.FN_T0STKAVL]) || 0;

interface Kind extends RepaymentKind {
  readonly config: PopupConfig;
  /**
   * Called without `wanted` it covers all accounts; `follow` relies on this to find its rows
   * again.
   */
  rows(wanted?: readonly TradeRow[]): TradeRow[];
}

const { marginTradeReFundHts, marginTradeReStockHts } = Config.pageConf;
const position = { title: F.FN_CASH_TYPE, label: '合约头寸', width: 76 } as const;

const loans: Kind = { ...cash, config: marginTradeReFundHts, rows: (wanted) => loansOf(host, wanted) };
/**
 * Adds the cash type as fifth column. `toSpliced` makes a new array and leaves the shared one
 * alone, which matters because the popup for counter debts uses the same config.
 */
const borrowed: Kind = {
  ...securities,
  rows: (wanted) => borrowedOf(host, wanted),
  config: {
    ...withColumns(marginTradeReStockHts, (columns) => columns.toSpliced(4, 0, position)),
    dataForRow: (row, index, cache) => ({
      ...marginTradeReStockHts.dataForRow!(row, index, cache),
      [F.FN_CASH_TYPE]: captionText(Dict.cashType, row['cash_type']),
    }),
    // The added column is dealt with first; all others keep the class of the base config, or none
    // where it gives none.
    cssClassForCell: (field, view) =>
      field === F.FN_CASH_TYPE ? 'text-left' : (marginTradeReStockHts.cssClassForCell?.(field, view) ?? ''),
  },
};

/** Of the accounts of the given contracts, or of all without any. */
export const repayPushedLoans = (contracts: readonly TradeRow[]) => repay(loans, contracts);
export const returnPushedSecurities = (contracts: readonly TradeRow[]) => repay(borrowed, contracts);

async function repay(kind: Kind, contracts: readonly TradeRow[]): Promise<void> {
  const rows = kind.rows(contracts);
  const what = kind.isReturn ? '需要归还的证券' : '未还的融资负债';
  // The message speaks of the chosen contracts if some were ticked, and of the credit accounts if
  // the call came with none.
  if (!rows.length) return void ShowMessageBox('提示', `${contracts.length ? '所选合约' : '信用账户'}没有${what}`);
  await askToRepay({
    ...{ kind, config: kind.config, rows, tips: recordsNote(rows.map(({ projectid }) => projectid)) },
    bar: (confirmation) => <PushedDebtsBar {...{ kind, confirmation }} />,
  });
}

const AT_ONCE = 5;

/** What only the counters know: how much can be given back, and how much of it must be. */
async function askCounters(confirmation: Confirmation, isOpen: () => boolean): Promise<void> {
  // Both sorts of question share this limiter. Twelve rows on three accounts make 15 questions,
  // which together keep to the one limit of five.
  const questions = new Limiter(AT_ONCE);
  const rows = confirmation.lines.map(({ row }) => row);
  // Answers that arrive after the popup has closed are dropped.
  const learn = (news: readonly (readonly [TradeRow, TradeRow])[]) =>
    isOpen() && confirmation.learn(new Map(news.map(([{ kid }, values]) => [textOf(kid), values])));
  // A set, so ten rows that fail in the same way give one warning instead of ten.
  const failed = new Set<string>();
  const available = rows.map((row) =>
    questions.queue(async () => {
      // Checked when the question's turn comes, so closing the popup spares the counters those
      // still in the queue.
      if (!isOpen()) return;
      const [account, stkcode, market] = [tradeCacheStore.asset(row['projectid'])!, row['stkcode'], row['market']];
      const cashType = textOf(row['cash_type']);
      const answer = await tradeRequestService.queryEnableAmount(account, textOf(stkcode), textOf(market), cashType);
      const told = answer?.[F.FN_UNREPAID_CONTRACT_QTY];
      if (told === undefined || told === '') failed.add('可还数量未能查询，按持仓可用数量显示');
      // Only a missing or empty answer falls back on the holding; a told 0 stays 0. Either way
      // `stkholdqty` gets a number, which `fill` in the bar waits for.
      learn([[row, { stkholdqty: told === undefined || told === '' ? heldOf(row) : numberOf(told) }]]);
    }),
  );
  // Gaps are told per account, so rows that share one lead to a single question.
  const accounts = [...new Set(rows.map(({ projectid }) => projectid))].map((id) => tradeCacheStore.asset(id));
  const gaps = accounts.map((asset) =>
    questions.queue(async () => {
      if (!isOpen() || !asset) return;
      const { rows: found, error } = await getPrivateContractInfo(ask, { asset });
      if (error) failed.add('专项到期和缺口数量未能查询');
      // Gaps are matched only to the account's rows on private cash; its other rows learn nothing
      // here.
      const own = rows.filter(
        (row) => row['projectid'] === asset.projectid && row['cash_type'] === CashType.PRIVATE_CASH,
      );
      learn(own.map((row) => [row, dueOf(row, found)]));
    }),
  );
  await Promise.all([...available, ...gaps]);
  for (const content of isOpen() ? failed : []) toast({ type: 'warning', content });
}

const { CalcCreditContractChange, CalcFundProjectCombChange } = storeEvent;
const PAUSE = 250;

/** What others pay back meanwhile is owed no more. */
function follow(kind: Kind, confirmation: Confirmation): () => void {
  // The lines are fixed when following begins. Debts that appear later are not added to the
  // question.
  const given = confirmation.lines.map(({ row }) => row);
  const update = throttle(
    () => {
      const now = new Map(kind.rows().map((row) => [row['kid'], row]));
      const news = given.map(({ kid }): [string, TradeRow] => {
        // A debt that is gone from the cache has no entry in `now`, so the empty object makes each
        // amount 0 and the line owes nothing.
        const {
          amt = 0,
          fin_enrepaid_balance = 0,
          max_repay_amount = 0,
          unrepaid_contract_qty = 0,
        } = now.get(kid) ?? {};
        // Names only what is owed for this kind, so `stkholdqty`, learnt from the counters, is not
        // part of the news.
        const owed = kind.isReturn ? { unrepaid_contract_qty } : { amt, fin_enrepaid_balance, max_repay_amount };
        return [textOf(kid), owed];
      });
      confirmation.learn(new Map(news));
    },
    systemClock,
    PAUSE,
  );
  const following = [CalcCreditContractChange, CalcFundProjectCombChange].map((event) =>
    tradeCacheStore.on(event, () => update()),
  );
  return () => {
    for (const one of following) one.dispose();
  };
}

function PushedDebtsBar({ kind, confirmation }: { kind: Kind; confirmation: Confirmation }) {
  useEffect(() => {
    // Belongs to this one run of the effect: the cleanup turns it off and the questions still
    // pending for this popup see it.
    let isOpen = true;
    if (kind.isReturn) void askCounters(confirmation, () => isOpen);
    const end = follow(kind, confirmation);
    return () => {
      isOpen = false;
      end();
    };
  }, [kind, confirmation]);
  const rows = () => confirmation.lines.map(({ row }) => row);
  // Quantities are matched by position, so they must come from `rows()` in its order, with no row
  // left out.
  const take = (quantities: readonly number[]) => fillQuantities(confirmation, (_line, index) => quantities[index]!);
  const fill = (wantedOf: (row: TradeRow) => number) => {
    // An empty `stkholdqty` means that the counter hasn't answered yet. One such row holds back
    // the whole fill, as the quantities are worked out over all rows together.
    if (rows().some(({ stkholdqty }) => stkholdqty === '')) {
      toast({ type: 'info', content: '现券还券可用数量正在查询中, 请稍后再试' });
      return;
    }
    take(quantitiesFor(rows(), wantedOf, heldOf));
  };
  return (
    <ReturnFilterBar confirmation={confirmation} hasCodes={kind.isReturn}>
      {kind.isReturn ? (
        <>
          <Button onClick={() => fill(mostOf)}>全部最大数量还券</Button>
          <Button onClick={() => fill(gapOf)}>全部缺口数量还券</Button>
        </>
      ) : (
        <Button onClick={() => take(repaymentsFor(rows()))}>全部最大还款</Button>
      )}
    </ReturnFilterBar>
  );
}
