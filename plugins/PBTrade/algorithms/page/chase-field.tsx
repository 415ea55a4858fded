/*
 * Draws the form rows in which a user sets how an automatic chase goes on. The component keeps no
 * state of its own: its controls read from the store that is passed in and write back through
 * setVal, and observer draws them again when what they read changes. Options from the caller are
 * offered to the store after rendering, and the lists of modes and prices are then read from
 * store.offered.
 */
import { Dict, marketType, PriceMode } from '@ob/trade';
import { FormRow, NumberField, type Option, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { marketPriceTypesOf } from '../../rules/common/price-types';
import type { ChaseOptions } from '../common/chase-options';
import type { AutoAddOrderParamStore } from '../common/chase-store';

/**
 * Each field names the store's own property for that market, so one map can read and write all
 * three; `as const` keeps the names literal, which store[field] needs to type-check.
 */
const exchanges = [
  { market: marketType.sh, field: 'priceTypeSH', label: '沪市' },
  { market: marketType.sz, field: 'priceTypeSZ', label: '深市' },
  { market: marketType.NT, field: 'priceTypeNT', label: '北交所' },
] as const;

export interface ChaseFieldProps {
  store: AutoAddOrderParamStore;
  /** How the orders may be priced, where that isn't as for shares. */
  options?: ChaseOptions | undefined;
  /** Only this market's kinds of market order are of interest. */
  market?: string | undefined;
  /** Shanghai takes the best price of either side. */
  hasOwnPrices?: boolean;
}

/** How an automatic chase goes on: how often, how soon, and at which price. */
export const ChaseField = observer(function ChaseField(props: ChaseFieldProps) {
  // The default is asked for in each render where the caller passes nothing; a false that is
  // passed stays false.
  const { store, options, market, hasOwnPrices = tradeCacheStore.isRegistration() } = props;
  // Runs again when the store or the options object is another one, so a caller that builds the
  // object while rendering has it offered each time.
  useEffect(() => {
    if (options) store.offer(options);
  }, [store, options]);
  const { priceMode, offered } = store;
  const isMarket = priceMode === PriceMode.MARKET_PRICE;
  return (
    <>
      <FormRow group label="追单">
        <NumberField
          aria-label="追单次数"
          decimals={0}
          unit="次"
          value={store.textOf('num')}
          onChange={(num) => store.setVal({ num })}
        />
        <NumberField
          aria-label="追单间隔"
          decimals={0}
          unit="秒"
          value={store.textOf('interval')}
          onChange={(interval) => store.setVal({ interval })}
        />
      </FormRow>
      <FormRow group label="追单价格">
        <Select
          aria-label="追单价格模式"
          options={optionsOf(offered.mode)}
          value={priceMode}
          onChange={(mode) => store.setVal({ priceMode: mode })}
        />
        {isMarket ? (
          exchanges
            .filter((exchange) => !market || exchange.market === market)
            .map(({ field, label, market: of }) => (
              <Select
                key={field}
                aria-label={`${label}市价方式`}
                options={[...marketPriceTypesOf(of, hasOwnPrices)]}
                value={store[field]}
                onChange={(type) => store.setVal({ [field]: type })}
              />
            ))
        ) : (
          <Select
            aria-label="追单盘口"
            options={optionsOf(offered.type)}
            value={store.priceType}
            onChange={(priceType) => store.setVal({ priceType })}
          />
        )}
      </FormRow>
    </>
  );
});

/** In the order in which the prices stand everywhere. */
function optionsOf(names: Readonly<Record<string, string>>): Option[] {
  // Names that Dict.price_type lacks come first, in their own order, then the known ones in the
  // order of the dictionary: x, b and a, with a listed before b there, become x, a, b.
  const known = Object.keys(Dict.price_type).filter((value) => value in names);
  const others = Object.keys(names).filter((value) => !known.includes(value));
  return [...others, ...known].map((value) => ({ value, label: names[value]! }));
}
