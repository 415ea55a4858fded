import { add, div, round, sub } from '../../core/common/decimal';
import { formatMoneyDefault } from '../../core/common/format';
import { type TradeRow, textOf } from '../../core/common/trade/row';

// What a product consists of.

export interface AssetClass {
  readonly label: string;
  readonly field: string;
  readonly description: string;
  readonly colour: string;
}

export const assetClasses: readonly AssetClass[] = [
  { label: '现金', field: 'cash_asset', description: '现金资产', colour: '#24A83C' },
  { label: 'A股', field: 'stk_asset', description: '沪深A股总市值', colour: '#395BA6' },
  { label: '港股', field: 'stk_asset_hk', description: '港股总市值', colour: '#F55A5A' },
  { label: '基金', field: 'fund_asset', description: '场内、场外基金总市值', colour: '#49AD92' },
  { label: '债券', field: 'bond_asset', description: '债券总市值', colour: '#646FE8' },
  { label: '期货', field: 'ft_asset', description: '期货总权益', colour: '#F7A343' },
  { label: '债券回购', field: 'bb_asset', description: '质押式回购、协议回购、三方回购总金额', colour: '#D9DFEB' },
  { label: '期权', field: 'opt_asset', description: '期权总权益', colour: '#599BFF' },
  { label: '其他', field: 'other_asset', description: '场外资产总权益', colour: '#4B5180' },
];

export interface AssetShare extends AssetClass {
  readonly amount: number;
  /** Of all of them, as a fraction; nothing where they come to nothing. */
  readonly share: number | undefined;
}

/** The classes that there is something of. What was borrowed is less than nothing, and stands with the others. */
export function filterAssets(product: TradeRow | undefined): AssetShare[] {
  const present = assetClasses.flatMap((kind) => {
    const amount = amountOf(product?.[kind.field]);
    return amount ? [{ ...kind, amount }] : [];
  });
  const total = present.reduce((all, { amount }) => add(all, amount), 0);
  return present.map((kind) => ({ ...kind, share: total > 0 ? div(kind.amount, total) : undefined }));
}

/** An amount that the firm told; nothing where it told none. */
export function amountOf(value: unknown): number | undefined {
  const text = textOf(value).trim();
  const number = Number(text);
  return text && Number.isFinite(number) ? number : undefined;
}

/** The same as users read it. */
export function shown(value: unknown): string {
  const amount = amountOf(value);
  return amount === undefined ? '--' : formatMoneyDefault(amount);
}

/** The sum of a figure, or nothing when one of them isn't known. */
export function sumOf(products: readonly TradeRow[], field: string): number | undefined {
  let sum = 0;
  for (const product of products) {
    const amount = amountOf(product[field]);
    if (amount === undefined) return undefined;
    sum = add(sum, amount);
  }
  return products.length ? sum : undefined;
}

/** How far a value has come since the first one, as a fraction: 0.0316. */
export function changeSince(first: number, value: number): number {
  return round(div(sub(value, first), first), 6);
}
