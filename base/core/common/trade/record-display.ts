import { type BusinessProps, businessProps } from '../vocabulary/business-props';
import { marketType } from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import { type TradeRow, textOf } from './row';

// The names, sides and colours under which grids show a record.

type Shown = TradeRow | null | undefined;

/** Instructions hold their price in another field than orders and matches. */
export type RecordKind = 'instr' | 'order' | 'match';

const connectMarkets: Readonly<Record<string, string>> = { [marketType.szgt]: ' (深)', [marketType.ggt]: ' (沪)' };

/** The security's name. Hong Kong shares say which connect they trade through. */
export function getStkName(row: Shown): string {
  const name = textOf(row?.[PBDicts.FN_STKNAME]);
  return /\((深|沪)\)/.test(name) ? name : name + (connectMarkets[textOf(row?.[PBDicts.FN_MARKET])] ?? '');
}

export function getBsflagName(row: Shown, kind: RecordKind): string {
  return sideOf(row, kind)?.text ?? '';
}

export function getBsflagDirection(row: Shown, kind: RecordKind): '' | 'B' | 'S' {
  return sideOf(row, kind)?.direction ?? '';
}

export function getBsflagColor(row: Shown, kind: RecordKind): string {
  return row?.[PBDicts.FN_BSFLAG] ? sideOf(row, kind)?.color || 'white' : '';
}

/** Requests for a voting password have no price: the field says what is asked. */
export const passwordServices: Readonly<Record<string, Pick<BusinessProps, 'text' | 'direction' | 'color'>>> = {
  1: { text: '激活', direction: '', color: 'red' },
  2: { text: '挂失或重置', direction: '', color: 'green' },
};

function sideOf(row: Shown, kind: RecordKind) {
  const flag = textOf(row?.[PBDicts.FN_BSFLAG]);
  if (flag !== bsFlagConst.MMFWJH) return businessProps[flag];
  const price = row?.[kind === 'instr' ? PBDicts.FN_INSTRPRICE : PBDicts.FN_ORDERPRICE];
  return passwordServices[Number(price)] ?? businessProps[flag];
}

/** The customer's number in groups of four, so that it can be read aloud. */
export function getCustidGroups(row: Shown): string[] {
  return textOf(row?.[PBDicts.FN_CUSTID]).match(/.{1,4}/g) ?? [];
}

const specialTags: Readonly<Record<string, string>> = { 0: 'yellow-tag', 1: 'green-tag' };

/** The style class of a fund's mark. The field holds the code of a character: 48 is "0". */
export function getSpecialTag(row: Shown): string {
  const code = Number(row?.[PBDicts.FN_OTC_SP_TAG]);
  return code > 0 ? (specialTags[String.fromCharCode(code)] ?? '') : '';
}
