import {
  type ChangeBand,
  type MarketNewStocksRsp,
  NEW_STOCKS,
  NewRecordType,
  type NsCapFlow as NsFlow,
  PageDirection,
  QuoteCommand,
  QuoteScene,
  type RankRow,
  RankSortType,
  SectorCode,
  SortDirection,
} from '@ob/quotes';
import { isRecord, LiveQuote, prepRate, textOf } from '@ob/trade';
import type { Answer } from './connect';
import type { MachineKind, Props } from './machine';
import { commonKinds, newStockOf, optionRankRowOf, prepared } from './prepare';
import { exchangeToNum, memberOf, numberOf, secuIdOf } from './topics';

// What can be asked about many securities at once. Nothing of it is pushed: whoever follows it asks again and again.

const paging = (props: Props) => ({
  sd: memberOf(SortDirection, props['sortType'], SortDirection.SD_DESCENDING),
  scene: QuoteScene.QS_NORMAL,
  from: numberOf(props['offset']),
  count: numberOf(props['limit'], 15),
  pd: memberOf(PageDirection, props['pd'], PageDirection.PD_NEXT),
  subscribe: Boolean(props['subscribe']),
});

const rankedRecord = (row: RankRow) => new LiveQuote({ ...row, data: row.quote }, row.info, row).toJSON();

const ranking = (props: Props) => ({
  ...paging(props),
  id: { exchange: exchangeToNum(props['type']), code: textOf(props['subType']) },
  sort: memberOf(RankSortType, props['sortKey'], RankSortType.RST_CHANGE_PCT),
  type: numberOf(props['rankType']) || 1,
  rf: numberOf(props['rf']),
});

const rankedList = ({ data, total }: Answer) => ({ total, data: (data as RankRow[]).map(rankedRecord) });
const everyRank: MachineKind['every'] = (_props, { settings }) => settings.number('rankQueryInterval');

export const Rank: MachineKind = {
  command: QuoteCommand.CMD_REQ_RANK,
  fields: ranking,
  every: everyRank,
  merge: () => rankedList,
};

/** Several rankings in one: `requests` are those of `Rank`. */
export const MultiRank: MachineKind = {
  command: QuoteCommand.CMD_REQ_MULTI_RANK,
  fields: ({ requests }) => ({ requests: Array.isArray(requests) ? requests.filter(isRecord).map(ranking) : [] }),
  every: everyRank,
  merge:
    () =>
    ({ data }) => ({ data: (data as Answer[]).map(rankedList) }),
};

const OPTION_ROWS = 3;

export const OptRank: MachineKind = {
  command: QuoteCommand.CMD_REQ_OPTION_RANK,
  fields: (props) => ({
    ...paging(props),
    fid: numberOf(props['fid']),
    sort: memberOf(RankSortType, props['sortKey'], RankSortType.RST_CODE),
    underlyingId: secuIdOf({ exchange: props['underlying_exchange'], code: props['underlying_code'] }),
    expireDate: textOf(props['expireDate']),
    version: textOf(props['version']),
  }),
  every: () => 500,
  merge:
    (machine) =>
    ({ data, total }) => {
      const isOptions = Number(machine.given['fid']) === OPTION_ROWS;
      const rowOf: (row: RankRow) => object = isOptions ? optionRankRowOf : rankedRecord;
      return { total, data: (data as RankRow[]).map(rowOf) };
    },
};

/** The shares that were listed last (`subcmd` 3), or how many rose and fell on a day (`date`, else today). */
export const RiseFall: MachineKind = {
  command: QuoteCommand.CMD_REQ_VOLATILITY,
  fields: ({ subcmd, date }) => (Number(subcmd) === NEW_STOCKS ? {} : { Date: textOf(date) }),
  header: ({ subcmd }) => ({ subcmd: numberOf(subcmd) }),
  every: everyRank,
  merge: (machine) => (answer) => {
    if (Number(machine.given['subcmd']) !== NEW_STOCKS) return answer;
    return { data: (answer as unknown as MarketNewStocksRsp).data.map(newStockOf) };
  },
};

/** How many members of a sector (`type`) changed by how much, and how many are higher or lower than for a long time. */
export const ChangeChart: MachineKind = {
  command: QuoteCommand.CMD_REQ_CHANGE_CHART,
  fields: ({ type, scene, newHigh, newLow }) => ({
    type: memberOf(SectorCode, type, SectorCode.SC_A),
    scene: memberOf(QuoteScene, scene, QuoteScene.QS_NORMAL),
    newHigh: memberOf(NewRecordType, newHigh, NewRecordType.NEW_HIGH20),
    newLow: memberOf(NewRecordType, newLow, NewRecordType.NEW_LOW20),
  }),
  every: ({ refreshtime }) => numberOf(refreshtime) || 5000,
  merge: () => (answer) => ({
    ...answer,
    data: (answer['data'] as ChangeBand[]).map((band) => prepared(band, { from: prepRate, to: prepRate })),
  }),
};

/** What the connect between the mainland and Hong Kong has brought to each exchange today. */
export const NsCapFlow: MachineKind = {
  command: QuoteCommand.CMD_REQ_NSCAPFLOW,
  fields: () => ({}),
  merge:
    () =>
    ({ data, priceBase }) => ({
      priceBase,
      data: (data as NsFlow[]).map((flow) => prepared(flow, commonKinds, Number(priceBase))),
    }),
};
