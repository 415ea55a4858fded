import { Asset as AccountRecord, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { getSchemeCount } from './record-helpers';
import type { RecordTable } from './record-table';

/** What an account reads of the trade cache. */
export interface AccountData {
  /** Balances by project. */
  readonly combs: RecordTable;
  /** Names of schemes by number, below the key of their portfolio. */
  readonly schemeInfo: ReadonlyMap<string, ReadonlyMap<string, string>>;
}

/** An asset unit as the trading screens know it: with its money, its schemes and what it may borrow on. */
export class Asset extends AccountRecord {
  private readonly collateral = new Map<string, TradeRow>();
  private readonly targets = new Map<string, TradeRow>();

  constructor(
    row: TradeRow,
    private readonly cache: AccountData,
  ) {
    super(row);
  }

  /** The balances that the firm pushed last. Nothing until they came. */
  get detail(): TradeRow | undefined {
    return this.cache.combs.get(this.projectid);
  }

  /** For programs that get a copy: money, frozen money and what the account is worth. */
  get minDetail(): TradeRow | undefined {
    const { detail } = this;
    return detail && Object.fromEntries(minimum.map((field) => [field, detail[field]]));
  }

  get schemeNum(): number {
    const { fundid, projectid, detail } = this;
    return getSchemeCount(this.cache.schemeInfo, { fundid, projectid, combid: textOf(detail?.['combid']) || 0 });
  }

  /** A security that counts as collateral, by market and code joined by ":". */
  setCollateral(key: string, row: TradeRow): void {
    this.collateral.set(key, row);
  }

  getCollateral(key: string): TradeRow | undefined {
    return this.collateral.get(key);
  }

  clearCollateral(): void {
    this.collateral.clear();
  }

  /** A security that may be bought or sold on credit. */
  setTargetStock(key: string, row: TradeRow): void {
    this.targets.set(key, row);
  }

  getTargetStock(key: string): TradeRow | undefined {
    return this.targets.get(key);
  }

  clearTargetStock(): void {
    this.targets.clear();
  }
}

const { FN_ASSURE_ENBUY_BALANCE, FN_NETASSET, FN_PROJECTID, FN_STKASSET, FN_T1INSASSETAVL } = PBDicts;
const minimum = [FN_PROJECTID, FN_T1INSASSETAVL, FN_ASSURE_ENBUY_BALANCE, FN_NETASSET, FN_STKASSET];
