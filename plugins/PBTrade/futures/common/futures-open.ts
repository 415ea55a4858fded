import {
  bsFlagConst,
  PBDicts as F,
  ftHedgeFlag,
  ftPositionType,
  futures_sub_type_val,
  numberOf,
  PriceMode,
  PriceType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ContractOption } from '../../confirm-popups/common/confirmation';
import type { FuturesRules } from '../../rules/common/futures-rules';
import type { RulesCache } from '../../rules/common/order-form';
import { otherPrice } from './futures-close';

// More of what is held: in the same contract, or in another one of its kind, as when its last day comes near.

export interface ListedContract {
  readonly market: string;
  readonly stkcode: string;
  readonly name: string;
  readonly productid: string;
  readonly expiredate: string;
}

/** The contracts of the same kind, the one that ends first before the others. */
export function contractsLike(
  all: readonly ListedContract[],
  { market, stkcode }: Pick<ListedContract, 'market' | 'stkcode'>,
): readonly ListedContract[] {
  const held = all.find((one) => one.market === market && one.stkcode === stkcode);
  return all
    .filter((one) => held && one.market === market && one.productid === held.productid)
    .sort((a, b) => a.expiredate.localeCompare(b.expiredate));
}

type Rules = Pick<FuturesRules, 'calcOrderData'>;

/** Orders that open as much as is held, on the same side, at the best price of the other one. */
export function openRows(
  cache: Pick<RulesCache, 'quote' | 'asset'>,
  rules: Rules,
  all: readonly ListedContract[],
  holdings: readonly TradeRow[],
): TradeRow[] {
  return holdings.flatMap((holding) => {
    const [market, stkcode] = [textOf(holding[F.FN_MARKET]), textOf(holding[F.FN_STKCODE])];
    const isShort = holding[F.FN_DIRECTION] === ftPositionType.Short;
    const row: TradeRow = {
      ...{ projectid: holding[F.FN_PROJECTID], market, bsflag: isShort ? bsFlagConst.MCKC : bsFlagConst.MRKC },
      ...{ pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.MATCH_PRICE_ONE },
      ...{ qty: numberOf(holding[F.FN_T0STKAVL]) || 0, td_close: futures_sub_type_val.YESTER },
      hedgeFlag: textOf(holding[F.FN_HEDGEFLAG]) || ftHedgeFlag.spec,
      ...{ schemeid: holding[F.FN_SCHEMEID] || 0, schemename: holding[F.FN_SCHEMENAME] || '' },
    };
    const opts = contractsLike(all, { market, stkcode }).map((contract): ContractOption => {
      const price = otherPrice(cache, contract, !isShort);
      const own = { stkcode: contract.stkcode, stkName: contract.name, price };
      return { value: contract.stkcode, label: contract.name, row: own };
    });
    const held = opts.find(({ value }) => value === stkcode);
    return held ? [reckonOpening(cache, rules, { ...row, ...held.row, kid: holding[F.FN_KID], opts, holding })] : [];
  });
}

/** What it takes of the account now. */
export function reckonOpening(cache: Pick<RulesCache, 'asset'>, rules: Rules, row: TradeRow): TradeRow {
  const asset = cache.asset(row['projectid']);
  if (!asset) return row;
  const { market, stkcode, stkName, bsflag, hedgeFlag, pricemode, pricetype, price, qty } = row;
  const [reckoned] = rules.calcOrderData({
    ...{ market: textOf(market), stkcode: textOf(stkcode), stkName: textOf(stkName), bsflag: textOf(bsflag) },
    ...{ hedgeFlag: textOf(hedgeFlag), priceMode: textOf(pricemode), priceType: textOf(pricetype) },
    ...{ price: numberOf(price), num: numberOf(qty), funds: [{ asset }] },
  }).datas;
  const { schemeid, schemename, td_close } = row;
  return { ...row, ...reckoned, schemeid, schemename, td_close };
}
