import {
  type CapFlow,
  type CapFlowHistory,
  CapFlowType,
  KLineType,
  PageDirection,
  QuoteCommand,
  QuoteScene,
  type RankRow,
  RankSortType,
  type SecuId,
  SortDirection,
  TimeSeriesScene,
  ZIPPED,
} from '@ob/quotes';
import { isRecord, LiveQuote, prepAmount, textOf } from '@ob/trade';
import type { Answer } from './connect';
import type { MachineKind, Props } from './machine';
import { barKinds, commonKinds, optionRankRowOf, pointKinds, prepared } from './prepare';
import { buildTopic, exchangeToNum, exchangeToStr, memberOf } from './topics';

// Everything that can be asked of the quote servers. `props` are what windows send.

const idOf = ({ exchange, code }: Props): SecuId => ({ exchange: exchangeToNum(exchange), code: textOf(code) });
const topicOf =
  (kind: string, ...names: string[]) =>
  (fields: Props) => {
    const { exchange, code } = fields['id'] as SecuId;
    return buildTopic('q', kind, exchangeToStr(exchange), code, ...names.map((name) => fields[name]));
  };
const number = (value: unknown, otherwise = 0) => Number(value ?? otherwise) || 0;

/** Lists are prepared row by row. A push brings one row, which is told without a list around it. */
const rowsBy = (kinds: Parameters<typeof prepared>[1]) => () => (answer: Answer) => {
  const { topic, priceBase, data } = answer as { topic?: string; priceBase: number; data: object[] };
  const rows = data.map((row) => prepared(row, kinds, priceBase));
  return { data: topic ? rows[0] : rows, priceBase };
};

export const RT: MachineKind = {
  command: QuoteCommand.CMD_REQ_REALTIME,
  fields: (props) => ({
    id: idOf(props),
    scene: memberOf(QuoteScene, props['scene'], QuoteScene.QS_NORMAL),
    customFlag: number(props['customFlag']),
    subscribe: Boolean(props['subscribe']),
  }),
  topic(fields) {
    const { exchange, code } = fields['id'] as SecuId;
    return buildTopic('q', 'rt', exchangeToStr(exchange), code, QuoteScene[fields['scene'] as number]);
  },
  // static information comes with answers, not with pushes
  latest: (before, after) => ('info' in before ? { info: before.info, ...after } : after),
  // the window makes a record of it, as far as anybody reads one
  merge:
    () =>
    ({ quote }) =>
      isRecord(quote) ? quote : undefined,
};

export const RTBatch: MachineKind = {
  command: QuoteCommand.CMD_REQ_REALTIME_BATCH,
  fields: ({ ids }) => ({ ids: Array.isArray(ids) ? ids.filter(isRecord).map(idOf) : [] }),
  merge:
    () =>
    ({ quotes }) =>
      quotes as object,
};

