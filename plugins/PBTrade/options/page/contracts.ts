import { CacheStore } from '@ob/renderer';
import { ExchangeToMarket, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { type OptionSeries, seriesOf } from '../common/option-series';
import { type Contract, securityOf } from '../common/option-trade';

// The options that are listed, as this window has loaded them.

const LISTED = 50;
let loaded: { version: number; contracts: readonly Contract[]; series: readonly OptionSeries[] } | undefined;

function listed() {
  const { version } = CacheStore.stockOption;
  if (loaded?.version !== version) {
    const contracts = CacheStore.stockOption.values() as unknown as Contract[];
    loaded = { version, contracts, series: seriesOf(contracts) };
  }
  return loaded;
}

export const optionSeries = (): readonly OptionSeries[] => listed().series;

/** What a quote or a kept list names: there the exchange of options stands for their market. */
export function contractOf({ exchange, code }: TradeRow): ChosenSecurity | undefined {
  const market = textOf(ExchangeToMarket[numberOf(exchange)]);
  const contract = CacheStore.stockOption.get(market, textOf(code)) as Contract | undefined;
  return contract && securityOf(contract);
}

/** By the beginning of a code, or a part of the name. */
export function searchContracts(text: string): readonly ChosenSecurity[] {
  const wanted = text.trim().toUpperCase();
  const found = listed().contracts.filter(({ stkcode, name }) => stkcode.startsWith(wanted) || name.includes(wanted));
  return found.slice(0, LISTED).map(securityOf);
}
