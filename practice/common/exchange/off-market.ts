/*
 * Carries out transfers, pledges, put-backs, allotment payments, repayments and cover locks
 * without sending an order. Each of these first asks for a refusal and returns it before the books
 * are touched, so a refused line leaves no instruction behind. Then it makes the change, reports
 * it to Books and has fulfil file the instruction as already complete. Nothing is rolled back, so
 * a new check belongs in the refusal, ahead of the first change.
 */
import { mul } from '../../../base/core/common/decimal';
import { buildStkid } from '../../../base/core/common/trade/markets';
import { getInstrStkKeyID } from '../../../base/core/common/trade/record-keys';
import type { TradeRow } from '../../../base/core/common/trade/row';
import {
  confirm_status_const as confirmed,
  instr_status_const as instrStatus,
  MatchExcuteStatus,
  order_exec_status_const,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import type { Securities } from '../securities';
import type { Admission } from './admission';
import { allotmentRefusal, isAllotmentPaid } from './allotments';
import type { Books } from './books';
import { pledge, pledgeRefusal } from './pledges';
import { isPutBack, putBack, putBackRefusal } from './put-backs';
import type { InstrLine, InstrRow, Outcome, Trader } from './rows';
import { transferRefusal } from './transfers';

// Instructions that need no market: they are carried out at once, or not at all.

export class OffMarket {
  constructor(
    private readonly securities: Securities,
    private readonly books: Books,
    private readonly admission: Admission,
  ) {}

  /** Shares that cover calls, or shall not do so any longer. */
  lock(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const errmsg = this.books.covers.lockRefusal(line);
    if (errmsg) return { errmsg };
    this.books.changedHolding(this.books.covers.lock(line));
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  transfer(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    // Without a targetprojectid the number is NaN and no account is found. It is left to
    // transferRefusal to turn down what is undefined; the ! marks below count on that.
    const [from, to] = [line.projectid, Number(line.more['targetprojectid'])].map((id) => this.books.accounts.get(id));
    const security = this.securities.get(line.market, line.stkcode);
    const errmsg = transferRefusal(line, from, to, security);
    if (errmsg) return { errmsg };
    // With qty 500 the first account moves -500 and the second 500, so the sum over both stays the
    // same. The instruction itself is filed for the giving account only.
    for (const [account, qty] of [
      [from!, -line.qty],
      [to!, line.qty],
    ] as const) {
      account.move(security!, qty);
      this.books.changedHolding({ account, holding: account.holding(security!, 'B') });
    }
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  /** Bonds that count as standard bonds, or shall not do so any longer. */
  pledge(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const account = this.books.accounts.get(line.projectid);
    const security = this.securities.get(line.market, line.stkcode);
    const errmsg = pledgeRefusal(line, account, security);
    if (errmsg) return { errmsg };
    // The imported pledge, not this method. It gives two rows, the bond and the one recount
    // returns for the market, and both have to be reported. For a bond taken back the same call
    // runs with the quantity negated.
    for (const holding of pledge(account!, security!, line)) {
      this.books.changedHolding({ account: account!, holding });
    }
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  /** Bonds that go back to who issued them, or become shares. */
  putBack(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const account = this.books.accounts.get(line.projectid);
    const errmsg = putBackRefusal(line, account, this.securities);
    if (errmsg) return { errmsg };
    // Again the imported function. It gets the whole list of securities, not one looked up here as
    // in pledge, and each holding it returns is reported.
    for (const holding of putBack(line, account!, this.securities)) {
      this.books.changedHolding({ account: account!, holding });
    }
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  payAllotment(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const account = this.books.accounts.get(line.projectid);
    const security = this.securities.get(line.market, line.stkcode);
    const errmsg = allotmentRefusal(line, account, security);
    if (errmsg) return { errmsg };
    // Only security and quantity go to the account; line.price reaches the record through fulfil.
    account!.payAllotment(security!, line.qty);
    this.books.changedHolding({ account: account!, holding: account!.holding(security!, 'B') });
    this.fulfil(instrsno, line, user, common);
    return { instrsno, errmsg: '' };
  }

  /** Needs no market: it is done at once, or not at all. */
  repay(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): Outcome {
    const errmsg = this.admission.repaymentRefusal(line);
    if (errmsg) return { errmsg };
    const { projectid, market, stkcode, bsflag, qty } = line;
    const account = this.books.accounts.get(projectid)!;
    // XJHK has no security: qty is then an amount of money, and the undefined security tells
    // giveBack and credit.repay so.
    const isCash = bsflag === bsFlagConst.XJHK;
    const security = isCash ? undefined : this.securities.get(market, stkcode)!;
    account.giveBack(qty, security);
    // Filed before the contracts are reported, and kept because changedAccount needs it when a
    // security is given back.
    const instr = this.fulfil(instrsno, line, user, common);
    for (const contract of this.books.credit.repay(
      projectid,
      qty,
      security,
      String(line.more['cashgroup_prop'] ?? ''),
    )) {
      this.books.changed('credit.contract', projectid, this.books.valued(contract));
    }
    if (security) this.books.changedAccount(instr);
    else this.books.changedHolding({ account });
    return { instrsno, errmsg: '' };
  }

  /** An instruction that is carried out as it comes. */
  fulfil(instrsno: number, line: InstrLine, user: Trader, common: TradeRow): InstrRow {
    const { projectid, market, stkcode, bsflag, qty } = line;
    // An account that isn't there throws here, so the refusal must have run before.
    const { project } = this.books.accounts.get(projectid)!;
    const isCash = bsflag === bsFlagConst.XJHK;
    // Only an allotment has a paid price: 1000 at 8.5 gives matchamt 8500 and avg_matchprice 8.5.
    // Elsewhere it is 0, and a put-back shows its price in instrprice alone. Cash counts its qty
    // as matchamt.
    const paid = isAllotmentPaid(bsflag) ? line.price : 0;
    const security = isCash ? undefined : this.securities.get(market, stkcode)!;
    const now = this.books.moment();
    const stkid = buildStkid(market, stkcode);
    const { fundid } = project;
    // Later spreads win: line.more may add to common or replace it, but can't change the number,
    // quantities or states set after it. matchqty equals instrqty, so makeUpRefusal won't let a
    // line make this up.
    const instr = {
      ...{
        ...common,
        ...line.more,
        kid: getInstrStkKeyID({ instrsno, instrsnomodi: 0, stkid }),
        instrsno,
        instrsnomodi: 0,
      },
      ...{ fundid, projectid, combid: 0, schemeid: 0, direction: 'B', hedgeflag: '0', bsflag, market, stkcode, stkid },
      ...{
        stkname: security?.name ?? '',
        pricemode: '',
        instrprice: isPutBack(bsflag) ? line.price : paid,
        instrqty: qty,
        instramt: 0,
      },
      ...{ directdate: now.date, directtime: now.time, directoperid: user.uid, directopername: user.name },
      ...{ assetkid: `${fundid}_${projectid}_0`, flowtype: project.flowtype, transfer_location: -1 },
      ...{ instrstatus: instrStatus.valid, instrstkstatus: instrStatus.valid, lastorderflag: '0', order_counts: 1 },
      ...{ confirmstatus: confirmed.CommonApproveNoneed, awaitlist: [], translocation_list: [] },
      ...{
        orderqty: qty,
        orderamt: 0,
        matchqty: qty,
        matchamt: isCash ? qty : mul(qty, paid),
        avg_matchprice: paid,
        hs_clearfee: 0,
      },
      ...{ instrfrozen_bal: 0, instrfrozen_qty: 0, predictfee: 0 },
      matchexcutestatus: MatchExcuteStatus.complete,
      orderexcutestatus: order_exec_status_const.complete,
    } as unknown as InstrRow;
    this.books.instrs.set(instr.kid, instr);
    this.books.note(instr, user, 'place', 'doneList', 'endList');
    this.books.changed('instr', projectid, instr);
    return instr;
  }
}
