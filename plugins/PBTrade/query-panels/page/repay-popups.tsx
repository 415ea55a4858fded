/*
 * Takes one repayment or return from loading the debts to telling the outcomes. The two exported
 * functions differ only in the Kind they give to repay, which loads rows with debtsOf and puts
 * them to the user with askAbout. While that confirmation is open, RepayBar fills quantities,
 * filters rows or loads another account's debts, which closes the confirmation and starts the next
 * round of repay. Agreed rows are checked in allows and sent in confirmed.
 */
import { asset_path_type, bsFlagConst, numberOf, processLog, systemClock, type TradeRow, textOf } from '@ob/trade';
import { Button, Popup, Select, ShowMessageBox, StockInput, toast } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import { repaymentFault, repaymentRemark, returnRemark } from '../../confirm-popups/common/repayments';
import { sendRows } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { canTryRisk } from '../../confirm-popups/page/risk-setting';
import {
  type CreditAccount,
  creditCounterOf,
  getReFundData,
  getReStockData,
  type ReturnHost,
} from '../../data/common/credit-counters';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { getPrivateContractInfo } from '../../rules/common/special-gaps';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { followOutcomes, tellOutcomes } from '../../workflow/page/tell-outcomes';
import { repayRequest } from '../common/repay';
import './repay.css';

// Pays off loans and gives back borrowed securities. Another account can be chosen while the question is open: it begins
// anew with that one's debts.

const { marginTradeReFundAtp, marginTradeReFundHts, marginTradeReStockAtp, marginTradeReStockHts } = Config.pageConf;
const sending = {
  clock: systemClock,
  send: (request: Parameters<typeof orderRulesRegistry.crdt.instrOrderMulti>[0]) =>
    orderRulesRegistry.crdt.instrOrderMulti(request),
};
const returnHost: ReturnHost = {
  ask,
  async gaps(asset) {
    const gaps = await getPrivateContractInfo(ask, { asset });
    // the securities can go back all the same
    if (gaps.error) toast({ type: 'warning', content: `专项到期和缺口数量未能查询：${gaps.error}` });
    // Handed on even with an error in it, so a failed query costs a warning and doesn't throw
    // here.
    return gaps;
  },
  // Anything falsy that numberOf gives, NaN included, counts as 0 held.
  held: (account, market, stkcode) =>
    numberOf(tradeCacheStore.holding(account.projectid, market, stkcode)?.['t0stkavl']) || 0,
};

interface Kind {
  readonly title: string;
  /**
   * The order matters: askAbout takes index 1 for accounts of pathtype hts and index 0 for all
   * others.
   */
  readonly entries: readonly [atp: typeof marginTradeReFundAtp, hts: typeof marginTradeReFundHts];
  load(account: CreditAccount): Promise<TradeRow[]>;
  remarkOf(row: TradeRow): string;
  readonly isReturn: boolean;
}

const cash: Kind = {
  ...{ title: '现金还款', entries: [marginTradeReFundAtp, marginTradeReFundHts], isReturn: false },
  load: (account) => getReFundData(ask, account),
  remarkOf: repaymentRemark,
};
const securities: Kind = {
  ...{ title: '现券还券', entries: [marginTradeReStockAtp, marginTradeReStockHts], isReturn: true },
  // Needs more than ask: returnHost also supplies the gaps and the quantity held.
  load: (account) => getReStockData(returnHost, account),
  remarkOf: returnRemark,
};

/** More than there is, or is owed. */
const faultOf = (row: TradeRow) => (row['bsflag'] === bsFlagConst.XJHK ? repaymentFault(row) : returnRemark(row));

export const repayCash = (account: CreditAccount) => repay(cash, account);
export const returnSecurities = (account: CreditAccount) => repay(securities, account);

interface Debts {
  readonly account: CreditAccount;
  readonly rows: readonly TradeRow[];
}

/** Nothing when the counter doesn't say, which the user is told. */
async function debtsOf(kind: Kind, account: CreditAccount): Promise<Debts | undefined> {
  try {
    // Awaited inside the try, so that a rejected load ends in the message below and doesn't reach
    // the caller.
    const rows = await kind.load(account);
    if (rows.length) return { account, rows };
    ShowMessageBox('提示', kind.isReturn ? '该账户没有需要归还的证券' : '查询数据返回为空');
  } catch (error) {
    processLog.error('[CreditContractRepay]', kind.title, account.projectid, error);
    ShowMessageBox('提示', `${kind.title}数据查询失败：${error instanceof Error ? error.message : String(error)}`);
  }
  // An empty list and a failure end alike: repay's loop stops, or RepayBar stays with its present
  // account.
  return undefined;
}

async function repay(kind: Kind, account: CreditAccount): Promise<void> {
  let debts = await debtsOf(kind, account);
  // One confirmation a round. Going from account A to B and then sending takes two rounds: the
  // first gives B's debts, the second gives undefined and ends the loop.
  while (debts) debts = await askAbout(kind, debts);
}

