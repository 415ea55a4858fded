/*
 * Puts the settings of a chase into three labelled texts: how often, at what interval and at which
 * price. `chaseItems` writes the first two itself, with 0 for what is missing, and leaves the
 * price to `priceText`.
 */
import { numberOf, textOf } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import { offsetType, PriceMode } from '../../core/common/vocabulary/codes/orders';

/** How something is chased, by whatever names it was told. */
export interface ChaseTerms {
  readonly num?: unknown;
  readonly interval?: unknown;
  readonly priceMode?: unknown;
  readonly priceType?: unknown;
  readonly priceTypeSZ?: unknown;
  readonly priceTypeSH?: unknown;
  readonly priceTypeNT?: unknown;
  readonly offsettype?: unknown;
  readonly offset?: unknown;
}

/** The same in words. */
export function chaseItems(chase: ChaseTerms): readonly { readonly label: string; readonly value: string }[] {
  return [
    { label: '追单次数', value: `${textOf(chase.num) || 0}次` },
    { label: '追单间隔', value: `${textOf(chase.interval) || 0}秒` },
    { label: '追单盘口', value: priceText(chase) },
  ];
}

function priceText({ priceMode, priceType, offsettype, offset, ...of }: ChaseTerms): string {
  const types: Readonly<Record<string, string>> = Dict.price_type;
  const name = (type: unknown) => types[textOf(type)] ?? '-';
  // At market price each market has its own type, '-' if unknown, and `priceType` and the offset
  // are ignored.
  if (textOf(priceMode) === PriceMode.MARKET_PRICE) {
    return `市价 深圳:${name(of.priceTypeSZ)} 上海:${name(of.priceTypeSH)} 北交所:${name(of.priceTypeNT)}`;
  }
  const isRate = textOf(offsettype) === offsetType.rate;
  const by = `${textOf(offset)}${isRate ? '%' : ''}`;
  // An offset of 0.5 by rate adds ' 按比例偏移0.5%', by price ' 按价格偏移0.5', and a zero one nothing.
  const shifted = numberOf(offset) ? ` ${isRate ? '按比例偏移' : '按价格偏移'}${by}` : '';
  const mode = (Dict.price_mode as Readonly<Record<string, string>>)[textOf(priceMode)] ?? '跟盘价';
  // Without a known type or an offset a space would be left at the end.
  return `${mode} ${types[textOf(priceType)] ?? ''}${shifted}`.trimEnd();
}
