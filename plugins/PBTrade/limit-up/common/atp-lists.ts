/*
 * Describes the list of orders or matches that an ATP counter holds for one account: a query form,
 * plus the pages that answer it. `atpList` hands `pagedQuery` a question that joins the form's
 * values with the account's record, then decides for each page whether to ask the counter or to
 * answer with a note alone. `atpLooks` adds what depends on the kind.
 */
import {
  type AtpKind,
  asset_path_type,
  atpLooks,
  atpPages,
  type Clock,
  captionText,
  Dict,
  type ListDescription,
  marketType,
  pagedQuery,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// What the ATP counter knows of the account that the form is for.

interface Asked {
  /** Of the form for strategies: rows of another account answer another question. */
  projectid: unknown;
  market: string;
  stkcode: string;
}

export interface AtpListHost extends RowHost {
  readonly clock: Pick<Clock, 'now'>;
  readonly ask: Parameters<typeof atpPages>[2];
}

const texts = { orders: '委托', matches: '成交' } as const;
const ONE_CENTRE = '查询账户为双中心账户，数据只包含单个市场。';

export function atpList(kind: AtpKind, host: AtpListHost): ListDescription<SearchFilterKey> {
  const markets = [marketType.sh, marketType.sz].map((value) => ({ value, label: captionText(Dict.MarketCn, value) }));
  return {
    name: `limitUpTrade.${kind}`,
    ...pagedQuery<Asked, number>({
      clock: host.clock,
      form: {
        fields: [
          { name: 'projectid', label: '', kind: 'text', value: undefined, hidden: () => true },
          {
            ...{ name: 'market', label: '市场', kind: 'select', value: '' },
            props: { options: [{ value: '', label: '全部市场' }, ...markets] },
          },
          {
            ...{ name: 'stkcode', label: '证券代码', kind: 'text', value: '' },
            props: { placeholder: '证券代码', maxLength: 6 },
          },
        ],
      },
      question({ projectid, market, stkcode }, isForFile) {
        // An account that isn't found gives an empty record, and so ends in the note that asks for
        // a choice.
        const { fundacct, pathtype, is_multi_partitions } = (host.account(projectid) ?? {}) as TradeRow;
        const pages = atpPages(
          kind,
          { projectid, fundacct: textOf(fundacct), market, stkcode: stkcode.trim() },
          host.ask,
        );
        return async (from) => {
          // Has to come before the test of `pathtype`: without an account that is missing too, and
          // the user would read that his account is at another counter.
          if (fundacct === undefined) return { rows: [], note: '请先在下单面板选择产品/账户' };
          if (textOf(pathtype) !== asset_path_type.ATP) return { rows: [], note: '该账户不在ATP柜台，没有柜台记录' };
          const page = await pages(from);
          // The hint is for a query on screen over all markets. With a market chosen, or for a
          // file, the page goes through unchanged.
          return textOf(is_multi_partitions) === '1' && !market && !isForFile ? { ...page, note: ONE_CENTRE } : page;
        };
      },
    }),
    ...atpLooks(kind, host),
    filters: [],
    ...{ empty: `没有${texts[kind]}记录`, exportName: texts[kind] },
  };
}