/** Gives the debts of another account where the user chose one instead. */
async function askAbout(kind: Kind, { account, rows }: Debts): Promise<Debts | undefined> {
  const { title, entries, remarkOf } = kind;
  const config = entries[account.pathtype === asset_path_type.hts ? 1 : 0];
  let other: Debts | undefined;
  // Kept because allows is given the rows alone; reading the filter through it gives the one in
  // force when the user agrees.
  let shown: Confirmation | undefined;
  const outcomes = await openConfirmation({
    ...{ config, title, label: title, rows, remarkOf, isOptional: true },
    panel(confirmation, close) {
      shown = confirmation;
      const change = (debts: Debts) => {
        // Set before closing, so that it is there when openConfirmation settles and askAbout
        // returns it.
        other = debts;
        close();
      };
      return <RepayBar {...{ kind, account, confirmation, change }} />;
    },
    ...(canTryRisk([account.projectid]) && {
      async tryRow(row) {
        // A row that yields no request isn't tried, and undefined is the result.
        const request = repayRequest(row, { isTrial: true });
        return request && (await sending.send(request))[0];
      },
    }),
    async allows(agreed) {
      // The first fault found is the one shown. A single faulty row stops the whole lot, before
      // the question about hidden rows comes up.
      const fault = agreed.map(faultOf).find(Boolean);
      if (fault) toast({ type: 'error', content: fault });
      return !fault && agreesToHidden(agreed, shown?.filter);
    },
    async confirmed(agreed) {
      // The same result goes to followOutcomes and back to the confirmation, so the rows are sent
      // once.
      const sent = sendRows(sending, agreed, (row) => repayRequest(row)!);
      followOutcomes(title, agreed.length, sent);
      return sent;
    },
  });
  // Rows without a quantity are left out: of 100, 0 and 50, two are told. No outcomes at all means
  // no message.
  const told = outcomes?.filter(({ row }) => numberOf(row['qty']) > 0) ?? [];
  if (told.length) tellOutcomes(title, told);
  return other;
}

/** Rows that the user doesn't see go out as well: he says whether he knows. */
async function agreesToHidden(rows: readonly TradeRow[], filter: Confirmation['filter']): Promise<boolean> {
  // Without a filter no row counts as hidden. If 2 of 5 agreed rows pass it, hidden is 3 and the
  // question names 5 and 3.
  const hidden = rows.filter((row) => !(filter?.(row) ?? true)).length;
  if (!hidden) return true;
  const { idx } = await Popup.showAsync({
    ...{ title: '提示', modal: true, style: { width: 420 }, buttons: ['确定', '取消'], onBtnClick: () => true },
    content: `本次还券指令共${rows.length}条，其中${hidden}条还券指令在当前筛选条件下未全部展示，确定后将全部还券`,
  });
  // Index 0 is 确定, the first button. Any other idx but 'enter' makes allows refuse.
  return idx === 0 || idx === 'enter';
}

interface RepayBarProps {
  readonly kind: Kind;
  readonly account: CreditAccount;
  readonly confirmation: Confirmation;
  change(debts: Debts): void;
}

/**
 * Owing 500 with 300 held gives 300.
 */
const mostOf = (row: TradeRow) => Math.min(numberOf(row['unrepaid_contract_qty']), numberOf(row['stkholdqty']));
/**
 * Capped by mostOf too: where that is 300, a short_amount of 400 gives 300 and one of 200 gives
 * 200.
 */
const gapOf = (row: TradeRow) => Math.min(numberOf(row['short_amount']), mostOf(row));

/** Whose debts these are, and what fills all quantities at once. */
const RepayBar = observer(function RepayBar({ kind, account, confirmation, change }: RepayBarProps) {
  const [isBusy, setBusy] = useState(false);
  // Keeping to the present pathtype means that askAbout picks the same config entry after a
  // switch.
  const accounts = tradeCacheStore
    .getAsset()
    .filter((asset) => creditCounterOf(asset) && !asset.isUnavailable() && asset.pathtype === account.pathtype);
  const choose = async (projectid: string) => {
    const next = accounts.find((one) => textOf(one.projectid) === projectid);
    if (!next || next.projectid === account.projectid) return;
    setBusy(true);
    const debts = await debtsOf(kind, next);
    setBusy(false);
    // Without debts the question stays open on the present account; debtsOf has already said why.
    if (debts) change(debts);
  };
  const fill = (quantityOf: (row: TradeRow) => number) => {
    for (const line of confirmation.lines) {
      // Negative quantities become 0: -20 is entered as "0".
      confirmation.edit(line, 'qty', String(Math.max(0, quantityOf(line.row))));
      confirmation.typedIn(line);
    }
    // the next Enter is meant for the whole
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  };
  return (
    <div className="repay-bar">
      <span>产品账户</span>
      <Select
        aria-label="产品账户"
        options={accounts.map(({ projectid, fundname, projectname }) => ({
          ...{ value: textOf(projectid), label: `${textOf(fundname)}/${textOf(projectname)}` },
        }))}
        value={textOf(account.projectid)}
        onChange={(projectid) => void choose(projectid)}
      />
      {isBusy && <span className="wait">查询中...</span>}
      {kind.isReturn ? (
        <>
          <span>代码</span>
          <StockInput
            aria-label="证券代码查找"
            placeholder="证券代码查找"
            width={168}
            onInputStock={({ stkcode }) =>
              runInAction(() => {
                // An empty code takes the filter away, and agreesToHidden then finds nothing
                // hidden.
                confirmation.filter = stkcode ? (row) => row['stkcode'] === stkcode : undefined;
              })
            }
          />
          <Button onClick={() => fill(mostOf)}>全部最大未归还总数量</Button>
          <Button onClick={() => fill(gapOf)}>全部最大专项缺口数量</Button>
        </>
      ) : (
        <Button onClick={() => fill((row) => numberOf(row['max_repay_amount']))}>最大还款</Button>
      )}
    </div>
  );
});
