import {
  bsFlagConst,
  businessProps,
  dirtyPrice,
  getAvailableQuantity,
  isBlankValue,
  type LbmAnswer,
  netpriceflag,
  numberOf,
  opTypeConst,
  PriceMode,
  PriceType,
  summarizeValidation,
  type TradeRow,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import { amountOf, missingOf } from './declarations';
import { filledIn } from './fixed-income';
import type { OrderRulesBase, RulesHost } from './order-rules-base';
import { seatOf } from './seats';

// Trades that two sides have agreed on: large ones, and those in preferred shares. An intention says whom to call.

interface NegotiatedHost extends RulesHost {
  queryTradePartner?(): Promise<readonly TradeRow[]>;
}

/** Both sides declare these with the same number. */
const agreed: readonly unknown[] = [
  ...[bsFlagConst.DZJYB, bsFlagConst.DZJYS, bsFlagConst.HBQRMR, bsFlagConst.HBQRMC],
  ...[bsFlagConst.QRWTMR, bsFlagConst.QRWTMC],
];
const intended: readonly unknown[] = [bsFlagConst.YXB, bsFlagConst.YXS];

const agreement = [
  ['targetSeat', '对方席号'],
  ['contractno', '约定编号'],
] as const;
const contact = [
  ['contactor', '联系人'],
  ['contactinfo', '联系方式'],
] as const;

/** Some forms write the number in another way. */
const withNumber = (input: TradeRow): TradeRow => ({
  ...input,
  contractno: input['contractno'] || input['contractNo'],
});

export class NegotiatedTradeRules {
  constructor(
    private readonly host: NegotiatedHost,
    private readonly orders: Pick<OrderRulesBase, 'instrOrderMulti'>,
  ) {}

  /** `isTrader`: what belongs to the other side is filled in later. */
  validate(input: TradeRow, isTrader = false): ValidationSummary {
    const known = withNumber(input);
    const isOpen = !isTrader && agreed.includes(input['bsFlag']);
    return summarizeValidation([
      ...filledIn(input),
      ...(isOpen ? agreement : []).map(([field, caption]) => ({
        ...{ isError: isBlankValue(known[field]), errorMsg: `请输入${caption}` },
        errorField: field,
      })),
    ]);
  }

  validateOptionParam(input: TradeRow): ValidationSummary {
    const fields = agreed.includes(input['bsFlag']) ? agreement : intended.includes(input['bsFlag']) ? contact : [];
    return missingOf(withNumber(input), fields);
  }

  getCalcInfo(input: TradeRow) {
    const nothing = { numAvail: 0, placeholder: '', tradePriceType: netpriceflag.netprice, price: null };
    const [market, stkcode, bsflag] = [input['market'], input['stkcode'], input['bsFlag']].map(textOf) as [
      string,
      string,
      string,
    ];
    const { cache } = this.host;
    const [asset, stockInfo] = [cache.asset(input['projectid']), cache.stock(market, stkcode)];
    if (!asset || !stockInfo || !(numberOf(input['price']) > 0)) return nothing;
    const price = dirtyPrice(cache, market, stkcode, numberOf(input['price']));
    const numAvail = getAvailableQuantity(cache, { asset, stockInfo, price, bsflag });
    const isBuy = businessProps[bsflag]?.opType === opTypeConst.Buy;
    return { ...nothing, numAvail, placeholder: `${isBuy ? '可买' : '可卖'}${numAvail}` };
  }

  getTradeAvaliCalcInfo(input: TradeRow) {
    return this.getCalcInfo(input);
  }

  getSeat(projectid: unknown, market: string): string {
    return seatOf(this.host.cache, projectid, market);
  }

  async queryTradePartner(): Promise<readonly TradeRow[]> {
    return (await this.host.queryTradePartner?.()) ?? [];
  }

  /** Sends what its check lets pass. Else it rejects with what was found. */
  async instrOrder(input: TradeRow): Promise<LbmAnswer[]> {
    const { projectid, price, num, market, stkcode, bsFlag, priceMode = PriceMode.LIMIT_PRICE } = input;
    const isTrader = this.host.isTrader(projectid, textOf(bsFlag), textOf(market));
    const found = this.validate(input, isTrader);
    if (!found.shouldDoOrder) throw found;
    const { contractno = '', targetSeat = '', targetSecUid = '', contactor = '', contactinfo = '' } = withNumber(input);
    const { isReductionType, risk_precalc = 0, investstrategy = '', ori_paramvalue = '{}' } = input;
    return this.orders.instrOrderMulti({
      datas: [
        {
          ...{ projectid, combid: 0, pricemode: priceMode, pricetype: PriceType.SUBPIRCETYPE },
          ...{ price: amountOf(price), instrqty: amountOf(num), market, stkcode, bsflag: bsFlag, ori_paramvalue },
        },
      ],
      params: {
        ...{ contractno: contractno ?? '', targetseat: targetSeat, targetsecuid: targetSecUid },
        ...{ contactor, contactinfo, risk_precalc, investstrategy },
        ...(isBlankValue(isReductionType) ? {} : { reduction_type: isReductionType }),
      },
    });
  }
}
