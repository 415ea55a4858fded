import { ADMIN_PAGE_LBM, isArbitrageKind, numberOf, StockTradeType, type TradeRow, textOf } from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import { type ScreenHost, tablesOf } from '../../common/screen-store';

// ETFs that have fees of their own in ETF arbitrage.

export interface NamedFund {
  /** Its market and code. */
  readonly kid: string;
  readonly market: string;
  readonly stkcode: string;
  readonly name: string;
  /** As they are typed. */
  readonly min: string;
  readonly rate: string;
}

export type ValidFunds = ReadonlyMap<string, Pick<NamedFund, 'market' | 'stkcode' | 'name'>>;

const keyOf = (market: string, stkcode: string) => `${market}:${stkcode}`;

/** Under which it is traded. */
export const tradedCode = (row: TradeRow): string => textOf(row['etfcode0'] ?? row['ofcode']);

/** Those that can be named: they can be arbitraged, and are traded under their own codes. */
export function validFunds(
  rows: readonly TradeRow[],
  tradeStateOf: (market: string, code: string) => unknown,
): ValidFunds {
  const valid = new Map<string, Pick<NamedFund, 'market' | 'stkcode' | 'name'>>();
  for (const row of rows) {
    const [market, stkcode] = [textOf(row['market']), tradedCode(row)];
    if (!isArbitrageKind(row) || !['0', '1'].includes(market)) continue;
    if (textOf(tradeStateOf(market, stkcode)) !== StockTradeType.ZCJY) continue;
    valid.set(keyOf(market, stkcode), { market, stkcode, name: textOf(row['ofname']) });
  }
  return valid;
}

export const decimals = { min: 2, rate: 4 } as const;
export const isAmount = (text: string, most: number): boolean =>
  new RegExp(`^\\d{1,12}(\\.\\d{1,${most}})?$`).test(text.trim());
export const isComplete = ({ min, rate }: Pick<NamedFund, 'min' | 'rate'>): boolean =>
  isAmount(min, decimals.min) && isAmount(rate, decimals.rate);

export interface FileResult {
  readonly isError: boolean;
  readonly kind: 'success' | 'error' | 'warn';
  readonly popupContent: string;
  /** Instead of all that are named. Nothing: these stay. */
  readonly canImportData: readonly NamedFund[] | undefined;
}

const LISTED = 5;

/** What is wrong with a file of fees, or what it brings. */
export function checkFile(file: readonly TradeRow[], valid: ValidFunds): FileResult {
  const fault = (popupContent: string): FileResult => {
    return { isError: true, kind: 'error', popupContent, canImportData: undefined };
  };
  const text = (row: TradeRow, name: string) => textOf(row[name]).trim();
  const rows = file.filter((row) => Object.values(row).some((value) => textOf(value).trim()));
  if (!rows.length) return fault('导入文件为空文件');
  const counts = new Map<string, number>();
  for (const row of rows) {
    const kid = keyOf(text(row, 'market'), text(row, 'stkcode'));
    counts.set(kid, (counts.get(kid) ?? 0) + 1);
  }
  const repeated = [...counts].flatMap(([kid, count]) => (count > 1 ? [kid.slice(kid.indexOf(':') + 1)] : []));
  if (repeated.length) {
    return fault(`${repeated.slice(0, LISTED).join()} 等 ${repeated.length} 个ETF数据重复, 请确认`);
  }
  const good = rows.flatMap((row) => {
    const kid = keyOf(text(row, 'market'), text(row, 'stkcode'));
    const fund = valid.get(kid);
    const fees = { min: text(row, 'min'), rate: text(row, 'rate') };
    return fund && isComplete(fees) ? [{ ...fund, ...fees, kid }] : [];
  });
  const bad = rows.length - good.length;
  if (!good.length) return fault('全部导入失败');
  const popupContent = bad ? `导入成功 ${good.length} 条, 导入失败 ${bad} 条` : '全部导入成功';
  return { isError: bad > 0, kind: bad ? 'warn' : 'success', popupContent, canImportData: good };
}

export interface FeeHost extends ScreenHost {
  /** ETFs, with what can be done with them. Rejects when they can't be had. */
  funds(): Promise<ValidFunds>;
}

/** The fees of one organisation, and those of them that the user looks at. */
export class EtfFeeStore {
  selectedOrg = '';
  selectedFee = '';
  /** Kinds of fees, each with what holds for all other ETFs. */
  fees: readonly TradeRow[] = [];
  validETFBaseInfo: ValidFunds = new Map();
  rows: readonly NamedFund[] = [];
  searched = '';
  /** The code that was entered is named already. */
  isRepeated = false;
  /** Why nothing can be saved: what is there isn't known. */
  fault = '';
  isLoading = false;
  isSaving = false;
  /** What the firm has. */
  private stored: readonly NamedFund[] = [];
  private named: readonly TradeRow[] = [];
  private turn = 0;

