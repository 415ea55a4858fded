/*
 * Builds one table of 30,000 made-up securities, a run of consecutive codes for each entry of
 * `series`. Each row starts as a record by column name and is then laid out in the order of
 * `columns`. Nothing is random, so every call gives equal rows.
 */
import type { Table } from './table';

// As many securities as there are, for tests and measurements: real-looking codes, invented names.

const series = [
  { market: '1', first: 600000, count: 2300, stktype: '0' },
  { market: '1', first: 688000, count: 600, stktype: '0', stkblock: '1' },
  { market: '0', first: 1, count: 1500, stktype: '0' },
  { market: '0', first: 300000, count: 1400, stktype: '0' },
  { market: '9', first: 830000, count: 800, stktype: '0' },
  { market: '8', first: 1, count: 1200, stktype: '0' },
  { market: 'G', first: 1, count: 1200, stktype: '0' },
  { market: '1', first: 510000, count: 1000, stktype: 'E' },
  { market: '0', first: 159000, count: 1000, stktype: 'E' },
  { market: '1', first: 110000, count: 9500, stktype: '1' },
  { market: '0', first: 100000, count: 9500, stktype: '1' },
] as const;

/**
 * Goes by index with `initials`, as `trades` does with `tradeInitials`; the 12s below are the
 * length of these lists.
 */
const places = ['东岭', '西川', '南屿', '北原', '重山', '长桥', '青岚', '云渡', '海晏', '金麓', '银滩', '石楠'];
const trades = ['银行', '药业', '科技', '重工', '能源', '电子', '传媒', '食品', '航运', '建材', '智造', '乐器'];
const initials = ['DL', 'XC', 'NY', 'BY', 'CS', 'CQ', 'QL', 'YD', 'HY', 'JL', 'YT', 'SN'];
const tradeInitials = ['YH', 'YY', 'KJ', 'ZG', 'NY', 'DZ', 'CM', 'SP', 'HY', 'JC', 'ZZ', 'YQ'];

const columns = [
  ...['market', 'stkcode', 'stkname', 'spellid', 'stktype', 'stkblock', 'trdid', 'stopflag', 'buyunit', 'saleunit'],
  ...[
    'minbuyqty',
    'maxqty',
    'mktpricemaxqty',
    'priceunit',
    'ticketprice',
    'limitpriceflag',
    'money_type',
    'substktype',
  ],
  ...['hs_stktype', 'hk_stktype', 'chaneltype', 'tradeunit', 'linkstkid', 'frzstkid', 'fixprice', 'kcbgrowthlabel'],
];

/** Every seventh comes without initials. */
export function securitiesTable(): Table {
  // Runs of one market must not overlap, or a code would come twice: market 0 has 100000 to
  // 109499, then 159000 onwards.
  const rows = series.flatMap(({ market, first, count, stktype, ...more }) =>
    Array.from({ length: count }, (_, n) => {
      const [place, trade] = [n % 12, Math.floor(n / 12) % 12];
      // The 144 pairs repeat after that, so a number keeps names apart within a run: n = 151 gives
      // place 7, trade 0 and suffix 1, thus 云渡银行1 with YDYH1.
      const suffix = n < 144 ? '' : String(Math.floor(n / 144));
      const known: Record<string, unknown> = {
        ...{
          market,
          stkcode: String(first + n).padStart(market === '8' || market === 'G' ? 5 : 6, '0'),
          stktype,
          ...more,
        },
        stkname: `${places[place]}${trades[trade]}${suffix}`,
        spellid: n % 7 === 3 ? '' : `${initials[place]}${tradeInitials[trade]}${suffix}`,
        ...{ trdid: '0', stopflag: 'F', buyunit: '100', saleunit: '1', minbuyqty: '100', maxqty: '1000000' },
        ...{ mktpricemaxqty: '500000', priceunit: stktype === '0' ? '0.01' : '0.001', limitpriceflag: '1' },
        ...{ money_type: '0', ticketprice: stktype === '1' ? '100' : '1' },
      };
      // A column without a value, such as `substktype`, becomes an empty string, so values stay
      // under their columns.
      return columns.map((column) => known[column] ?? '');
    }),
  );
  return { columns: [...columns], rows };
}
