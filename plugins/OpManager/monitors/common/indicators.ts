/*
 * Describes the grid and the form of trade monitoring indicators for either kind, and sends
 * changes to the firm. A MonitorKind supplies the names, codes and units by which the two screens
 * differ; the rest is shared. Rows come from one query, are narrowed to the kind and the chosen
 * markets, and get a key from the fields that identify them. indicatorEdit turns such a row into
 * form values and back, and sendIndicator puts the result into the shape the firm takes, for
 * adding, changing and deleting alike.
 */
import {
  columnTable,
  type Form,
  type GridColumn,
  type ListDescription,
  marketType,
  numberOf,
  PB_GSDT_InstrTypeCn,
  PB_LBM,
  pagedSource,
  splitList,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type Choice, choicesOf } from '../../common/record-rows';
import { numberStored, RecordEdit, type ScreenHost, tablesOf } from '../../common/screen-store';

// Indicators by which the firm watches trades: those of unusual trading, and those of high frequency. Both are one screen.

export interface MonitorKind {
  /** Of its grid, by which its looks are kept. */
  readonly name: string;
  readonly settings: string;
  readonly query: string;
  /** What can be watched, by code. */
  readonly types: Readonly<Record<string, string>>;
  /** What its highest value is counted in. */
  readonly units: Readonly<Record<string, string>>;
}

/**
 * With no units at all, the highest value stays a plain number and its column is treated as
 * numeric.
 */
export const unusualTrades: MonitorKind = {
  ...{ name: 'TradeMonitor_Grid', settings: '异常监控指标设置', query: '异常监控指标查询' },
  types: { A: '频繁撤单', B: '大额申报', C: '拉抬打压', D: '反向交易', E: '虚假申报' },
  units: {},
};

/**
 * Type L has no unit, so its value is shown bare even though the column is text.
 */
export const highFrequency: MonitorKind = {
  name: 'HighFrequercyTradeMonitor_Grid',
  ...{ settings: '高频交易合规风控指标设置', query: '高频交易合规风控指标查询' },
  types: { J: '申报速率', K: '单日申报笔数', L: '单日撤单笔数' },
  units: { J: '笔/s', K: '笔' },
};

export const stockKinds: Readonly<Record<string, string>> = { 0: '全部', 1: '股票', 2: '债券', 3: '基金', 4: '期货' };
const instructionKinds: Readonly<Record<string, string>> = { 0: '全部', ...PB_GSDT_InstrTypeCn };

/**
 * Stands for the "all markets" node in the form. It is no market code and is taken out again
 * before anything is stored.
 */
export const ALL_MARKETS = '_';
const marketCodes = [marketType.sh, marketType.sz, marketType.NT, marketType.ggt, marketType.szgt];

/**
 * Adds the organisations and dictionary names that the form and grid need to what a screen host
 * offers.
 */
export interface MonitorHost extends ScreenHost {
  organisations(): readonly { readonly orgid: string; readonly orgname: string }[];
  dict(name: string, code: unknown): string;
}

/**
 * A market the dictionary can't name is listed by its code.
 */
export const marketList = (host: Pick<MonitorHost, 'dict'>): readonly Choice[] =>
  marketCodes.map((value) => ({ value, label: host.dict('markets', value) || value }));

const sortable = true;
/**
 * The value column is numeric just for kinds without units, since "300笔/s" is text.
 */
const columnsOf = ({ units }: MonitorKind): readonly GridColumn[] =>
  columnTable([
    { title: 'orgname', label: '机构', sortable, width: 150 },
    { title: 'markets', label: '交易市场', sortable, width: 180 },
    { title: 'controltype', label: '指标类型', sortable, width: 120 },
    { title: 'enableflag_str', label: '是否启用', sortable, width: 90 },
    { title: 'instrtype', label: '指令类型', sortable, width: 100 },
    { title: 'stktype', label: '证券类别', sortable, width: 100 },
    { title: 'ratebasevalue', label: '监控基数', dataType: 'number', sortable, width: 100 },
    { title: 'monitvalue', label: '预警阀值', dataType: 'number', sortable, width: 100 },
    {
      title: 'value',
      label: '禁止阀值',
      ...(Object.keys(units).length ? {} : { dataType: 'number' }),
      sortable,
      width: 100,
    },
    { title: 'operation', label: '操作', width: 100, isDrawn: true },
  ]);

const numbers = new Set(['ratebasevalue', 'monitvalue']);
/**
 * Zero means no threshold is set and shows as blank; "200.50" shows as 200.5.
 */
const unlessZero = (field: string) => (row: TradeRow) => numberOf(row[field]) || '';

