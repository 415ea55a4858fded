import { User } from '@ob/renderer';
import {
  dirtyPrice,
  PBDicts as F,
  formatMoneyDefault,
  getBsflagName,
  isAwaitTrader,
  isRateBondType,
  mul,
  notOrdered,
  numberOf,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { confirm } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { bothWays } from '../../rules/common/bond-face';
import { execFieldsOf } from '../common/exec-types';
import type { PassCheck } from '../common/pass-checks';
import './approve-instructions.css';

const keyOf = (row: TradeRow) => [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])] as const;

function isRateBond(row: TradeRow): boolean {
  const security = tradeCacheStore.stock(...keyOf(row));
  return isRateBondType(textOf(security?.['hs_scu_stktype'] || security?.stktype));
}

/**
 * A government bond is dealt in large sums at a clean price: whoever gives its order to the exchange sees first what it
 * comes to, part by part. Services that act by themselves leave these to him.
 */
export const rateBonds: PassCheck = {
  isForParts: true,
  needed: (rows) => rows.filter((row) => isAwaitTrader(row, User.PB_USERINFO.uid) && isRateBond(row)),
  async run(rows) {
    const message = (
      <>
        以下利率债将委托至交易所，请核对面额和金额：
        {rows.map((row) => (
          <span key={textOf(row[F.FN_KID])} className="rate-bond">
            {getBsflagName(row, 'instr')} {textOf(row[F.FN_STKNAME])} {textOf(row[F.FN_STKCODE])}
            <b>{bothWays(notOrdered(row))}</b>
            {costOf(row)}
          </span>
        ))}
      </>
    );
    const agreed = await confirm({ title: '利率债委托确认', message, confirmText: '继续委托', comesByItself: true });
    return new Map(agreed ? rows.map((row) => [row[F.FN_KID], {}]) : []);
  },
};

/** With the interest that has accrued. Declared bonds have a price too, others may follow the market's. */
function costOf(row: TradeRow): string {
  const price = numberOf(row[F.FN_INSTRPRICE]);
  const isPriced = execFieldsOf(row).price && textOf(row[F.FN_PRICEMODE]) !== PriceMode.ANY_PRICE && price > 0;
  if (!isPriced) return '按市价成交';
  const cost = mul(dirtyPrice(tradeCacheStore, ...keyOf(row), price), notOrdered(row));
  return `价格 ${price}，含应计利息约 ${formatMoneyDefault(cost, 2)} 元`;
}