  constructor(private readonly host: FeeHost) {
    const observed = [
      'selectedOrg',
      'selectedFee',
      'fees',
      'validETFBaseInfo',
      'rows',
      'searched',
      'isRepeated',
      'fault',
    ];
    makeObservable<this, 'stored'>(this, {
      ...(Object.fromEntries(observed.map((name) => [name, observableRef])) as object),
      ...{ isLoading: observableRef, isSaving: observableRef, stored: observableRef },
      ...{ shown: computed, isChanged: computed, options: computed },
      ...{ add: action, remove: action, change: action, replace: action, search: action, updateFee: action },
    });
  }

  /** What is searched for, of those that are named now. */
  get shown(): readonly NamedFund[] {
    const wanted = this.searched.trim();
    return this.rows.filter(({ stkcode, name }) => stkcode.includes(wanted) || name.includes(wanted));
  }

  /** What can be named. The same list each time. */
  get options() {
    return [...this.validETFBaseInfo.values()];
  }

  get isChanged(): boolean {
    return JSON.stringify(this.rows) !== JSON.stringify(this.stored);
  }

  /** Nothing of the organisation before stays: it would be saved for this one. */
  async updateOrg(orgid: string): Promise<void> {
    const turn = ++this.turn;
    runInAction(() => {
      Object.assign(this, { selectedOrg: orgid, fees: [], named: [], rows: [], stored: [], fault: '', searched: '' });
      this.isLoading = true;
    });
    try {
      const [valid, [fees = [], named = []]] = await Promise.all([
        this.host.funds(),
        tablesOf(this.host, ADMIN_PAGE_LBM.ETF_FEE_QUERY, { orgid }),
      ]);
      if (turn !== this.turn) return;
      runInAction(() => {
        Object.assign(this, { validETFBaseInfo: valid, fees, named });
        const kept = fees.find(({ feeid }) => textOf(feeid) === this.selectedFee) ?? fees[0];
        this.updateFee(textOf(kept?.['feeid']));
      });
    } catch (error) {
      if (turn === this.turn) runInAction(() => Object.assign(this, { fault: (error as Error).message }));
    } finally {
      if (turn === this.turn) runInAction(() => Object.assign(this, { isLoading: false }));
    }
  }

  updateFee(feeid: string): void {
    this.selectedFee = feeid;
    this.stored = this.named
      .filter((row) => textOf(row['feeid']) === feeid)
      .map((row) => {
        const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
        const kid = keyOf(market, stkcode);
        const name = this.validETFBaseInfo.get(kid)?.name ?? '';
        return { kid, market, stkcode, name, min: textOf(row['min']), rate: textOf(row['rate']) };
      });
    this.rows = this.stored;
    Object.assign(this, { searched: '', isRepeated: false });
  }

  /** Answers whether it is named now and wasn't before. */
  add(market: string, stkcode: string): boolean {
    const kid = keyOf(market, stkcode);
    const fund = this.validETFBaseInfo.get(kid);
    this.isRepeated = this.rows.some((row) => row.kid === kid);
    if (!fund || this.isRepeated) return false;
    this.rows = [{ ...fund, kid, min: '', rate: '' }, ...this.rows];
    return true;
  }

  remove(kid: string): void {
    this.rows = this.rows.filter((row) => row.kid !== kid);
  }

  change(kid: string, changes: Partial<Pick<NamedFund, 'min' | 'rate'>>): void {
    this.rows = this.rows.map((row) => (row.kid === kid ? { ...row, ...changes } : row));
  }

  replace(rows: readonly NamedFund[]): void {
    this.rows = rows;
    this.searched = '';
  }

  search(text: string): void {
    this.searched = text;
    this.isRepeated = false;
  }

  /** Answers why it wasn't done, or ''. */
  async save(): Promise<string> {
    const { selectedOrg: orgid, selectedFee: feeid, rows, stored } = this;
    // one that nobody has touched goes back as it came, with more decimals than are typed here
    const isKnown = (row: NamedFund) => stored.includes(row) && row.min !== '' && row.rate !== '';
    const wrong = rows.find((row) => !isComplete(row) && !isKnown(row));
    if (wrong) return `请填写${wrong.stkcode}的最低费用和费率`;
    const version = this.fees.find((fee) => textOf(fee['feeid']) === feeid)?.['version'];
    const etf_list = rows.map(({ market, stkcode, min, rate }) => {
      return { market, stkcode, min: numberOf(min), rate: numberOf(rate) };
    });
    runInAction(() => Object.assign(this, { isSaving: true }));
    try {
      const params = { orgid, feeid, version, etf_list };
      const { errcode, errmsg } = await this.host.ask(ADMIN_PAGE_LBM.ETF_FEE_MODIFY, params, false);
      if (errcode) return errmsg;
    } finally {
      runInAction(() => Object.assign(this, { isSaving: false }));
    }
    await this.updateOrg(orgid);
    return '';
  }
}
