/*
 * Draws two parts of an order form: the choice of how an order is priced, and the line with the
 * day's price limits. The first keeps what is chosen in its own state and tells the caller of each
 * change, mode and price types separately. The second has no state: it works out everything from
 * the quote and the typed price on each render, and hands a clicked limit to `setPrice`.
 */
import { Dict, formatMoneyDefault, isConvertibleBond, numberOf, PriceMode, PriceType, type Quote } from '@ob/trade';
import { RadioGroup, Select, TabStrip } from '@ob/ui';
import { useState } from 'react';
import { calcRiseFallRate } from '../common/price-cage';
import { followedPrices, marketPriceTypes, type PriceTypeGroup } from '../common/price-types';
import './price-controls.css';

const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE } = PriceMode;

export interface PriceTypeSettingsProps {
  priceMode?: string;
  /** Which price is followed. */
  priceType?: string;
  priceTypeSH?: string;
  priceTypeSZ?: string;
  /** The modes, in the order of their tabs. */
  level1Tab?: readonly string[];
  /** Shanghai's orders can take the best price of either side: on the STAR market, and since registration for all. */
  useSTIPriceType?: boolean;
  onChangePriceMode?(mode: string): void;
  onChangePriceType?(value: string): void;
  onChangePriceTypeSH?(value: string): void;
  onChangePriceTypeSZ?(value: string): void;
}

/** How an order is priced. The caller hears each choice, and gives only the first ones. */
export function PriceTypeSettings(props: PriceTypeSettingsProps) {
  // Without a list from the caller there are three tabs: limit, market and followed price.
  const { level1Tab = [LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE], useSTIPriceType = false } = props;
  // Props count on the first render only. A caller who passes another `priceMode` later doesn't
  // move the tab; he has to mount the component anew. With an empty tab list the mode falls back
  // to the limit price.
  const [mode, setMode] = useState(props.priceMode ?? level1Tab[0] ?? LIMIT_PRICE);
  const [type, setType] = useState(props.priceType ?? PriceType.LAST_PRICE);
  // Both exchanges sit in one object under the names that the groups carry, so a group's `name`
  // finds its value here and its callback in `heard`. The keys of the two must stay the same.
  const [market, setMarket] = useState({
    priceTypeSH: props.priceTypeSH ?? PriceType.SHF,
    priceTypeSZ: props.priceTypeSZ ?? PriceType.SZA,
  });
  const heard = { priceTypeSH: props.onChangePriceTypeSH, priceTypeSZ: props.onChangePriceTypeSZ };

  return (
    <TabStrip
      className="price-modes"
      label="价格模式"
      tabs={level1Tab.map((id) => ({ id, label: Dict.price_mode[id] ?? id }))}
      value={mode}
      onChange={(chosen) => {
        setMode(chosen);
        props.onChangePriceMode?.(chosen);
      }}
    >
      {mode === MARKET_PRICE &&
        marketPriceTypes(useSTIPriceType).map((group) => (
          <MarketPriceTypes
            key={group.name}
            group={group}
            value={market[group.name]}
            onChange={(value) => {
              // The spread keeps the other exchange's choice; without it a click in one group
              // would clear the other.
              setMarket({ ...market, [group.name]: value });
              heard[group.name]?.(value);
            }}
          />
        ))}
      {mode === FOLLOW_PRICE && (
        <Select
          aria-label="跟盘价"
          options={followedPrices}
          value={type}
          onChange={(value) => {
            setType(value);
            props.onChangePriceType?.(value);
          }}
        />
      )}
    </TabStrip>
  );
}

interface MarketPriceTypesProps {
  group: PriceTypeGroup;
  value: string;
  onChange(value: string): void;
}

function MarketPriceTypes({ group: { title, rows }, value, onChange }: MarketPriceTypesProps) {
  // The rows are joined into one radio group, so one value is chosen across all of them.
  return (
    <fieldset className="market-price-types">
      <legend>{title}</legend>
      <RadioGroup label={title} options={rows.flat()} value={value} onChange={onChange} />
    </fieldset>
  );
}

export interface RiseAndFallAreaProps {
  quoteDetail?: Quote | undefined;
  inputPrice?: unknown;
  stkType?: string;
  /** Of the security's price. */
  decimals?: number;
  /** An algorithm chooses the price, so a click must not. */
  isQXAlgoAnyPrice?: boolean;
  setPrice(price: number): void;
}

/** How far the typed price is from yesterday's, and the day's limits. A click on one of these takes it over. */
export function RiseAndFallArea(props: RiseAndFallAreaProps) {
  const { quoteDetail, inputPrice, stkType = '', decimals = 2, isQXAlgoAnyPrice = false, setPrice } = props;
  // 0 stands for a limit that isn't known: no quote yet, or a value that is no number. Its button
  // then shows '--' and is disabled.
  const limits = [
    { title: '涨停', price: numberOf(quoteDetail?.maxrisevalue) || 0, className: 'up' },
    { title: '跌停', price: numberOf(quoteDetail?.maxdownvalue) || 0, className: 'down' },
  ];
  // One known limit is enough for the rate to be shown.
  const hasLimits = limits.some(({ price }) => price);
  // The 0 here only keeps the direction neutral. What the user sees without limits is '--', not
  // 0%.
  const rate = hasLimits ? calcRiseFallRate(inputPrice, quoteDetail) : 0;
  const direction = rate > 0 ? 'riseRate' : rate < 0 ? 'fallRate' : 'riseDownRate';
  // For display only: a click hands over the number itself, not this text. Convertible bonds get
  // three decimals whatever the caller says, so `decimals` of 2 still shows them with 3.
  const textOf = (price: number) => formatMoneyDefault(price, isConvertibleBond(stkType) ? 3 : decimals);
  return (
    <div className="rise-and-fall">
      <span className={direction}>{hasLimits ? `${rate}%` : '--'}</span>
      {limits.map(({ title, price, className }) => (
        <span key={title}>
          {title}:
          <button
            type="button"
            className={className}
            tabIndex={-1}
            disabled={!price || isQXAlgoAnyPrice}
            onClick={() => setPrice(price)}
          >
            {price ? textOf(price) : '--'}
          </button>
        </span>
      ))}
    </div>
  );
}
