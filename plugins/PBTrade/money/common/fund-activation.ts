import {
  type Clock,
  columnTable,
  type Disposable,
  DisposableStore,
  type ListDescription,
  type Told,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import type { SearchFilterKey } from '../../lists/common/filters';

// The user's asset units, and which of them can't trade before they are activated.

export interface ActivationHost {
  readonly clock: Clock;
  /** The asset units with their money. */
  ask(): Promise<Told>;
  /** Has a counter tell the firm of an account. */
  sync(request: TradeRow): Promise<unknown>;
  serverGroupOf(projectid: unknown): unknown;
}

/** So long after an activation, in ms, the firm has the new state. */
const TAKES = 2000;
const states: Readonly<Record<string, string>> = { '0': '已激活', '1': '未激活' };
/** Of a row as the list shows it. */
export const isInactive = ({ acctstatus }: TradeRow): boolean => acctstatus === states['1'];

export class FundActivation implements Disposable {
  rows: readonly TradeRow[] = [];
  fault = '';
  isLoading = true;
  private readonly owned = new DisposableStore();
  private asked = 0;
  private isOver = false;

  constructor(private readonly host: ActivationHost) {
    makeObservable(this, { rows: observableRef, fault: observableRef, isLoading: observableRef });
  }

  async load(): Promise<void> {
    const turn = ++this.asked;
    runInAction(() => {
      this.isLoading = true;
    });
    const { errcode, errmsg, data } = await this.host.ask();
    if (turn !== this.asked || this.isOver) return;
    runInAction(() => {
      this.isLoading = false;
      this.fault = errcode ? errmsg || `查询失败[${errcode}]` : '';
      if (errcode) return;
      const numbered = data.map((row) => ({ ...row, kid: Number(row['exfundacct']), fundid: Number(row['fundid']) }));
      this.rows = numbered.sort((one, other) => other.fundid - one.fundid || other.kid - one.kid);
    });
  }

  /** Seen at once; the firm is asked when its counters have told it. */
  async activated(projectid: unknown): Promise<void> {
    const row = this.rows.find((one) => textOf(one['projectid']) === textOf(projectid));
    if (row) {
      runInAction(() => {
        this.rows = this.rows.map((one) => (one === row ? { ...one, acctstatus: '0' } : one));
      });
      const servergroup = this.host.serverGroupOf(projectid);
      const { fundid, fundacct } = row;
      if (servergroup !== undefined) await this.host.sync({ fundid, fundacct, servergroup });
    }
    if (!this.isOver) this.owned.add(this.host.clock.after(TAKES, () => void this.load()));
  }

  dispose(): void {
    this.isOver = true;
    this.owned.dispose();
  }
}

const money = { dataType: 'money', width: 118, sortable: true } as const;
export const activationColumns = columnTable([
  { title: 'acctstatus', label: '账户状态', width: 76 },
  { title: 'fundname', label: '产品账户', minWidth: 120 },
  { title: 'exfundacct', label: '资金账户', width: 96 },
  { title: 'projectname', label: '资产单元', width: 96 },
  { title: 'projectvalue', label: '净资产', ...money },
  { title: 'total_value', label: '总资产', ...money },
  { title: 'enable_balance', label: '可用资金', ...money },
  { title: 'ext_fetch_balance', label: '可取资金', ...money },
  { title: 'enable_margin', label: '可用保证金', ...money },
  { title: 'ext_surplus_quota', label: '正回购剩余额度', ...money },
  { title: 'ext_fin_enable_quota', label: '两融可用额度', ...money },
]);

export const activationList = (source: ListDescription['source']): ListDescription<SearchFilterKey> => ({
  ...{ name: 'fundActivation', source, columns: activationColumns, filters: [] },
  values: { acctstatus: ({ acctstatus }) => states[textOf(acctstatus)] ?? '' },
  sort: [
    { sortKey: 'fundid', asc: false },
    { sortKey: 'kid', asc: false },
  ],
  empty: '没有资产单元',
});
