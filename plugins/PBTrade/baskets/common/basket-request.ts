import {
  add,
  bsFlagConst,
  CashType,
  PBDicts as F,
  OriParamValue,
  opTypeConst,
  outcomeIn,
  outcomesIn,
  PriceMode,
  processLog,
  type RowOutcome,
  risk_precalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ComplianceAnswer } from '../../confirm-popups/common/compliance';
import { withCompliance } from '../../confirm-popups/common/compliance';
import type { SendOrderHost } from '../../confirm-popups/common/send-order';
import { queryOf } from '../../order-entry/common/code-templates';
import { isOnMargin } from '../../rules/common/basket-money';
import { amountOf, flagOf, sideOf } from '../../rules/common/basket-quantities';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { BasketRules } from '../../rules/common/minstr-rules';
import type { RequestWishes } from '../../rules/common/order-request';
import type { BasketValues } from './basket-choice';

// A basket as it is sent: one request for each account and scheme, made of what the preview showed when the button was
// pressed. The firm may refuse single securities of it.

const { TradePanel } = OriParamValue.Module;

/** What is asked about: an instruction of many securities. */
export interface BasketLine extends TradeRow {
  /** The preview's rows. */
  readonly shares: readonly TradeRow[];
  readonly schemeid: string;
}

export function basketLines(
  rules: Pick<BasketRules, 'createOrderDataMulti'>,
  rows: readonly TradeRow[],
  values: BasketValues,
): BasketLine[] {
  const { opType } = values;
  return rules
    .createOrderDataMulti({ datas: rows, form: { opType } })
    .multiAccount.map(({ rows: shares, schemeid }) => {
      const sum = (field: string) => add(0, ...shares.map((row) => amountOf(row, field)));
      const [first = {}] = shares;
      const lacking = amountOf(first, 'lacking');
      return {
        ...{
          kid: `${textOf(first[F.FN_PROJECTID])}_${schemeid}`,
          projectid: first[F.FN_PROJECTID],
          schemeid,
          shares,
          opType,
        },
        ...{ schemename: first[F.FN_SCHEMENAME], shareCount: shares.length, market: '', stkcode: '', pricemode: '' },
        ...{ qty: sum(F.FN_INSTRQTY), money: sum(F.FN_INSTRAMT), bsflag: flagOf(first) },
        remark: lacking ? `可用资金不足，尚缺${lacking}元` : '',
      };
    });
}

/** On margin: so many are bought all the same, though they can't be financed. */
export const ownPurchases = (lines: readonly BasketLine[]): number =>
  lines
    .filter(({ opType }) => isOnMargin(textOf(opType)))
    .flatMap(({ shares }) => shares)
    .filter((row) => sideOf(row) === opTypeConst.Buy && flagOf(row) !== bsFlagConst.RZMR).length;

export interface BasketTerms {
  readonly values: BasketValues;
  /** What the compliance service said to single securities. */
  readonly risks: readonly ComplianceAnswer[];
}

/** The securities of the lines that go out, with what the compliance service said to them. */
export const checkedIn = (lines: readonly TradeRow[], risks: BasketTerms['risks']): TradeRow[] =>
  withCompliance(
    (lines as readonly BasketLine[]).flatMap(({ shares }) => shares),
    risks,
  );

/** Each with parameters of its own. */
export function basketRequest(
  rules: Pick<BasketRules, 'createOrderDataMulti'>,
  { shares, schemeid }: BasketLine,
  { values, risks }: BasketTerms,
  { remark = '', isTrial, algorithm }: RequestWishes,
): InstrOrderRequest {
  const { opType, hasPlan, plan, templetType, stock } = values;
  const isAnyPrice = (algorithm as TradeRow | undefined)?.['priceMode'] === PriceMode.ANY_PRICE;
  const datas = withCompliance(shares, risks).map((row) => sharesOf(row, values, isAnyPrice));
  const form = { opType, ...(hasPlan && { schemeName: plan }) };
  const { params, multiAccount } = rules.createOrderDataMulti({ datas, form, paramStore: algorithm });
  return {
    datas: multiAccount.flatMap(({ data }) => data),
    params: {
      ...params,
      ...(stock && { queryparam: queryOf(templetType, stock) }),
      ...{ schemeid, investstrategy: remark, risk_precalc: isTrial ? risk_precalc : 0 },
    },
  };
}

function sharesOf(row: TradeRow, values: BasketValues, isAnyPrice: boolean): TradeRow {
  const { opType, num, numType, templetType } = values;
  const isSpecial = flagOf(row) === bsFlagConst.ZXRQMC;
  const cash_type = isSpecial ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH;
  const { serialNum, pellmarStatus, schemename, schemeid } = row;
  return {
    ...row,
    ...(isAnyPrice && { [F.FN_PRICEMODE]: PriceMode.ANY_PRICE, [F.FN_PRICETYPE]: '', [F.FN_INSTRPRICE]: 0 }),
    ...(isSpecial && { cashgroup_prop: cash_type }),
    ori_paramvalue: OriParamValue.setVal('{}', TradePanel, {
      ...{ cash_type, inputNum: num, numType, opType, templetType: templetType === 'position' ? '' : templetType },
      ...(templetType === 'position' && { schemeid: textOf(schemeid) === '0' ? '' : schemeid, schemename }),
      ...(serialNum ? { pellmar: { status: pellmarStatus, serialNum } } : {}),
    }),
  };
}

/** One request a line, all at once. Each of its securities gets an outcome of its own. */
export async function sendLines(
  host: Pick<SendOrderHost, 'send'>,
  lines: readonly TradeRow[],
  requestOf: (line: TradeRow) => InstrOrderRequest,
): Promise<RowOutcome[]> {
  const sent = (lines as readonly BasketLine[]).map(async (line) => {
    const unknown = () => line.shares.map((row) => outcomeIn(row, undefined));
    try {
      const [answer] = await host.send(requestOf(line));
      return answer ? outcomesIn(line.shares, answer) : unknown();
    } catch (error) {
      processLog.error('[sendLines] it is unknown whether this basket went out', line, error);
      return unknown();
    }
  });
  return (await Promise.all(sent)).flat();
}
