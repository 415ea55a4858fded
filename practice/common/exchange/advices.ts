import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { buildStkid } from '../../../base/core/common/trade/markets';
import { numberOf, type TradeRow } from '../../../base/core/common/trade/row';
import {
  accountBusiFlag,
  marketType,
  PriceMode,
  adviceStatus as status,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import type { Securities } from '../securities';
import { type Project, seedHoldings } from '../seed-projects';
import { dealOf } from './deals';
import { isWanted } from './instr-notes';
import type { InstrLine, InstrRow, Trader } from './rows';

// What managers want done, and leave to a trader: intentions. Instructions that name one are booked against it, so what is
// left of it follows from them alone. Intentions may belong to a request, which no trader sees.

/** What its manager says of an intention. */
export interface Wish {
  projectid: number;
  market: string;
  stkcode: string;
  bsflag: string;
  name: string;
  qty: number;
  /** The worst price that he agrees to. 0: any. */
  price?: number;
  /** As YYYYMMDD. 0: none. */
  deadline: number;
  /** As YYYYMMDD. */
  begin?: number;
  remark?: string;
  isRequest?: boolean;
  /** The request that it belongs to. */
  request?: number;
  by?: Trader;
}

export interface Advice extends Wish {
  advicesno: number;
  status: string;
  /** As YYYYMMDDhhmmss; 0 while nobody has changed it. */
  toldAt: number;
  changedAt: number;
}

const MANAGER: Trader = { uid: 100013, name: '宋时雨' };
const FIRST = 700_001;
/** As `advicetype` names them. */
export const adviceType = { request: 1, intention: 2 } as const;
const DAY = 86_400_000;

export class Advices {
  private readonly known = new Map<number, Advice>();
  /** Those that were taken for an intention, also on earlier days. */
  readonly instrs = new Map<number, InstrRow[]>();

  constructor(
    private readonly securities: Securities,
    private readonly moment: () => { date: number; time: number },
  ) {}

  seed(project: Project): void {
    for (const wish of seedWishes(project, this.securities, this.moment().date)) {
      this.tell({ ...wish, request: this.tell({ ...wish, isRequest: true }).advicesno });
    }
  }

  tell(wish: Wish): Advice {
    const advicesno = FIRST + this.known.size;
    const advice = { ...wish, advicesno, status: status.normal, toldAt: this.now(), changedAt: 0 };
    this.known.set(advicesno, advice);
    return advice;
  }

  /** Its manager has thought again, or takes it back. */
  change(advicesno: number, changes: Partial<Omit<Advice, 'advicesno' | 'isRequest' | 'request'>>): Advice {
    const advice = this.known.get(advicesno);
    if (!advice) throw new Error(`there is no intention ${advicesno}`);
    return Object.assign(advice, changes, { changedAt: this.now() });
  }

  get(advicesno: number): Advice | undefined {
    return this.known.get(advicesno);
  }

  /** Those of a request, or all requests. Who took one back doesn't see it any more. */
  of(request?: number): Advice[] {
    return [...this.known.values()].filter(
      (one) => one.status !== status.revoked && (request === undefined ? one.isRequest : one.request === request),
    );
  }

  instrsOf(advicesno: number): readonly InstrRow[] {
    return this.instrs.get(advicesno) ?? [];
  }

  /** An instruction that was taken for an intention. */
  book(instr: InstrRow): void {
    const advicesno = numberOf(instr.advicesno);
    if (advicesno) this.instrs.set(advicesno, [...(this.instrs.get(advicesno) ?? []), instr]);
  }

  /** Why an instruction can't be taken for the intention that it names, or ''. */
  refusal({ more, projectid, market, stkcode, bsflag, pricemode }: InstrLine, qty: number, price: number): string {
    const advicesno = numberOf(more['advicesno']);
    if (!advicesno) return '';
    const advice = this.known.get(advicesno);
    if (advice?.projectid !== projectid || advice.isRequest) return '交易意向不存在';
    if (advice.market !== market || advice.stkcode !== stkcode) return '指令证券与交易意向不符';
    const side = dealOf(bsflag)?.side;
    if (side !== dealOf(advice.bsflag)?.side) return '指令方向与交易意向不符';
    if (advice.status !== status.normal) return advice.status === status.revoked ? '交易意向已撤销' : '交易意向已终止';
    if (advice.deadline && advice.deadline < this.moment().date) return '交易意向已过期';
    if ((advice.begin ?? 0) > this.moment().date) return '交易意向尚未开始';
    const { left } = this.progressOf(advice);
    if (qty > left) return `指令数量超出交易意向未执行数量${left}`;
    const isWorse = advice.price && (side === 'buy' ? price > advice.price : price < advice.price);
    const isOpen = advice.price && pricemode === PriceMode.ANY_PRICE;
    return isWorse || isOpen ? `指令价格超出交易意向限定价格${advice.price}` : '';
  }

  *rows(): Generator<TradeRow & { projectid: number }> {
    for (const { advicesno, isRequest } of this.known.values()) if (!isRequest) yield this.row(advicesno)!;
  }

  /** As terminals have it. */
  row(advicesno: number): (TradeRow & { projectid: number }) | undefined {
    const advice = this.known.get(advicesno);
    if (!advice) return undefined;
    const { projectid, market, stkcode, bsflag, name: advicename, qty: adviceqty, deadline } = advice;
    const { instructed, ordered, matched, amount, left } = this.progressOf(advice);
    const { uid, name } = advice.by ?? MANAGER;
    return {
      ...{ kid: String(advicesno), advicesno, advicename, projectid, market, stkcode, bsflag, deadline },
      ...{ stkid: buildStkid(market, stkcode), stkname: this.securities.get(market, stkcode)?.name ?? '' },
      ...{ adviceprice: advice.price ?? 0, adviceqty, adviceqty_rest: left, advicestatus: advice.status },
      ...{ instrqty: instructed, orderqty: ordered, matchqty: matched, matchamt: amount },
      ...{ matchavgprice: matched ? round(div(amount, matched), 4) : 0 },
      matchrate: Math.floor(div(mul(matched, 100), adviceqty)),
      days_rest: deadline ? Math.round((timeOf(deadline) - timeOf(this.moment().date)) / DAY) : 0,
      ...{ directoperid: uid, directopername: name, directtime: advice.toldAt, modifytime: advice.changedAt },
      ...(advice.changedAt ? { modifyoperid: uid, modifyopername: name } : { modifyoperid: 0, modifyopername: '' }),
    };
  }

  /** As the back office has it, with what only who gave it sees. */
  officeRow(advice: Advice): TradeRow {
    const { advicesno, isRequest, request = 0, begin = 0, remark = '', toldAt, changedAt } = advice;
    return {
      ...this.row(advicesno),
      ...{ advicetype: isRequest ? adviceType.request : adviceType.intention, parentadvicesno: request },
      ...{ begindate: begin, remark, updatetime: changedAt || toldAt, advicecount: this.instrsOf(advicesno).length },
    };
  }

  /** Of an instruction that has ended only what was matched counts. Of a request that of all its intentions does. */
  progressOf({ advicesno, qty, isRequest }: Advice) {
    const all = isRequest ? [...this.known.values()].filter(({ request }) => request === advicesno) : [{ advicesno }];
    const own = all.flatMap((one) => this.instrsOf(one.advicesno));
    const sum = (of: (instr: InstrRow) => number) => add(0, ...own.map(of));
    const instructed = sum((instr) => (isWanted(instr) ? instr.instrqty : instr.matchqty));
    return {
      instructed,
      ordered: sum(({ orderqty }) => orderqty),
      matched: sum(({ matchqty }) => matchqty),
      amount: sum(({ matchamt }) => matchamt),
      left: Math.max(0, sub(qty, instructed)),
    };
  }

  private now(): number {
    const { date, time } = this.moment();
    return date * 1_000_000 + time;
  }
}

function timeOf(day: number): number {
  return Date.UTC(Math.floor(day / 10_000), (Math.floor(day / 100) % 100) - 1, day % 100);
}

function dayAfter(day: number, days: number): number {
  return Number(new Date(timeOf(day) + days * DAY).toISOString().slice(0, 10).replaceAll('-', ''));
}

/** What the managers of a project's product want today: some of it at any price, some within a limit, some too late. */
function seedWishes(project: Project, securities: Securities, today: number): Wish[] {
  const { projectid, busiflag, isActive, isFrozen } = project;
  const { stock, credit } = accountBusiFlag;
  if (!isActive || isFrozen || (busiflag !== stock && busiflag !== credit)) return [];
  const [first, , held] = seedHoldings(project, securities);
  const wish = (change: Pick<Wish, 'market' | 'stkcode' | 'name' | 'qty'> & Partial<Wish>) => ({
    ...{ projectid, bsflag: f.ZQMR, deadline: dayAfter(today, 3), ...change },
  });
  const sold = securities.get(held!.market, held!.code)!;
  const wishes = [
    wish({ market: first!.market, stkcode: first!.code, name: '加仓', qty: 10_000 }),
    wish({
      ...{ market: sold.market, stkcode: sold.code, name: '减持', qty: 2_000, bsflag: f.ZQMC, deadline: today },
      price: round(mul(sold.close, 0.95), 2),
    }),
  ];
  // of what it has sold short
  const owed = { market: marketType.sh, stkcode: String(603_010 + 10 * (projectid % 3)), bsflag: f.MQHQ };
  if (busiflag === credit) return [...wishes, wish({ ...owed, name: '归还融券', qty: 500 })];
  if (projectid % 12 !== 5) return wishes;
  const [abroad] = securities.of(({ market, isSuspended }) => market === marketType.ggt && !isSuspended);
  return [
    ...wishes,
    wish({ market: abroad!.market, stkcode: abroad!.code, name: '港股建仓', qty: abroad!.unit * 10 }),
    wish({ market: marketType.sh, stkcode: '204001', name: '现金管理', qty: 1_000, bsflag: f.NHG }),
    wish({ market: marketType.sh, stkcode: '175001', name: '增持债券', qty: 100, bsflag: f.BONDB }),
    wish({ market: marketType.sh, stkcode: '603000', name: '择机买入', qty: 3_000, deadline: dayAfter(today, -1) }),
  ];
}
