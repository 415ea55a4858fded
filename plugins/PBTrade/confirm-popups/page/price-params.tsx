/*
 * Draws one block of controls for each price group that the store names, and writes each choice
 * back through `store.choose`. The mode chosen for a group decides what follows it: one select for
 * a followed price, or a select for each market among the rows for a market price. Nothing is kept
 * here, so what is shown comes from the store alone.
 */
import { Dict, marketType, PriceMode } from '@ob/trade';
import { RadioGroup, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { followedPrices } from '../../rules/common/price-types';
import { modeOf, type PriceChoices, type PriceGroup, type PriceParamStore, typeOf } from '../common/price-params';
import './price-params.css';

type Texts = Readonly<Record<string, string>>;
/**
 * The keys of a dictionary become the values of the options. Keys that look like whole numbers
 * come first and in ascending order, whatever their order in the dictionary.
 */
const optionsOf = (texts: Texts) => Object.entries(texts).map(([value, label]) => ({ value, label }));

const names: Readonly<Record<PriceGroup, string>> = { stock: '价格类型', bond: '债券', HK: '港股', option: '价格模式' };
/**
 * The record has to name each `PriceGroup`, so a new group doesn't compile until it has its list
 * here and its text above.
 */
const followed: Readonly<Record<PriceGroup, readonly { value: string; label: string }[]>> = {
  stock: followedPrices,
  bond: optionsOf(Dict.bond_price_type_select),
  HK: optionsOf(Dict.HKStockPriceType),
  option: optionsOf(Dict.stockoption_follow_price_type),
};

interface MarketTypes {
  /**
   * Also the key in the store's choices under which the type for this market is kept.
   */
  readonly name: 'shMktPrice' | 'szMktPrice' | 'ntMktPrice';
  readonly label: string;
  readonly market: string;
  readonly types: Texts;
  /** Of options. */
  readonly ofOptions?: Texts;
}
/**
 * An entry without `ofOptions`, as 北交所, is left out for the option group.
 */
const ofMarkets: readonly MarketTypes[] = [
  {
    ...{ name: 'shMktPrice', label: '沪市', market: marketType.sh },
    ...{ types: Dict.minstr_price_type_sh_select, ofOptions: Dict.stockoption_price_type_sh },
  },
  {
    ...{ name: 'szMktPrice', label: '深市', market: marketType.sz },
    ...{ types: Dict.minstr_price_type_sz_select, ofOptions: Dict.stockoption_price_type_sz },
  },
  { name: 'ntMktPrice', label: '北交所', market: marketType.NT, types: Dict.market_price_nt },
];

/** How the rows of a confirmation are priced. What isn't among them isn't asked for. */
export const PriceParams = observer(function PriceParams({ store }: { store: PriceParamStore }) {
  const { groups, choices, markets } = store;
  // Makes the handler for one field: `choose('shMktPrice')` called with a value hands the store `{
  // shMktPrice: value }` and names no other choice.
  const choose = (name: keyof PriceChoices) => (value: string) => store.choose({ [name]: value });
  return (
    <div className="price-params">
      {groups.map((group) => {
        // Stock alone is headed 价格类型. Beside another group it has to be told apart and becomes 股票.
        const name = groups.length > 1 && group === 'stock' ? '股票' : names[group];
        const mode = choices[modeOf[group]];
        // A mode that the dictionary has no text for shows its bare value.
        const modes = store
          .modesOf(group)
          .map((value) => ({ value, label: (Dict.price_mode as Texts)[value] ?? value }));
        return (
          <span key={group} className="of">
            {name}
            <RadioGroup joined label={name} options={modes} value={mode} onChange={choose(modeOf[group])} />
            {mode === PriceMode.FOLLOW_PRICE && (
              <label>
                盘口档位
                <Select
                  aria-label={`${name}盘口档位`}
                  options={followed[group]}
                  value={choices[typeOf[group]]}
                  onChange={choose(typeOf[group])}
                />
              </label>
            )}
            {mode === PriceMode.MARKET_PRICE &&
              ofMarkets
                .filter(({ market, ofOptions }) => markets.has(market) && (group !== 'option' || ofOptions))
                .map(({ name: field, label, types, ofOptions = types }) => (
                  <label key={field}>
                    {label}
                    <Select
                      aria-label={label}
                      options={optionsOf(group === 'option' ? ofOptions : types)}
                      value={choices[field]}
                      onChange={choose(field)}
                    />
                  </label>
                ))}
          </span>
        );
      })}
    </div>
  );
});
