import { Asset as AccountRecord, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { getSchemeCount } from './record-helpers';
import type { RecordTable } from './record-table';

/** What an account reads of the trade cache. */
export interface AccountData {
  /** Balances by project. */
  readonly combs: RecordTable;
  /** Names of schemes by number, below the key of their portfolio. */
  readonly schemeInfo: ReadonlyMap<string, ReadonlyMap<string, string>>;
  /** The algorithms that the user may use in an account. */
  algorithmsOf(projectid: unknown): readonly string[];
}

const notTold: ReadonlyMap<string, TradeRow> = new Map();

/** An asset unit as the trading screens know it: with its money, its schemes and what it may borrow on. */
export class Asset extends AccountRecord {
  /** Rates and limits of its credit. */
  creditRates: TradeRow | undefined;
  private collateral: ReadonlyMap<string, TradeRow> = notTold;
  private targets: ReadonlyMap<string, TradeRow> = notTold;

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

  checkAlgoAuth(algoId: unknown): boolean {
    return this.cache.algorithmsOf(this.projectid).includes(textOf(algoId));
  }

  get schemeNum(): number {
    const { fundid, projectid, detail } = this;
    return getSchemeCount(this.cache.schemeInfo, { fundid, projectid, combid: textOf(detail?.['combid']) || 0 });
  }

  /** Who trades for it on the bond platforms: in Shanghai, and in Shenzhen. */
  getTraderInfo(): TradeRow {
    return Object.fromEntries(traderFields.map((field) => [field, this[field] ?? '']));
  }

  get lacksCreditLists(): boolean {
    return this.isCreditAsset() && (this.collateral === notTold || this.targets === notTold);
  }

  /** Securities that count as collateral. A list takes the place of the one before it. */
  setCollateral(rows: readonly TradeRow[]): void {
    this.collateral = bySecurity(rows);
  }

  /** By market and code. */
  get allCollateral(): ReadonlyMap<string, TradeRow> {
    return this.collateral;
  }

  getCollateral(market: string, stkcode: string): TradeRow | undefined {
    return this.collateral.get(`${market}:${stkcode}`);
  }

  /** Securities that may be bought or sold on credit. The rows tell the account's counter as well. */
  setTargetStocks(rows: readonly TradeRow[]): void {
    this.targets = bySecurity(rows);
    const pathtype = textOf(rows[0]?.['pathtype']);
    if (pathtype) Object.assign(this, { pathtype });
  }

  get allTargets(): ReadonlyMap<string, TradeRow> {
    return this.targets;
  }

  getTargetStock(market: string, stkcode: string): TradeRow | undefined {
    return this.targets.get(`${market}:${stkcode}`);
  }

  /** What the firm tells of the account, without what is worked out here. */
  toJSON(): TradeRow {
    const { cache: _, collateral: _collateral, targets: _targets, ...row } = this;
    return row;
  }
}

function bySecurity(rows: readonly TradeRow[]): ReadonlyMap<string, TradeRow> {
  return new Map(rows.map((row) => [`${row['market']}:${row['stkcode']}`, row]));
}

const { FN_ASSURE_ENBUY_BALANCE, FN_NETASSET, FN_PROJECTID, FN_STKASSET, FN_T1INSASSETAVL } = PBDicts;
const minimum = [FN_PROJECTID, FN_T1INSASSETAVL, FN_ASSURE_ENBUY_BALANCE, FN_NETASSET, FN_STKASSET];
const traderFields = [
  ...[PBDicts.FN_REPUR_TRADER_ID, PBDicts.FN_REPUR_TRADER_NAME, PBDicts.FN_REPUR_AGENCY_NO],
  ...[PBDicts.FN_REPUR_TRADER_ID_SZ, PBDicts.FN_REPUR_TRADER_NAME_SZ, PBDicts.FN_REPUR_AGENCY_NO_SZ],
  PBDicts.FN_INVESTOR_ID_SZ,
];
