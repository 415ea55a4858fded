/*
 * Asks a counter what one credit account owes, in cash or in securities, and puts the debts to the
 * user in a repayment popup. A kind joins the shared settings of that popup with its own loader
 * and two popup configs. `repay` loads the debts, opens the question and goes round again while
 * the user picks another account in the bar. The debts of the new account are loaded before the
 * open popup closes, so an empty or failed answer leaves the question as it was. `asked` is shared
 * by both kinds, so a later press of either one ends an earlier run that is still waiting.
 */
import {
  accountOption,
  asset_path_type,
  errorText,
  getPrivateContractInfo,
  numberOf,
  processLog,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Button, Select, ShowMessageBox, StockInput, toast } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import { Config } from '../../confirm-popups/page/config';
import {
  type CreditAccount,
  creditCounterOf,
  getReFundData,
  getReStockData,
  type ReturnHost,
} from '../../data/common/credit-counters';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { askToRepay, cash, fillQuantities, gapOf, mostOf, type RepaymentKind, securities } from './ask-repayment';

// Debts that a counter tells, one account at a time. Another account can be chosen while the question is open: it begins
// anew with that one's.

const { marginTradeReFundAtp, marginTradeReFundHts, marginTradeReStockAtp, marginTradeReStockHts } = Config.pageConf;
const returnHost: ReturnHost = {
  ask,
  async gaps(asset) {
    const gaps = await getPrivateContractInfo(ask, { asset });
    // the securities can go back all the same
    if (gaps.error) toast({ type: 'warning', content: `专项到期和缺口数量未能查询：${gaps.error}` });
    return gaps;
  },
  // A missing holding has to give a number too, so whatever falsy value `numberOf` yields becomes
  // 0.
  held: (account, market, stkcode) =>
    numberOf(tradeCacheStore.holding(account.projectid, market, stkcode)?.['t0stkavl']) || 0,
};

interface Kind extends RepaymentKind {
  /**
   * The order matters: `askAbout` takes index 1 for the hts path type and index 0 for all others.
   */
  readonly entries: readonly [atp: typeof marginTradeReFundAtp, hts: typeof marginTradeReFundHts];
  load(account: CreditAccount): Promise<TradeRow[]>;
}

const cashOfCounter: Kind = {
  ...{ ...cash, entries: [marginTradeReFundAtp, marginTradeReFundHts] },
  load: (account) => getReFundData(ask, account),
};
const securitiesOfCounter: Kind = {
  ...{ ...securities, entries: [marginTradeReStockAtp, marginTradeReStockHts] },
  load: (account) => getReStockData(returnHost, account),
};

export const repayCash = (account: CreditAccount) => repay(cashOfCounter, account);
export const returnSecurities = (account: CreditAccount) => repay(securitiesOfCounter, account);

interface Debts {
  readonly account: CreditAccount;
  readonly rows: readonly TradeRow[];
}

/** Nothing when the counter doesn't say, which the user is told. */
async function debtsOf(kind: Kind, account: CreditAccount): Promise<Debts | undefined> {
  try {
    const rows = await kind.load(account);
    // An empty answer and a thrown error both end in `undefined` once the user has been told, so
    // callers have a single case to handle.
    if (rows.length) return { account, rows };
    ShowMessageBox('提示', kind.isReturn ? '该账户没有需要归还的证券' : '查询数据返回为空');
  } catch (error) {
    processLog.error('[CreditContractRepay]', kind.title, account.projectid, error);
    ShowMessageBox('提示', `${kind.title}数据查询失败：${errorText(error)}`);
  }
  return undefined;
}

let asked = 0;

/** Who presses again while the counter is asked gets one question, not two. */
async function repay(kind: Kind, account: CreditAccount): Promise<void> {
  const own = ++asked;
  let debts = await debtsOf(kind, account);
  // With two quick presses the first run has `own` 1 while `asked` is already 2, so its late
  // answer opens nothing and only the second goes on.
  while (debts && own === asked) debts = await askAbout(kind, debts);
}

/** Gives the debts of another account where the user chose one instead. */
async function askAbout(kind: Kind, { account, rows }: Debts): Promise<Debts | undefined> {
  // Stays `undefined` unless the bar calls `change`, so a popup that closes in any other way ends
  // the loop in `repay`.
  let other: Debts | undefined;
  const config = kind.entries[account.pathtype === asset_path_type.hts ? 1 : 0];
  await askToRepay({
    ...{ kind, config, rows },
    bar(confirmation, close) {
      const change = (debts: Debts) => {
        // Stored before closing, because `other` is read as soon as `askToRepay` has settled.
        other = debts;
        close();
      };
      return <RepayBar {...{ kind, account, confirmation, change }} />;
    },
  });
  return other;
}

interface RepayBarProps {
  kind: Kind;
  account: CreditAccount;
  confirmation: Confirmation;
  change(debts: Debts): void;
}

const RepayBar = observer(function RepayBar({ kind, account, confirmation, change }: RepayBarProps) {
  const [isBusy, setBusy] = useState(false);
  // Only accounts with the path type of the open one are offered, so the next question uses the
  // same popup config.
  const accounts = tradeCacheStore
    .getAsset()
    .filter((asset) => creditCounterOf(asset) && !asset.isUnavailable() && asset.pathtype === account.pathtype);
  const choose = async (projectid: string) => {
    const next = accounts.find((one) => textOf(one.projectid) === projectid);
    if (!next || next.projectid === account.projectid) return;
    setBusy(true);
    const debts = await debtsOf(kind, next);
    // Busy ends before `change`, which closes the popup that this bar is drawn in. Without debts
    // the popup stays and the user can choose again.
    setBusy(false);
    if (debts) change(debts);
  };
  const fill = (quantityOf: (row: TradeRow) => number) => fillQuantities(confirmation, ({ row }) => quantityOf(row));
  return (
    <div className="repay-bar">
      <span>产品账户</span>
      <Select
        aria-label="产品账户"
        options={accounts.map(accountOption)}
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
                // No code means no filter at all, which brings every row back.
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
