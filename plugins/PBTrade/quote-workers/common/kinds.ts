/*
 * Entries that tell a `Machine` how to ask the quote servers about securities and codes, and how
 * to sign in on a line. `fields` turns the loose props of a window into a message, `topic` names
 * the pushes that belong to it, and `merge` shapes answers and pushes into what is told. A merge
 * is made once for each machine, so live quotes and capital flow by day keep their days and
 * snapshot in its closure. Answers with an error go past it.
 */
import {
  type CapFlow,
  type CapFlowHistory,
  CapFlowType,
  KLineType,
  PageDirection,
  QuoteCommand,
  QuoteScene,
  type SecuId,
  TimeSeriesScene,
  ZIPPED,
} from '@ob/quotes';
import { isRecord, prepAmount, textOf } from '@ob/trade';
import type { Answer } from './connect';
import type { MachineKind, Props } from './machine';
import { barKinds, commonKinds, pointKinds, prepared } from './prepare';
import { buildTopic, exchangeToNum, exchangeToStr, memberOf, numberOf, secuIdOf } from './topics';

// What can be asked about one security, and about codes. `props` are what windows send.

const topicOf =
  (kind: string, ...names: string[]) =>
  (fields: Props) => {
    // The topic is built from the finished fields, not from the caller's props, so it names the
    // same security as the request. The fields listed in `names` follow the code in their order.
    const { exchange, code } = fields['id'] as SecuId;
    return buildTopic('q', kind, exchangeToStr(exchange), code, ...names.map((name) => fields[name]));
  };

/** Lists are prepared row by row. A push brings one row, which is told without a list around it. */
const rowsBy = (kinds: Parameters<typeof prepared>[1]) => () => (answer: Answer) => {
  // A push is known by its topic. If it brings an empty list, `data` is told as undefined.
  const { topic, priceBase, data } = answer as { topic?: string; priceBase: number; data: object[] };
  const rows = data.map((row) => prepared(row, kinds, priceBase));
  return { data: topic ? rows[0] : rows, priceBase };
};

/** A server that refuses a new day's information is asked for it again after so long. */
const NEXT_TRY = 30_000;

export const RT: MachineKind = {
  command: QuoteCommand.CMD_REQ_REALTIME,
  fields: (props) => ({
    id: secuIdOf(props),
    scene: memberOf(QuoteScene, props['scene'], QuoteScene.QS_NORMAL),
    customFlag: numberOf(props['customFlag']),
    subscribe: Boolean(props['subscribe']),
  }),
  topic(fields) {
    const { exchange, code } = fields['id'] as SecuId;
    return buildTopic('q', 'rt', exchangeToStr(exchange), code, QuoteScene[fields['scene'] as number]);
  },
  // static information comes with answers, not with pushes
  isOfDay: true,
  // When a push replaces an answer that wasn't told yet, the answer's static information would be
  // lost with it. An `info` in the later one still wins, as it is spread last.
  latest: (before, after) => ('info' in before ? { info: before.info, ...after } : after),
  // the window makes a record of it, as far as anybody reads one
  merge(machine, { clock }) {
    // `today` is the latest day seen in a quote, and `dayOfInfo` is what `today` was when the last
    // answer came.
    let today = '';
    let dayOfInfo = '';
    // Lets the first request for new information go out without a wait.
    let askedAt = Number.NEGATIVE_INFINITY;
    return ({ topic, quote }) => {
      if (!isRecord(quote)) return undefined;
      // Days are compared as text, so '20240103' is later than '20240102', and a late quote of the
      // day before can't set `today` back.
      const day = dayOf(textOf(Object(quote['data']).time));
      if (day > today) today = day;
      // who stays on overnight has the price limits of yesterday until he asks for those of today
      if (!topic) dayOfInfo = today;
      else if (dayOfInfo !== today && clock.passed() - askedAt > NEXT_TRY) {
        // After an answer on 20240102, the first push of 20240103 gets here. The time is noted
        // before asking, so pushes within the next 30 seconds don't ask too. If the request fails,
        // `dayOfInfo` stays behind and a later push tries again.
        askedAt = clock.passed();
        machine.refresh();
      }
      const { info, ...rest } = quote;
      // some have a place for it with nothing there: what is known stays
      return isRecord(info) && !Object.values(info).some(Boolean) ? rest : quote;
    };
  },
};

export const RTBatch: MachineKind = {
  command: QuoteCommand.CMD_REQ_REALTIME_BATCH,
  // Anything but a list asks about no security, and entries that aren't records are left out.
  fields: ({ ids }) => ({ ids: Array.isArray(ids) ? ids.filter(isRecord).map(secuIdOf) : [] }),
  merge:
    () =>
    ({ quotes }) =>
      quotes as object,
};

