import type { DictName } from '../../core/common/trade/instr-texts';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';

/** What the rows of a page are completed from. */
export interface RowHost {
  account(projectid: unknown): RowAccount | undefined;
  /** The caption of a code in one of the firm's dictionaries. */
  readonly dict: DictName;
  /** Repos of agreements name their fee in another field. */
  isRepoFeeExternal?(): boolean;
}

export interface RowAccount {
  readonly fundname?: unknown;
  readonly projectname?: unknown;
  readonly custid?: unknown;
  readonly exfundacct?: unknown;
}

/** What a row says of its account. */
export function accountValues(host: RowHost) {
  const of = (row: TradeRow) => host.account(row[F.FN_PROJECTID]);
  return {
    [F.FN_FUNDNAME_PROJECTNAME]: (row: TradeRow) => {
      const account = of(row);
      return `${textOf(account?.fundname)}/${textOf(account?.projectname)}`;
    },
    [F.FN_CUSTID_S]: (row: TradeRow) => textOf(of(row)?.custid).replace(/(.{4})(?=.)/g, '$1 '),
    [F.FN_CUSTID]: (row: TradeRow) => textOf(of(row)?.custid),
    [F.FN_EX_FUNDACCT]: (row: TradeRow) => textOf(of(row)?.exfundacct),
  };
}

/** The same as numbers to sort by. */
export function accountOrders(host: RowHost) {
  const of = (row: TradeRow) => host.account(row[F.FN_PROJECTID]);
  const names = new NameOrder();
  const nameOf = accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!;
  return {
    [F.FN_FUNDNAME_PROJECTNAME]: (row: TradeRow) => names.placeOf(row[F.FN_PROJECTID], () => nameOf(row)),
    [F.FN_CUSTID_S]: (row: TradeRow) => Number(of(row)?.custid) || 0,
    [F.FN_CUSTID]: (row: TradeRow) => Number(of(row)?.custid) || 0,
    [F.FN_EX_FUNDACCT]: (row: TradeRow) => Number(of(row)?.exfundacct) || 0,
  };
}

const collator = new Intl.Collator('zh-CN');

/**
 * Gives names places in their order, so that many rows with few names are sorted by numbers. A place stays as it is when
 * other names come.
 */
export class NameOrder {
  private readonly places = new Map<unknown, number>();
  private readonly sorted: { name: string; place: number }[] = [];

  placeOf(key: unknown, nameOf: () => string): number {
    const known = this.places.get(key);
    if (known !== undefined) return known;
    const place = this.find(nameOf());
    this.places.set(key, place);
    return place;
  }

  private find(name: string): number {
    let [from, to] = [0, this.sorted.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      const order = collator.compare(this.sorted[middle]!.name, name);
      if (!order) return this.sorted[middle]!.place;
      if (order < 0) from = middle + 1;
      else to = middle;
    }
    const [before, after] = [this.sorted[from - 1]?.place, this.sorted[from]?.place];
    const place =
      before === undefined ? (after ?? 0) - STEP : after === undefined ? before + STEP : (before + after) / 2;
    this.sorted.splice(from, 0, { name, place });
    return place;
  }
}

/** Room for names between two others. */
const STEP = 2 ** 40;
