/*
 * Describes the list of all bonds for the list component: its columns, cell values, filters and
 * sorting. The source, the dictionary texts and the finer security type come from the host. Most
 * values are made by bondInfoValues, while the platform column is worked out here by platformsOf
 * from the bond's market and its packed marks.
 */
import {
  bondInfoValues,
  cellClassOf,
  PBDicts as F,
  type ListDescription,
  type ListSource,
  marketType,
  subStkType_const,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// All bonds, with what is to be known of them.

export interface BondInfoHost {
  readonly source: ListSource;
  /** What the firm calls a code, in a dictionary of its own or by the dictionary's number. */
  dict(name: string, code: string): string;
  /** The finer kind of a security. */
  subTypeOf(market: string, stkcode: string): string;
}

type GridColumn = ListDescription['columns'][number];
const column = (title: string, label: string, width: number, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label, width, sortable: true, ...more },
});

const columns: readonly GridColumn[] = [
  column(F.FN_MARKET, '交易市场', 80),
  column(F.FN_MIXEDTYPE, '交易平台', 230),
  column(F.FN_TRADEPLATFORM, '平台类型', 160),
  column(F.FN_STKCODE, '债券代码', 80, { brief: true }),
  column(F.FN_STKNAME, '债券名称', 100, { brief: true }),
  column(F.FN_SETTLETYPE, '结算方式', 130),
  column(F.FN_CLEARSPEED, '清算效率', 90, { sortMapping: F.FN_SETTLETYPE }),
  column(F.FN_BONDTYPE, '债券类型', 110),
  column(F.FN_EXCHRATE, '折算率', 80),
  column(F.FN_LASTEXCHARATE, '上一折算率', 90),
  column(F.FN_CHANGETYPE, '调整方向', 80),
  column(F.FN_CHANGEDATE, '折算率变更日期', 110),
  column(F.FN_PRICETYPE, '价格类型', 80, { sortMapping: 'netpriceflag' }),
  column(F.FN_NEXTBONDINTR, '应付利息', 100),
  column(F.FN_APPRAISE, '债券评级', 80),
  column(F.FN_BASICRATE, '基本利差', 80),
];

/** What the list reads of a bond. */
export const bondFields: readonly string[] = [...columns.map(({ title }) => title), 'name', 'netpriceflag'];

const bidding = '集中竞价平台';
const integrated = '综合金融服务平台';
const [fixedInShanghai, fixedInShenzhen] = ['上海固定收益平台', '深圳固收收益平台'];

/** Where a bond is traded, by the marks of two letters each that it has. */
export function platformsOf(market: string, marks: string, isDirected: boolean): string {
  // Marks are cut from the start in steps of two, so '10U1' gives '10' and 'U1' and doesn't
  // contain '0U'. A plain text search would find it there. Empty marks give no match, hence the
  // empty list.
  const pairs: readonly string[] = marks.match(/../g) ?? [];
  const has = (mark: string) => pairs.includes(mark);
  const inShanghai = () => {
    // '2H' is the condition for anything in Shanghai, and '2I' only adds bidding to it. So '2H2I'
    // gives two platforms, '2H' one, and '2I' alone none.
    if (!has('2H')) return [];
    const platform = isDirected ? integrated : fixedInShanghai;
    return has('2I') ? [bidding, platform] : [platform];
  };
  const inShenzhen = () => {
    // '0U' brings both bidding and the integrated platform, and '0W' puts the fixed income
    // platform before them. Without '0U', '0W' is taken before '0V'.
    if (has('0U')) return [...(has('0W') ? [fixedInShenzhen] : []), bidding, integrated];
    return has('0W') ? [fixedInShenzhen] : has('0V') ? [integrated] : [];
  };
  const platforms = market === marketType.sh ? inShanghai() : market === marketType.sz ? inShenzhen() : [];
  return platforms.join('、');
}

export function bondInfo({ source, dict, subTypeOf }: BondInfoHost): ListDescription<SearchFilterKey> {
  const isDirected = (market: string, code: string) => subTypeOf(market, code) === subStkType_const.DXKZZ;
  return {
    ...{ name: 'BondInfo', source, columns, filters: ['stock', 'bondType'] },
    values: {
      ...bondInfoValues(dict),
      [F.FN_MIXEDTYPE](row) {
        const [market, code] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
        // Only the Shanghai platforms depend on the directed kind, so the finer type isn't looked
        // up for other markets.
        return platformsOf(market, textOf(row[F.FN_MIXEDTYPE]), market === marketType.sh && isDirected(market, code));
      },
    },
    cellClass: cellClassOf(columns),
    sort: { sortKey: F.FN_STKCODE, asc: true },
    ...{ empty: '没有债券信息', exportName: '债券信息' },
  };
}