export const TS: MachineKind = {
  command: QuoteCommand.CMD_REQ_TIMESERIES,
  fields: (props) => ({
    id: secuIdOf(props),
    scene: memberOf(TimeSeriesScene, props['scene'], TimeSeriesScene.TS_ONE_DAY),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('ts'),
  merge: rowsBy(pointKinds),
};

export const Tick: MachineKind = {
  command: QuoteCommand.CMD_REQ_TICK,
  fields: (props) => ({
    id: secuIdOf(props),
    from: numberOf(props['from']),
    count: numberOf(props['count'], 100),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('tick'),
  merge: rowsBy(commonKinds),
};

export const KLine: MachineKind = {
  command: QuoteCommand.CMD_REQ_KLINE,
  fields: (props) => ({
    id: secuIdOf(props),
    type: memberOf(KLineType, props['type'], KLineType.KT_DAY),
    direction: memberOf(PageDirection, props['direction'], PageDirection.PD_NEXT),
    from: numberOf(props['from']),
    count: numberOf(props['count'], 360),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('kline', 'type'),
  merge: rowsBy(barKinds),
};

export const CapFlowKind: MachineKind = {
  command: QuoteCommand.CMD_REQ_CAPFLOW,
  fields: (props) => ({
    id: secuIdOf(props),
    type: memberOf(CapFlowType, props['type'], CapFlowType.CT_DAY),
    subscribe: Boolean(props['subscribe']),
  }),
  topic: topicOf('cap', 'type'),
  // Answer and push hold one object here, not rows. Missing data becomes an empty object.
  merge:
    () =>
    ({ data, priceBase }) => ({ data: prepared(Object(data), commonKinds, Number(priceBase)), priceBase }),
};

/**
 * A snapshot is recognised by its `history`; an answer with `capflow` alone counts as a push.
 */
interface FlowAnswer {
  priceBase: number;
  history?: CapFlowHistory;
  capflow?: CapFlow;
}

/** What came in with the largest and with large orders. */
const mainInflow = (flow?: CapFlow) => (flow?.nethin ?? 0) + (flow?.netbin ?? 0);
const dayOf = (time = '') => time.slice(0, 8);

/**
 * Capital flow by day and by span of days. Pushes tell of today alone, and are counted on top of the snapshot.
 */
export const CapFlowNg: MachineKind = {
  command: QuoteCommand.CMD_REQ_CAPFLOWNG,
  fields: (props) => ({ id: secuIdOf(props), subscribe: Boolean(props['subscribe']) }),
  topic: topicOf('capng'),
  merge(machine) {
    // Pushes don't alter the snapshot. Each is measured against it afresh, so no change is counted
    // twice.
    let snapshot: FlowAnswer = { priceBase: 0 };
    let day = '';
    return (answer) => {
      const flow = answer as unknown as FlowAnswer;
      if (flow.history) {
        snapshot = flow;
        // The first daily entry is the current day; an empty list keeps the day known before.
        day = dayOf(flow.history.daily[0]?.time) || day;
        return told(flow, flow.history, 0);
      }
      if (!flow.capflow) return undefined;
      // A snapshot of another day can't be the base for this push, so a new one is asked for and
      // the push isn't told. `repeat` does nothing while an answer is on its way, so a burst of
      // pushes doesn't send a request for each.
      if (dayOf(flow.capflow.time) !== day) {
        machine.repeat();
        return undefined;
      }
      // With 100 + 50 in the snapshot and 120 + 70 in the push, the change is 40: a raw 500 for
      // today becomes 540.
      return told(flow, snapshot.history, mainInflow(flow.capflow) - mainInflow(snapshot.capflow));
    };
  },
};

/**
 * `change` is added to raw amounts, before `priceBase` is applied. Of the days only the first
 * moves, but every span does, since today counts in each.
 */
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

export const QuantityPrice: MachineKind = {
  command: QuoteCommand.CMD_REQ_QUANTITY_PRICE,
  fields: (props) => ({ id: secuIdOf(props), from: numberOf(props['from']) }),
  // Zero falls back to 15 seconds. The repetition starts only if the props hold `subscribe`, which
  // isn't part of this message.
  every: ({ refreshtime }) => numberOf(refreshtime) || 15_000,
  merge: rowsBy(commonKinds),
};

export const CodeSearch: MachineKind = {
  command: QuoteCommand.CMD_REQ_CODESEARCH,
  // `exchange` may be missing, single or a list: these give an empty list, a list of one, and the
  // list itself.
  fields: (props) => ({
    type: numberOf(props['type']),
    keyword: textOf(props['keyword']),
    from: numberOf(props['from']),
    exchange: [props['exchange'] ?? []].flat().map(exchangeToNum),
    secuType: numberOf(props['secuType']),
    count: numberOf(props['count']),
  }),
};

export const CodeListKind: MachineKind = {
  command: QuoteCommand.CMD_REQ_CODELIST,
  fields: ({ markets }) => ({ Ver: 1, markets }),
  header: (_props, { settings }) => ({ flag: settings.get('gzipCodeList') ? ZIPPED : 0 }),
};

export const AuthQuote: MachineKind = {
  command: QuoteCommand.CMD_CONN_AUTH,
  // Fields are built when the machine is made or its parameters are set, so `timestamp` is of that
  // moment, not of the sending.
  fields: ({ type, account, token }, { clock }) => ({
    type: numberOf(type),
    account: textOf(account),
    token: textOf(token),
    timestamp: clock.now(),
  }),
  header: ({ subcmd }) => ({ subcmd: numberOf(subcmd) }),
};
