import {
  type Account,
  bsFlagConst,
  PBDicts as F,
  ftPositionType,
  getAvlQty,
  getFtBuySellAndDirection,
  getFtMarginRate,
  type LbmAnswer,
  mul,
  numberOf,
  PB_GSDT_BUSIN_CLASS,
  PriceMode,
  PriceType,
  risk_precalc,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { successOf } from './answers';
import type { InstrOrderRequest } from './instr-requests';
import { InstrRules } from './instr-rules';
import type { OrderInput } from './order-form';
import { numbersOf } from './order-quantities';
import type { RulesHost } from './order-rules-base';

/** The value of a form for futures. */
export interface FuturesOrderInput extends OrderInput {
  readonly qty?: number;
  readonly hedgeFlag?: string;
  readonly schemeid?: unknown;
  readonly schemename?: string;
  /** Whether today's lots are closed first. */
  readonly td_close?: string;
}

/** Whose lots a flag opens or closes. */
const positions: Readonly<Record<string, { side: string; opens: boolean }>> = {
  [bsFlagConst.MRKC]: { side: ftPositionType.Long, opens: true },
  [bsFlagConst.MCPC]: { side: ftPositionType.Long, opens: false },
  [bsFlagConst.MCKC]: { side: ftPositionType.Short, opens: true },
  [bsFlagConst.MRPC]: { side: ftPositionType.Short, opens: false },
};

/** Futures: lots are opened on margin, and closed on the side on which they are held. */
export class FuturesRules {
  /** What is done with instructions that are there. */
  private readonly instrs: InstrRules;

  constructor(private readonly host: RulesHost) {
    this.instrs = new InstrRules(host);
  }

  /** One row an account. */
  calcOrderData(input: FuturesOrderInput): { datas: TradeRow[]; market: string; hedgeFlag: string } {
    const { market = '', stkcode = '', hedgeFlag = '0', funds = [] } = input;
    if (!stkcode) return { datas: [], market, hedgeFlag };
    const { cache } = this.host;
    const lots = numbersOf({ input: { ...input, num: input.num ?? input.qty }, cache, security: undefined });
    return { datas: funds.map(({ asset }, index) => this.rowOf(input, asset, lots[index]!)), market, hedgeFlag };
  }

  private rowOf(input: FuturesOrderInput, asset: Account, qty: number): TradeRow {
    const { market = '', stkcode = '', bsflag = bsFlagConst.MRKC, hedgeFlag = '0' } = input;
    const { side, opens } = positions[bsflag] ?? positions[bsFlagConst.MRKC]!;
    const { buysell, direction } = getFtBuySellAndDirection(bsflag);
    const { cache } = this.host;
    const price = numberOf(input.price as number) || 0;
    const contrVal = round(mul(price, qty, cache.futures(market, stkcode)?.convertunit || 1), 2);
    const rate = opens ? (getFtMarginRate(cache, asset.projectid, market, stkcode, hedgeFlag, side) ?? 0) : 0;
    const most = this.mostOf(input, asset, { side, opens });
    return {
      ...{ fund: asset.detail ?? { projectid: asset.projectid }, projectid: asset.projectid, market, stkcode },
      ...{ stkName: input.stkName, bsflag, buysell, direction, hedgeFlag, price, qty, calcQty: most, contrVal },
      ...{ pricemode: input.priceMode ?? PriceMode.LIMIT_PRICE, pricetype: input.priceType || PriceType.LAST_PRICE },
      ...{ schemeid: input.schemeid || 0, schemename: input.schemename ?? '', td_close: input.td_close },
      money: round(mul(contrVal, rate), 2),
      remark: qty > most ? `指令数量超出账户最大可${opens ? '开' : '平'}数量${most}手，请确认核实` : '',
    };
  }

  private mostOf(input: FuturesOrderInput, asset: Account, { side, opens }: { side: string; opens: boolean }): number {
    const { market = '', stkcode = '', hedgeFlag, price, priceMode = '' } = input;
    const { cache } = this.host;
    if (opens) return getAvlQty(cache, { market, stkcode, hedgeFlag, price, priceMode }, asset, side);
    const held = cache.holdingsOf(asset.projectid, market, stkcode);
    return numberOf(held.find((row) => textOf(row[F.FN_DIRECTION]) === side)?.[F.FN_T0STKAVL]) || 0;
  }

  instrOrderMulti({ params, ...request }: InstrOrderRequest): Promise<LbmAnswer[]> {
    return this.instrs.instrOrderMulti({
      ...request,
      params: { businclass: PB_GSDT_BUSIN_CLASS.FUTURE, ...params },
    });
  }

  /** Tries rows against the risk rules. */
  tryCheckRisk(rows: readonly TradeRow[]): Promise<LbmAnswer[]> {
    const datas = rows.map(({ projectid, market, stkcode, bsflag, price, num, hedgeflag }) => ({
      ...{ projectid, combid: 0, market, stkcode, bsflag, price, qty: num, hedgeflag },
      ...{ pricemode: PriceMode.LIMIT_PRICE, pricetype: PriceType.LAST_PRICE },
    }));
    return this.instrOrderMulti({ datas, params: { risk_precalc } });
  }

  /** Opens, renames or ends a scheme. A refusal rejects. */
  managerSchemeInfo({ action, schemeInfo }: { action: unknown; schemeInfo: TradeRow }): Promise<LbmAnswer> {
    return successOf((callback) => this.host.requests.managerSchemeInfo(action, schemeInfo, callback));
  }

  calcApproveData: InstrRules['calcApproveData'] = (selected) => this.instrs.calcApproveData(selected);
  approveOrder: InstrRules['approveOrder'] = (approval) => this.instrs.approveOrder(approval);
  calcCancelData: InstrRules['calcCancelData'] = (selected) => this.instrs.calcCancelData(selected);
  cancelOrder: InstrRules['cancelOrder'] = (selected) => this.instrs.cancelOrder(selected);
}