/** What an indicator says, by column. */
export function indicatorValues(host: Pick<MonitorHost, 'dict'>, { types, units }: MonitorKind) {
  // Looked up once when the columns are set up, not again for each row.
  const markets = marketList(host);
  return {
    // An unknown code leaves an empty place but keeps its comma: "0,1,7" becomes two names and a
    // trailing comma if 7 isn't listed.
    markets: (row: TradeRow) =>
      textOf(row['market'])
        .split(',')
        .map((code) => markets.find(({ value }) => value === code)?.label ?? '')
        .join(),
    // Any flag but "0" counts as enabled, "5" included.
    enableflag_str: (row: TradeRow) => (textOf(row['enableflag']) === '0' ? '未启用' : '已启用'),
    controltype: (row: TradeRow) => types[textOf(row['controltype'])] ?? '',
    stktype: (row: TradeRow) => stockKinds[textOf(row['stktype'])] ?? '',
    instrtype: (row: TradeRow) => instructionKinds[textOf(row['instrtype'])] ?? '',
    ratebasevalue: unlessZero('ratebasevalue'),
    monitvalue: unlessZero('monitvalue'),
    // 300 of type J gives "300笔/s", 0.8 of type A stays the number 0.8, and 0 gives blank whatever
    // the unit.
    value(row: TradeRow) {
      const value = numberOf(row['value']);
      const unit = units[textOf(row['controltype'])] ?? '';
      return value ? (unit ? `${value}${unit}` : value) : '';
    },
  };
}

/** Which one it is: each organisation has one of a kind. */
const identityOf = (row: TradeRow) =>
  ['orgid', 'controltype', 'instrtype', 'stktype'].map((field) => textOf(row[field])).join(':');

export interface MonitorLook {
  /** Which organisation and which markets the user looks at. None: all. */
  asked(): { readonly orgid: string; readonly markets: readonly string[] };
  /**
   * Left out where the list is just to be read; the operation column then goes as well.
   */
  operations?: (row: TradeRow) => object;
  open?: (row: TradeRow) => void;
}

export function indicatorList(host: MonitorHost, kind: MonitorKind, look: MonitorLook): ListDescription {
  const { operations, open } = look;
  // No chosen market lets every row through. Otherwise one in common is enough: a row for "1,0" is
  // seen when "0" is chosen.
  const isSeen = (row: TradeRow, markets: readonly string[]) =>
    !markets.length ||
    textOf(row['market'])
      .split(',')
      .some((code) => markets.includes(code));
  return {
    name: kind.name,
    columns: columnsOf(kind).filter(({ title }) => operations || title !== 'operation'),
    source: pagedSource<never>({
      clock: host.clock,
      question: () => async () => {
        // Read when the query runs, not when the list is made, so a reload follows what is chosen
        // by then.
        const { orgid, markets } = look.asked();
        // The organisation is narrowed by the firm, the markets afterwards here.
        const [rows = []] = await tablesOf(host, PB_LBM.CMBL_TRADESPECCONTROL, { action: 'Q', orgid });
        // The query doesn't name the kind, so a row whose type this kind doesn't know is dropped.
        const own = rows.filter((row) => kind.types[textOf(row['controltype'])] && isSeen(row, markets));
        // The total is counted after filtering, so it agrees with the rows handed over.
        return { rows: own.map((row) => ({ ...row, kid: identityOf(row) })), total: own.length };
      },
    }),
    values: { ...indicatorValues(host, kind), operation: (row) => row },
    drawings: { operation: (view) => operations?.(view['operation'] as TradeRow) },
    cellClass(field, row) {
      // Compares with the shown text, not the stored flag, so it must change along with
      // enableflag_str.
      if (field === 'enableflag_str') return `${row[field] === '已启用' ? 'text-green' : 'white'} text-left`;
      // Must agree with the data types in columnsOf: a value with a unit is laid out as text.
      const isNumber = numbers.has(field) || (field === 'value' && !Object.keys(kind.units).length);
      return isNumber ? 'white data' : 'white text-left';
    },
    ...(open && { open }),
    filters: [],
    sort: [],
    empty: '没有监控指标',
  };
}

/**
 * The thresholds are text while being typed; numberStored stands between them and the stored
 * record.
 */
interface IndicatorForm {
  orgid: string;
  markets: readonly string[];
  controltype: string;
  instrtype: string;
  stktype: string;
  enableflag: string;
  ratebasevalue: string;
  monitvalue: string;
  value: string;
}

