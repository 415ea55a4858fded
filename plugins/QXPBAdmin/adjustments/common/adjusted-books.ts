/*
 * Keeps the list of accounts, the chosen one and its holdings in step with the server. A query
 * loads the accounts and then chooses the same one again, which loads its holdings. Two counters
 * let answers to outdated questions be dropped, one for each list. Rows are matched by a kid made
 * here, because every load brings new objects.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { type DayEndHost, rowsFrom } from '../../day-end/common/steps';
import { moneytypeOf } from './fields';

/** Accounts with their money, and what the chosen one holds. */
export class AdjustedBooks {
  /**
   * Observed by reference: a list has to be replaced to be noticed, not changed in place.
   */
  assets: readonly TradeRow[] = [];
  holdings: readonly TradeRow[] = [];
  asset: TradeRow | undefined = undefined;
  holding: TradeRow | undefined = undefined;
  isLoading = false;
  stale = '';
  staleHoldings = '';
  /**
   * The last search, which a query without arguments repeats after an adjustment.
   */
  private params: TradeRow = {};
  private asked = 0;
  private askedHoldings = 0;

  constructor(private readonly host: Pick<DayEndHost, 'call'>) {
    makeObservable(this, {
      ...{ assets: observableRef, holdings: observableRef, asset: observableRef, holding: observableRef },
      ...{ isLoading: observableRef, stale: observableRef, staleHoldings: observableRef },
    });
  }

  async query(params: TradeRow = this.params): Promise<void> {
    this.params = params;
    const turn = ++this.asked;
    runInAction(() => (this.isLoading = true));
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.ADJUST_ASSET_QUERY, params);
    // of before the last adjustment: whoever saw that money would adjust it once more
    if (turn !== this.asked) return;
    runInAction(() => {
      this.isLoading = false;
      this.stale = rows ? '' : '资金查询失败，显示的可能不是最新状态';
      // an account has a row for each currency
      if (rows) this.assets = rows.map((row) => ({ ...row, kid: `${textOf(row['projectid'])}_${moneytypeOf(row)}` }));
    });
    // Runs after a failed query too, with the old list. An account that is gone from the new one
    // is found no more, and choose then clears its holdings.
    await this.choose(this.assets.find(({ kid }) => kid === this.asset?.['kid']));
  }

  async choose(row: TradeRow | undefined): Promise<void> {
    const asset = row && this.assets.find(({ kid }) => kid === row['kid']);
    // Counted up even when nothing is chosen, so that a pending answer for the former account
    // can't fill the list.
    const turn = ++this.askedHoldings;
    // For the same account the old holdings stay on view until new ones come; for another they are
    // emptied at once.
    const isOther = asset?.['kid'] !== this.asset?.['kid'];
    const nothing = { holdings: [], holding: undefined, staleHoldings: '' };
    runInAction(() => Object.assign(this, { asset, ...((isOther || !asset) && nothing) }));
    if (!asset) return;
    const params = { projectid: asset['projectid'] };
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.ADJUST_HOLDING_QUERY, params);
    if (turn !== this.askedHoldings) return;
    runInAction(() => {
      this.staleHoldings = rows ? '' : '持仓查询失败，显示的可能不是最新状态';
      if (!rows) return;
      this.holdings = rows.map((row) => ({ ...row, kid: `${textOf(row['stkid'])}_${textOf(row['secuid'])}` }));
      this.holding = this.holdings.find(({ kid }) => kid === this.holding?.['kid']);
    });
  }

  chooseHolding({ kid }: TradeRow): void {
    runInAction(() => {
      this.holding = this.holdings.find((one) => one['kid'] === kid);
    });
  }
}
