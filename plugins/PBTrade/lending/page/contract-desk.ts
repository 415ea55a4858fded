import { firmClock } from '@ob/renderer';
import { type ListPage, queriedSource, type SourceTarget, shiftDay, type TradeRow, textOf } from '@ob/trade';
import { ShowMessageBox, toast } from '@ob/ui';
import { makeAutoObservable, runInAction } from 'mobx';
import { ask } from '../../data/page/trade-data';
import { perUser } from '../../data/page/user';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { contractDetails, extendFault, fetchContractSummary, figuresOf } from '../common/contracts';
import { openExtend } from './contract-extend';
import { creditAccounts, days, hub, service } from './lending-desk';

// The contracts of the user's credit accounts, for the figures and for the list: both show the same answer.

class LendingContracts {
  summaryList: readonly TradeRow[] = [];
  queryAsyncState: { readonly status: 'loading' | 'empty' | 'error' | 'normal'; readonly errmsg: string } = {
    ...{ status: 'empty', errmsg: '' },
  };
  private last: Promise<{ rows: TradeRow[]; note: string }> | undefined;

  constructor() {
    makeAutoObservable<this, 'last'>(this, { last: false });
  }

  /** Who asks while an answer is on its way gets that one. */
  fetchContractSummary(): Promise<{ rows: TradeRow[]; note: string }> {
    this.last ??= this.read().finally(() => (this.last = undefined));
    return this.last;
  }

  private async read() {
    runInAction(() => (this.queryAsyncState = { status: 'loading', errmsg: '' }));
    const summary = await fetchContractSummary({ ask, service, accounts: creditAccounts });
    runInAction(() => {
      this.summaryList = summary.rows;
      const hasFailed = !summary.rows.length && summary.note !== '';
      const status = hasFailed ? 'error' : summary.rows.length ? 'normal' : 'empty';
      this.queryAsyncState = { status, errmsg: summary.note };
    });
    return summary;
  }

  get figures() {
    return figuresOf(this.summaryList, days, shiftDay(days.today(), 7));
  }
}

export const contracts = perUser(() => new LendingContracts());

const source = {
  open: (target: SourceTarget) => queriedSource(() => contracts().fetchContractSummary(), firmClock).open(target),
};

export const contractPage = (): ListPage =>
  tradePage('ContractDetail', () =>
    contractDetails(rowHost, source, [
      {
        ...{
          id: 'extendLending',
          action: 'extendLending',
          caption: '批量券源展期',
          takesCurrent: true,
          isCounted: true,
        },
        log: ['[BatchExtendButton]', '[融券合约-展期]'],
        run: (rows) => extend(rows),
      },
    ]),
  );

/** Those that can go on. Answers which of them were asked for. */
async function extend(rows: readonly TradeRow[]): Promise<readonly TradeRow[]> {
  const today = days.today();
  const faults = rows.map((row) => extendFault(row, today));
  const open = rows.filter((_row, at) => !faults[at]);
  if (!open.length) {
    const fault = faults.find(Boolean);
    toast({ type: 'warning', content: fault ? `所选合约不能展期：${fault}` : '请勾选需展期的合约' });
    return [];
  }
  if (open.length < rows.length) {
    const [first] = faults.filter(Boolean);
    toast({ type: 'warning', content: `${rows.length - open.length}条合约不能展期（${first}），未列入` });
  }
  const sent = await openExtend(open);
  if (sent.length) {
    contractPage().reload();
    // its applications are told beside the others
    hub.refreshApplyDetailData.fire();
  }
  return sent;
}

/** Another try for a contract whose extension came to nothing. */
export async function extendAgain({ client_id, compactId }: TradeRow): Promise<void> {
  const { rows, note } = await contracts().fetchContractSummary();
  const [client, id] = [textOf(client_id), textOf(compactId)];
  const row = rows.find((one) => one['client_id'] === client && textOf(one['cashcompact_id']) === id);
  if (row) await extend([row]);
  // what couldn't be asked for may well be there
  else ShowMessageBox('提示', `未找到合约${id}，${note || '可能已了结'}`);
}
