/*
 * Pairs each share account with its related account on credit, lists what can be moved between the
 * two, and turns typed quantities into order requests. Data runs from pairs through pair and
 * offered to wanted; refusal judges that result, and transferRequest makes a request from one of
 * its rows. Accounts and holdings are read together with a counter, and recheck raises it so that
 * the derived lists are worked out anew.
 */
import {
  type Account,
  bsFlagConst,
  PBDicts as F,
  numberOf,
  OriParamValue,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, computed, makeObservable, observable, observableRef } from 'mobx';
import { getRelateProjectByProjectID } from '../../rules/common/credit-calc';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { RulesCache } from '../../rules/common/order-form';

// Moves holdings between a client's account for shares and his account on credit.

type TransferAccount = Account &
  Readonly<TradeRow> & { getCollateral?(market: string, stkcode: string): TradeRow | undefined };

export interface TransferHost {
  /**
   * pairs hands this whole object on to getRelateProjectByProjectID, which is why it has lookups
   * that the class itself doesn't call.
   */
  readonly cache: Pick<RulesCache, 'asset' | 'getAsset' | 'holding' | 'holdingsIn'>;
  /** Those of the user that trade shares. */
  accounts(): readonly TransferAccount[];
}

/** A client's two accounts. */
export interface TransferPair {
  readonly general: TransferAccount;
  readonly credit: TransferAccount;
}

export const NO_PAIR = '没有找到对应的信用账户';
export const nameOf = (account: TransferAccount | undefined): string =>
  account ? `${textOf(account['fundname'])}/${textOf(account['projectname'])}` : '';

export class CreditTransfer {
  projectid = '';
  /** Into the account on credit, or back. */
  isIntoCredit = true;
  /** What is to be moved, as typed, by account and security. */
  readonly typed = observable.map<string, string>();
  /**
   * Its value means nothing. A computed that reads it depends on it, and so runs again when it is
   * raised, even if the host's own data can't be observed.
   */
  private pushes = 0;

  constructor(private readonly host: TransferHost) {
    makeObservable<this, 'pushes'>(this, {
      ...{ projectid: observableRef, isIntoCredit: observableRef, pushes: observableRef },
      ...{ pairs: computed, pair: computed, offered: computed, choose: action, turn: action, recheck: action },
    });
    // others may come before him
    this.projectid = textOf(this.pair?.general.projectid);
  }

  get pairs(): readonly TransferPair[] {
    void this.pushes;
    return this.host
      .accounts()
      .filter((account) => !account.isCreditAsset())
      .flatMap((general) => {
        // Only the first related account counts, and a share account without one drops out of the
        // list.
        const [credit] = getRelateProjectByProjectID(this.host.cache as RulesCache, general.projectid);
        return credit ? [{ general, credit: credit as TransferAccount }] : [];
      });
  }

  get pair(): TransferPair | undefined {
    // When the chosen account is gone the first pair takes its place, but projectid is kept, so
    // the choice is back as soon as its account is.
    return this.pairs.find(({ general }) => textOf(general.projectid) === this.projectid) ?? this.pairs[0];
  }

  /** What can be moved. An account on credit takes only what is collateral. */
  get offered(): readonly TradeRow[] {
    const { pair, isIntoCredit } = this;
    if (!pair) return [];
    const { cache } = this.host;
    // a transfer names no shareholder card: it takes from the main one
    const held = this.holdingsOf(isIntoCredit ? pair.general : pair.credit).filter(
      (row) => cache.holding(row[F.FN_PROJECTID], marketOf(row), codeOf(row)) === row,
    );
    // The way back has no such condition. Into credit, an account without getCollateral is offered
    // nothing.
    return isIntoCredit ? held.filter((row) => pair.credit.getCollateral?.(marketOf(row), codeOf(row))) : held;
  }

  /** What the other account has already. */
  get received(): readonly TradeRow[] {
    const { pair, isIntoCredit } = this;
    return pair ? this.holdingsOf(isIntoCredit ? pair.credit : pair.general) : [];
  }

  choose(projectid: string): void {
    this.projectid = projectid;
    this.typed.clear();
  }

  turn(): void {
    this.isIntoCredit = !this.isIntoCredit;
    this.typed.clear();
  }

  recheck(): void {
    this.pushes++;
  }

  /** What was typed, as rows to be sent. */
  get wanted(): TradeRow[] {
    const { pair, isIntoCredit, offered, typed } = this;
    if (!pair) return [];
    const [from, to] = isIntoCredit ? [pair.general, pair.credit] : [pair.credit, pair.general];
    return offered.flatMap((row) => {
      // Both NaN and 0 end as 0 and make no row, so a line left untouched sends nothing.
      const qty = numberOf(typed.get(keyOf(row))) || 0;
      if (!qty) return [];
      return [
        {
          ...{ projectid: from.projectid, targetprojectid: to.projectid, targetprojectname: nameOf(to), qty },
          ...{ market: marketOf(row), stkcode: codeOf(row), stkname: row[F.FN_STKNAME] },
          ...{ bsflag: isIntoCredit ? bsFlagConst.DBPHR : bsFlagConst.DBPHC, available: availableOf(row) },
        },
      ];
    });
  }

  /** Why it can't be sent, or ''. */
  get refusal(): string {
    if (!this.pair) return NO_PAIR;
    const { wanted } = this;
    // The limit is the one that wanted copied into the row: with 300 available, 400 is refused and
    // 300 passes. The first row over its limit is the one told.
    const over = wanted.find(({ qty, available }) => Number(qty) > Number(available));
    if (over) return `${textOf(over['stkname'])}可划转${over['available']}股`;
    return wanted.length ? '' : '请填写划转数量';
  }

  private holdingsOf({ projectid }: Account): TradeRow[] {
    void this.pushes;
    const rows = this.host.cache.holdingsIn(projectid);
    // Rows of a scheme and rows with nothing held are left out. What is available isn't looked at
    // here, so a holding with 0 available is still listed.
    return rows.filter((row) => !numberOf(row[F.FN_SCHEMEID]) && numberOf(row[F.FN_STKHOLDQTY]) > 0);
  }
}

const marketOf = (row: TradeRow) => textOf(row[F.FN_MARKET]);
const codeOf = (row: TradeRow) => textOf(row[F.FN_STKCODE]);
/**
 * Account 1, market 1 and code 600000 give 1:1:600000. Having the account in it keeps a quantity
 * from matching the same security in another account.
 */
export const keyOf = (row: TradeRow): string => [textOf(row[F.FN_PROJECTID]), marketOf(row), codeOf(row)].join(':');
export const availableOf = (row: TradeRow): number => numberOf(row[F.FN_T0STKAVL]) || 0;

/**
 * Takes out available and stkname, which refusal needs but the request doesn't carry, and moves
 * targetprojectname into ori_paramvalue. The rest of the row goes out as it is, with a price of 0.
 */
export function transferRequest({ available: _, stkname: __, targetprojectname, ...row }: TradeRow): InstrOrderRequest {
  const { targetprojectid } = row;
  const ori_paramvalue = OriParamValue.setVal('{}', 'Transfer', { targetprojectid, targetprojectname });
  return {
    datas: [{ ...row, combid: 0, price: 0, pricemode: PriceMode.LIMIT_PRICE, hedgeflag: '0', ori_paramvalue }],
    params: {},
  };
}
