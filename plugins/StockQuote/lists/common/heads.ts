/*
 * Builds the column tables of the quote lists from short calls, each pairing a record's field with
 * its caption. The order of a table is the order of its columns. Captions are looked up while the
 * module loads, so the language must be set before the first import.
 */
import { LangUtil } from '@ob/trade';

// The columns of quote lists.

export interface QuoteHead {
  /** The field of a record that it shows. */
  readonly id: string;
  /** The key of its caption. */
  readonly title: string;
  readonly label: string;
  /** The place of what it sorts by in `SORT_TYPE`. */
  readonly sort?: number;
}

/**
 * Without a number the member is left out altogether, not set to undefined, so a test with "in"
 * works too.
 */
const head = (id: string, title: string, sort?: number): QuoteHead => ({
  ...{ id, title, label: LangUtil.Lang(title) },
  ...(sort !== undefined && { sort }),
});

/**
 * The numbers follow the sort table, not the columns: code stands second here but sorts by 9.
 * Columns without one have no place there.
 */
const QUOTE_HEADS: readonly QuoteHead[] = [
  head('name', 'H_name'),
  head('code', 'H_code', 9),
  head('risepercent', 'H_risepercent', 1),
  head('now', 'H_now', 2),
  head('rise', 'H_rise', 12),
  head('volume', 'H_volume', 4),
  head('amount', 'H_amount', 5),
  head('handover', 'H_handover', 10),
  head('openprice', 'H_openprice', 6),
  head('high', 'H_high', 7),
  head('low', 'H_low', 8),
  head('closeprice', 'H_closeprice', 3),
  head('pe', 'H_pe', 11),
  head('amplitude', 'H_amplitude'),
  head('cittdiff', 'H_cittdiff'),
  head('cittthan', 'H_cittthan'),
  head('nvaps', 'H_nvaps'),
  head('in', 'H_in'),
  head('out', 'H_out'),
  head('total', 'H_total'),
  head('share', 'H_share'),
];

/**
 * Some fields share a name with the quote columns but carry another caption, as handover does.
 * None has a sort number.
 */
const IPO_MONITOR_HEADS: readonly QuoteHead[] = [
  head('code', 'H_code'),
  head('name', 'H_name'),
  head('IpoPrice', 'H_ipo_price'),
  head('price', 'H_now'),
  head('Stat', 'H_ipo_stat'),
  head('StopCnt', 'H_ipo_stopcnt'),
  head('HitRate', 'H_ipo_hitrate'),
  head('handover', 'H_ipo_traderate'),
  head('risepercent', 'H_ipo_dayrise'),
  head('TotalRise', 'H_ipo_totalrise'),
  head('pe', 'H_ipo_pe'),
  head('IpoInCome', 'H_ipo_income'),
  head('IpoInComeRate', 'H_ipo_incomerate'),
  head('IpoShares', 'H_ipo_shares'),
  head('IpoDate', 'H_ipo_date'),
];

/**
 * The second list is derived from the first, so a new quote column appears in both.
 */
export const GridConstants = {
  QUOTE_HEADS,
  QUOTE_NOSORT_HEADS: QUOTE_HEADS.map(({ sort: _, ...others }): QuoteHead => others),
  IPO_MONITOR_HEADS,
} as const;