export const TS: MachineKind = {
  command: QuoteCommand.CMD_REQ_TIMESERIES,
  fields: (props) => ({
    id: idOf(props),
    scene: memberOf(TimeSeriesScene, props['scene'], TimeSeriesScene.TS_ONE_DAY),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('ts'),
  merge: rowsBy(pointKinds),
};

export const Tick: MachineKind = {
  command: QuoteCommand.CMD_REQ_TICK,
  fields: (props) => ({
    id: idOf(props),
    from: number(props['from']),
    count: number(props['count'], 100),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('tick'),
  merge: rowsBy(commonKinds),
};

export const KLine: MachineKind = {
  command: QuoteCommand.CMD_REQ_KLINE,
  fields: (props) => ({
    id: idOf(props),
    type: memberOf(KLineType, props['type'], KLineType.KT_DAY),
    direction: memberOf(PageDirection, props['direction'], PageDirection.PD_NEXT),
    from: number(props['from']),
    count: number(props['count'], 360),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('kline', 'type'),
  merge: rowsBy(barKinds),
};

export const CapFlowKind: MachineKind = {
  command: QuoteCommand.CMD_REQ_CAPFLOW,
  fields: (props) => ({
    id: idOf(props),
    type: memberOf(CapFlowType, props['type'], CapFlowType.CT_DAY),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('cap', 'type'),
  merge:
    () =>
    ({ data, priceBase }) => ({ data: prepared(Object(data), commonKinds, Number(priceBase)), priceBase }),
};

interface FlowAnswer {
  priceBase: number;
  history?: CapFlowHistory;
  capflow?: CapFlow;
}

/** What came in with the largest and with large orders. */
const mainInflow = (flow?: CapFlow) => (flow?.nethin ?? 0) + (flow?.netbin ?? 0);
const dayOf = (time = '') => time.slice(0, 8);

/**
 * Capital flow by day and by span of days. Pushes tell of today alone, and are counted on top of the snapshot. No window
 * asks for it yet.
 */
export const CapFlowNg: MachineKind = {
  command: QuoteCommand.CMD_REQ_CAPFLOWNG,
  fields: (props) => ({ id: idOf(props), subscribe: Boolean(props['subscribe']) }),
  topic: topicOf('capng'),
  merge(machine) {
    let snapshot: FlowAnswer = { priceBase: 0 };
    let day = '';
    return (answer) => {
      const flow = answer as unknown as FlowAnswer;
      if (flow.history) {
        snapshot = flow;
        day = dayOf(flow.history.daily[0]?.time) || day;
        return told(flow, flow.history, 0);
      }
      if (!flow.capflow) return undefined;
      if (dayOf(flow.capflow.time) !== day) {
        machine.reQuery();
        return undefined;
      }
      return told(flow, snapshot.history, mainInflow(flow.capflow) - mainInflow(snapshot.capflow));
    };
  },
};

function told({ capflow, priceBase }: FlowAnswer, history: CapFlowHistory | undefined, change: number): object {
  const netmainforce = (raw: number) => prepAmount(raw, priceBase);
  return {
    priceBase,
    capflow: capflow && prepared(capflow, commonKinds, priceBase),
    daily: history?.daily.map(({ time, netmainforce: raw }, index) => ({
      time,
      netmainforce: netmainforce(index ? raw : raw + change),
    })),
    segment: history?.segment.map(({ daylength, netmainforce: raw }) => ({
      daylength,
      netmainforce: netmainforce(raw + change),
    })),
  };
}

const paging = (props: Props) => ({
  sd: memberOf(SortDirection, props['sortType'], SortDirection.SD_DESCENDING),
  scene: QuoteScene.QS_NORMAL,
  from: number(props['offset']),
  count: number(props['limit'], 15),
  pd: memberOf(PageDirection, props['pd'], PageDirection.PD_NEXT),
  subscribe: Boolean(props['subscribe']),
});

const rankedRecord = (row: RankRow) => new LiveQuote({ ...row, data: row.quote }, row.info, row).toJSON();

export const Rank: MachineKind = {
  command: QuoteCommand.CMD_REQ_RANK,
  fields: (props) => ({
    ...paging(props),
    id: { exchange: exchangeToNum(props['type']), code: textOf(props['subType']) },
    sort: memberOf(RankSortType, props['sortKey'], RankSortType.RST_CHANGE_PCT),
    type: number(props['rankType']) || 1,
  }),
  every: (_props, { settings }) => settings.number('rankQueryInterval'),
  merge:
    () =>
    ({ data, total }) => ({ total, data: (data as RankRow[]).map(rankedRecord) }),
};

const OPTION_ROWS = 3;

export const OptRank: MachineKind = {
  command: QuoteCommand.CMD_REQ_OPTION_RANK,
  fields: (props) => ({
    ...paging(props),
    fid: number(props['fid']),
    sort: memberOf(RankSortType, props['sortKey'], RankSortType.RST_CODE),
    underlyingId: idOf({ exchange: props['underlying_exchange'], code: props['underlying_code'] }),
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

export const QuantityPrice: MachineKind = {
  command: QuoteCommand.CMD_REQ_QUANTITY_PRICE,
  fields: (props) => ({ id: idOf(props), from: number(props['from']) }),
  every: ({ refreshtime }) => number(refreshtime) || 15_000,
  merge: rowsBy(commonKinds),
};

export const CodeSearch: MachineKind = {
  command: QuoteCommand.CMD_REQ_CODESEARCH,
  fields: (props) => ({
    type: number(props['type']),
    keyword: textOf(props['keyword']),
    from: number(props['from']),
    exchange: [props['exchange'] ?? []].flat().map(exchangeToNum),
    secuType: number(props['secuType']),
    count: number(props['count']),
  }),
};

export const CodeListKind: MachineKind = {
  command: QuoteCommand.CMD_REQ_CODELIST,
  fields: ({ markets }) => ({ Ver: 1, markets }),
  header: (_props, { settings }) => ({ flag: settings.get('gzipCodeList') ? ZIPPED : 0 }),
};

export const AuthQuote: MachineKind = {
  command: QuoteCommand.CMD_CONN_AUTH,
  fields: ({ type, account, token }, { clock }) => ({
    type: number(type),
    account: textOf(account),
    token: textOf(token),
    timestamp: clock.now(),
  }),
  header: ({ subcmd }) => ({ subcmd: number(subcmd) }),
};