/** Sets an indicator. Of one that is there already, what the form doesn't show stays as it is. */
export function indicatorEdit(host: MonitorHost, kind: MonitorKind, begun: Partial<IndicatorForm>, row?: TradeRow) {
  const orgs = host.organisations().map(({ orgid, orgname }) => ({ value: orgid, label: orgname }));
  const markets = marketList(host);
  // Organisation, indicator type, instruction type and security type identify an indicator, so
  // they are locked once it exists. Changing one would point the update at a different indicator.
  const isKnown = Boolean(row);
  // Of the two thresholds at least one must be above zero. When the prohibiting one is set, the
  // warning one may not exceed it: 200.5 against 100 is refused, 100 against 100 passes, and 200.5
  // with no prohibiting value passes too.
  return new RecordEdit<IndicatorForm>({
    raw: row,
    fields: [
      {
        ...{ name: 'orgid', label: '机构', kind: 'select', value: begun.orgid ?? '', required: '请选择机构' },
        ...{ disabled: isKnown, props: { options: orgs, placeholder: '8位资金账户/产品名称' } },
      },
      {
        ...{ name: 'markets', label: '交易市场', kind: 'choices', value: begun.markets ?? [] },
        props: { options: [{ value: ALL_MARKETS, label: '全部市场', children: markets }] },
        validators: [(chosen: readonly string[]) => !chosen.length && '请选择交易市场'],
      },
      {
        ...{ name: 'controltype', label: '指标类型', kind: 'select', required: '请选择指标类型', disabled: isKnown },
        props: { options: choicesOf(kind.types) },
      },
      {
        ...{ name: 'instrtype', label: '指令类型', kind: 'select', value: '0', disabled: isKnown },
        props: { options: choicesOf(instructionKinds) },
      },
      {
        ...{ name: 'stktype', label: '证券类别', kind: 'select', value: '0', disabled: isKnown },
        props: { options: choicesOf(stockKinds) },
      },
      {
        ...{ name: 'enableflag', label: '是否启用', kind: 'radio', value: '1' },
        props: {
          options: [
            { value: '1', label: '启用' },
            { value: '0', label: '不启用' },
          ],
        },
      },
      { name: 'ratebasevalue', label: '监控基数', kind: 'number', props: { decimals: 0, min: 0 } },
      { name: 'monitvalue', label: '预警阀值', kind: 'number', props: { decimals: 4, min: 0 } },
      {
        ...{ name: 'value', label: '禁止阀值', kind: 'number', props: { decimals: 4, min: 0 } },
        validators: [
          (value: string, form: Form<IndicatorForm>) =>
            numberOf(value) > 0 && numberOf(form.$('monitvalue').value) > numberOf(value) && '禁止阀值不能小于预警阀值',
          (value: string, form: Form<IndicatorForm>) =>
            !numberOf(value) && !numberOf(form.$('monitvalue').value) && '请输入预警阀值或禁止阀值',
        ],
      },
    ],
    record: {
      ...{ orgid: {}, controltype: {}, instrtype: {}, stktype: {}, enableflag: {} },
      markets: {
        as: 'market',
        read: (value) => {
          const codes = splitList(value);
          // Tests each known market rather than the count, since a row may hold codes that aren't
          // in the list. The codes themselves stay beside the mark for all.
          return markets.every((market) => codes.includes(market.value)) ? [ALL_MARKETS, ...codes] : codes;
        },
        // Leaves real codes joined by commas, the form in which rows hold them.
        write: (value) => (value as readonly string[]).filter((code) => code !== ALL_MARKETS).join(),
      },
      ...{ ratebasevalue: numberStored, monitvalue: numberStored, value: numberStored },
    },
    besides: sent,
    // Changes are laid over the old row, so fields without an input keep their values. A new
    // indicator has no row and consists of the changes alone.
    save: (changes) => sendIndicator(host, row ? 'U' : 'A', { ...row, ...changes }),
  });
}

/**
 * Serves twice: as the fields to send, and as the ones RecordEdit heeds besides those on the form,
 * such as begintime. A field missing here is neither sent back nor compared. Markets are absent
 * because their name differs.
 */
const sent = [
  ...['orgid', 'controltype', 'productid', 'ratebasevalue', 'monitvalue', 'value', 'warningtype', 'userway'],
  ...['ordersource', 'enableflag', 'remark', 'instrtype', 'stktype', 'begintime', 'endtime', 'limitduration'],
];

/** Rows name their markets in the singular, requests in the plural. */
export function sendIndicator({ ask }: Pick<ScreenHost, 'ask'>, action: 'A' | 'U' | 'D', row: TradeRow) {
  // A field that is undefined is left out altogether, while 0, null and empty text are sent.
  const element = Object.fromEntries(sent.flatMap((name) => (row[name] === undefined ? [] : [[name, row[name]]])));
  // The firm takes a list, here with a single indicator.
  const trade_spec_control = [{ ...element, markets: row['market'] }];
  return ask(PB_LBM.CMBL_TRADESPECCONTROL, { action, orgid: row['orgid'], trade_spec_control }, false);
}
