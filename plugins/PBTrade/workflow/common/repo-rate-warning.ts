/*
 * Picks the warning for a repo by market and rate. Shanghai looks at the rate alone; Shenzhen also
 * weighs the amount against the worth of the bonds, and adds the price it used or that there is
 * none.
 */
import {
  div,
  PBDicts as F,
  isRepurchaseAgreement,
  marketType,
  mul,
  numberOf,
  OriParamValue,
  round,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';

const SHANGHAI = '根据交易所规定，沪市回购利率在5%以上的应在交易申报中备注偏离原因。';
const SHENZHEN = '根据交易所规定，深市年化回购利率在 8%以上或折算比例高于 120%的，应在交易申报中备注原因。';
const HIGHEST = { shanghai: 5, shenzhen: 8, ratio: 1.2 };

/** What the exchanges want to be told of an agreed repo at this rate, in percent; '' where they want nothing. */
export function repoRateWarning(instr: TradeRow, rate: number, bond: TradeRow | undefined): string {
  if (!isRepurchaseAgreement(textOf(instr[F.FN_BSFLAG]))) return '';
  if (textOf(instr[F.FN_MARKET]) === marketType.sh) return rate > HIGHEST.shanghai ? SHANGHAI : '';
  if (textOf(instr[F.FN_MARKET]) !== marketType.sz) return '';
  const terms = OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK], OriParamValue.Module.Repurchase);
  // Terms from the parameter text win over the row's own fields of the same name.
  const { [F.FN_REPUR_EX_MATCHAMT]: amount, [F.FN_REPUR_EX_INSTRQTY]: qty } = { ...instr, ...terms };
  const value = numberOf(bond?.[F.FN_BOND_DIRTY_PRICE]) || 0;
  const worth = mul(numberOf(qty) || 0, value);
  // A missing price or quantity makes the worth 0; the ratio is then 0, without dividing by it.
  const ratio = worth ? round(div(numberOf(amount) || 0, worth), 2) : 0;
  const told = value ? `质押债券中证估值 = ${toFixed(value, 4)}` : '质押债券中证估值为空';
  if (rate > HIGHEST.shenzhen || ratio > HIGHEST.ratio) return `${SHENZHEN}\n${told}`;
  // A bond row without a price still gets a notice for reference; no bond row at all gets none.
  return bond && !value ? `${SHENZHEN}（仅供参考）\n${told}` : '';
}
