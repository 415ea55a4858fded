/*
 * Draws the controls that narrow a list and turns what the user does in them into choices of the
 * catalog. The controls keep no values themselves: they read them from `catalog.search` and write
 * them through `catalog.choose`, and the bar is drawn again when the search tells of an update.
 * Which control is drawn depends on the kind of the filter, and the codes of a plain filter and of
 * one with modes go through the same component.
 */
import { useEffect, useReducer } from 'react';
import { textOf } from '../../core/common/trade/row';
import { MultipleCombobox } from '../../ui/page/fields/comboboxes';
import { DateInput } from '../../ui/page/fields/date-input';
import { RangeInput } from '../../ui/page/fields/number-input';
import type { Security } from '../../ui/page/fields/stock-field';
import { StockInput, type StockInputProps } from '../../ui/page/fields/stock-input';
import { Checkbox } from '../../ui/page/kit/checks';
import { Select } from '../../ui/page/kit/select';
import { TextField } from '../../ui/page/kit/text-field';
import type { FilterCatalog, PageSearch } from '../common/filter-catalog';
import { ALL, type CodesFilter, type ListFilter } from '../common/list-filter';
import { ShowList } from './show-list';

export interface FilterBarProps {
  catalog: FilterCatalog;
  search: PageSearch;
  /** For the fields of securities: only these. */
  optionArr?: StockInputProps['optionArr'];
}

/** The filters of a list, and before them the list by which users show and hide them. */
export function ListFilters({ catalog, search, optionArr }: FilterBarProps) {
  // The number is read nowhere. Raising it makes React draw again, as an update of the search
  // needn't come with new props.
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  // Listens to the search it was given and lets go of it when another comes or the bar goes, or a
  // search no longer shown would still cause drawing.
  useEffect(() => {
    const listening = search.event.on('update', drawAgain);
    return () => listening.dispose();
  }, [search]);
  // A key without a filter appears in the list of filters under its own name. Among the shown keys
  // each must have a filter, as the control reads its kind at once.
  return (
    <div role="search" className="list-filters">
      {search.isConfigurable && (
        <ShowList
          items={search.keys.map((key) => ({
            key,
            label: catalog.filters[key]?.name ?? key,
            isShown: Boolean(catalog.searchConfShow[key]),
          }))}
          onChange={(key, isShown) => catalog.changeSearchConfShow({ ...catalog.searchConfShow, [key]: isShown })}
        />
      )}
      {search.shown.map((key) => (
        <FilterControl key={key} {...{ catalog, optionArr }} filter={catalog.filters[key]!} />
      ))}
    </div>
  );
}

interface ControlProps {
  catalog: FilterCatalog;
  filter: ListFilter;
  optionArr: StockInputProps['optionArr'];
}

function FilterControl({ catalog, filter, optionArr }: ControlProps) {
  const { search } = catalog;
  // Kinds without a case of their own get a text field.
  switch (filter.kind) {
    case 'codes':
      return <Codes catalog={catalog} filter={filter} />;
    case 'one':
      // What comes back is made a number before the filter gets it, so the options of such a
      // filter are told apart by numbers.
      return (
        <Select
          aria-label={filter.name}
          options={filter.options()}
          value={filter.chosen(search)}
          onChange={(place) => catalog.choose(filter.choose(Number(place)))}
        />
      );
    // The mode is a place in `modes`: the second has the value 1, and the same 1 picks the filter
    // whose codes stand beside it.
    case 'either':
      return (
        <>
          <Select
            className="narrow"
            aria-label={`${filter.name}类别`}
            options={filter.modes.map(({ label }, value) => ({ label, value }))}
            value={filter.mode(search)}
            onChange={(mode) => catalog.choose(filter.chooseMode(mode, search))}
          />
          <Codes catalog={catalog} filter={filter.modes[filter.mode(search)]!.filter} />
        </>
      );
    case 'check':
      return (
        <Checkbox checked={Boolean(search[filter.field])} onChange={(isOn) => catalog.choose({ [filter.field]: isOn })}>
          {filter.name}
        </Checkbox>
      );
    case 'range': {
      // Brings nothing, a single value and a pair to the same form. Nothing gives two empty texts,
      // a lone 5 becomes the least with an empty most, and 5 and 10 fill both.
      const [least = '', most = ''] = [search[filter.field] ?? []].flat().map(textOf);
      return (
        <RangeInput
          label={filter.name}
          decimals={filter.decimals}
          placeholders={['最小值', '最大值']}
          values={[least, most]}
          onChange={(values) => catalog.choose({ [filter.field]: values })}
        />
      );
    }
    case 'date':
      return (
        <DateInput
          aria-label={filter.name}
          placeholder={filter.name}
          value={textOf(search[filter.field])}
          onChange={(day) => catalog.choose({ [filter.field]: day })}
        />
      );
    case 'security':
      // A cleared field is stored as an empty text and not as a security without a code. Of a
      // chosen one only code, market and name are kept.
      return (
        <StockInput
          {...{ optionArr, placeholder: filter.placeholder, 'aria-label': filter.name, ...filter.from }}
          value={(search[filter.field] as Security | undefined) ?? ''}
          onInputStock={({ stkcode, market, name }) =>
            catalog.choose({ [filter.field]: stkcode ? { stkcode, market, name } : '' })
          }
        />
      );
    default:
      return (
        <TextField
          aria-label={filter.name}
          placeholder={filter.placeholder}
          value={textOf(search[filter.field])}
          onChange={({ target }) => catalog.choose({ [filter.field]: target.value })}
        />
      );
  }
}

function Codes({ catalog, filter }: { catalog: FilterCatalog; filter: CodesFilter }) {
  const all = { value: ALL, label: filter.all };
  // Either the mark for all or a list of codes, so both have to be dealt with below.
  const chosen = filter.chosen(catalog.search);
  const options = filter.options();
  // Compared as texts, here and in the options, so that a code stored as a number still finds its
  // option.
  const codes = new Set(chosen === ALL ? [] : chosen.map(textOf));
  return (
    <MultipleCombobox
      {...{ options, all, placeholder: '未选择', 'aria-label': filter.name }}
      virtual
      value={chosen === ALL ? [all] : options.filter(({ value }) => codes.has(textOf(value)))}
      onSelect={(picked) => {
        // The mark for all is no code. Picking it among options 1 and 2 hands on 1 and 2, so the
        // filter gets codes in either case.
        const next = picked.some(({ value }) => value === ALL) ? options : picked;
        const own = next.map(({ value }) => value);
        // The condition belongs to the same codes as the choice and goes with it in one call; a
        // filter that has none passes undefined.
        catalog.choose(filter.choose(own, catalog.search), filter.condition?.(own));
      }}
    />
  );
}
