/*
 * Describes the lists in which a user reads what other parties have declared, one or more tabs for
 * each agreement type. A tab's `describe` joins three things: the look of the columns, a source
 * that queries through `told`, and the texts for an empty list. Answers pass through `read`, which
 * gives rows from different queries the same field names, a key and a mark for what is new; the
 * value functions and cell classes then work on those rows. Tabs with a form go through `asked`,
 * which also adds repeated querying, while the open quotes are queried without a form.
 */
import {
  type Account,
  type Ask,
  asset_path_type,
  type Clock,
  captionIn,
  cellClassOf,
  columnTable,
  Dict,
  type Form,
  type FormSpec,
  formatPercent,
  formatSecondToTime,
  getBsflagColor,
  isBlankValue,
  type ListDescription,
  marketType,
  mul,
  numberOf,
  PB_LBM,
  pagedQuery,
  queriedSource,
  Refreshing,
  type RowHost,
  repurchaseQuote,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { told } from '../../platforms/common/quote-lists';
import type { AgreementType } from './contracts';
import { contractKindOf, counters } from './partners-terms';
import { rateText } from './units';

// What others have declared to the user's accounts, or to everybody.

export interface PartnersHost extends Pick<RowHost, 'dict'> {
  readonly ask: Ask;
  readonly clock: Clock;
  accountName(projectid: unknown): string;
  /**
   * Used as the filter of the account field, so it decides which accounts a user can choose there.
   */
  serves(account: Account): boolean;
  /** The user has looked at it already. */
  isOpened(key: string): boolean;
  /** He wants to answer it. */
  open(row: TradeRow): void;
}

export interface PartnersTab {
  readonly id: string;
  readonly label: string;
  /** It is asked for as soon as it is seen. */
  readonly isAskedAtOnce?: boolean;
  /**
   * Builds a new query and a new `Refreshing` at each call, so two descriptions share neither
   * typed values nor the state of repeated asking.
   */
  describe(host: PartnersHost): ListDescription<SearchFilterKey>;
}

type List = ListDescription<SearchFilterKey>;

const sortable = true;
const money = { dataType: 'money', sortable, width: 104 } as const;
const day = { dataType: 'date', sortable, width: 92 } as const;
const partner = [
  { title: 'oppo_trader_id', label: '对手交易员', sortable, width: 84 },
  { title: 'oppo_agency_name', label: '对手交易商', width: 108 },
] as const;
/**
 * Ends with the remark, which has no width of its own. Lists that add columns after these must
 * move it, as `shenzhenColumns` does.
 */
const own = [
  { title: 'trader_id', label: '本方交易员', width: 84 },
  { title: 'agency_no', label: '本方交易商', width: 84 },
  { title: 'pathtype', label: '所属柜台', width: 76 },
  { title: 'cbpconfer_id', label: '成交编号', width: 84 },
  { title: 'remark', label: '备注' },
] as const;
/** Shenzhen calls it otherwise. */
const inShenzhen = <Column extends { readonly title: string }>(column: Column) =>
  column.title === 'cbpconfer_id' ? { ...column, label: '订单编号' } : column;
const kind = { title: 'entrust_prop', label: '报价类型', sortable, width: 128 } as const;
const account = { title: 'projectid', label: '产品/账户', width: 160 } as const;

/**
 * This very array also tells `looks` that a list is Shanghai's, by identity. With it, rates get
 * three places and a pledged quantity of 50 shows as 500; with another array, even an equal copy,
 * rates get two places and the quantity is read from `impawn_amount_in`.
 */
const repoColumns = columnTable([
  kind,
  { title: 'entrust_bs', label: '对方方向', width: 72 },
  { title: 'stkcode', label: '质押券代码', sortable, width: 84 },
  { title: 'stkname', label: '质押券名称', width: 92 },
  { title: 'expire_year_rate', label: '回购利率', sortable, width: 76 },
  { title: 'back_term', label: '回购期限', dataType: 'number', sortable, width: 76 },
  { title: 'impawn_amount', label: '质押数量(张)', dataType: 'number', width: 92 },
  { title: 'matchamt', label: '成交金额', ...money },
  { title: 'funder_ratio', label: '折算比例', width: 76 },
  { title: 'asset_net_value', label: '券面总额', dataType: 'money', dataTypeParam: 0, width: 92 },
  { title: 'repurchase_date', label: '回购到期日', ...day },
  { title: 'entrust_time', label: '申报时间', sortable, width: 76 },
  ...partner,
  account,
  { title: 'repurchase_contract_type', label: '合约类型', width: 76 },
  { title: 'bprsrc_status', label: '续做类型', width: 76 },
  ...own,
]);
/**
 * The kind of renewal comes from `trdsubtype` here, so `bprsrc_status` is dropped and its label
 * reused. The remark is taken out and added again to stay last. Filtering makes a new array, which
 * keeps `looks` from treating this list as Shanghai's.
 */
const shenzhenColumns = columnTable([
  ...repoColumns.filter(({ title }) => !['bprsrc_status', 'remark'].includes(title)).map(inShenzhen),
  { title: 'trdsubtype', label: '续做类型', width: 76 },
  { title: 'stock_property', label: '质押券性质', width: 84 },
  { title: 'stock_property_out', label: '换出券性质', width: 84 },
  { title: 'orig_year_rate', label: '原回购利率', width: 84 },
  { title: 'orig_date_back', label: '原回购到期日', ...day },
  { title: 'grace_days', label: '宽限期', dataType: 'number', width: 60 },
  { title: 'disposal_flag', label: '处置质押券', width: 84 },
  { title: 'remark', label: '备注' },
]);
const loanColumns = columnTable([
  kind,
  { title: 'tprtrans_status', label: '状态', sortable, width: 72 },
  { title: 'stkcode', label: '证券代码', sortable, width: 76 },
  { title: 'stkname', label: '证券名称', width: 92 },
  { title: 'entrust_amount', label: '数量', dataType: 'number', sortable, width: 80 },
  { title: 'expire_year_rate', label: '到期年利率', sortable, width: 84 },
  { title: 'entrust_date', label: '申报日期', ...day },
  { title: 'date_back', label: '归还日期', ...day },
  { title: 'entrust_time', label: '申报时间', sortable, width: 76 },
  ...partner,
  account,
  { title: 'oppo_bond_investor_type', label: '对方主体类型', width: 92 },
  { title: 'bond_investor_type', label: '本方主体类型', width: 92 },
  { title: 'cbpcontract_id', label: '合约编号', width: 84 },
  ...own.map(inShenzhen),
]);

/**
 * The check for blank comes before the number is made, so that a missing ratio leaves an empty
 * cell instead of a figure nobody has declared.
 */
const percent = (field: string, places: number) => (row: TradeRow) =>
  isBlankValue(row[field]) ? '' : formatPercent(numberOf(row[field]), places);
const rate = (field: string, places: 2 | 3) => (row: TradeRow) =>
  isBlankValue(row[field]) ? '' : `${rateText(row[field], places)}%`;

/** What is new is marked until the user has opened it. */
const looks = (host: PartnersHost, columns: List['columns']) => {
  // Decides the class of the fields that `cellClass` below doesn't treat itself, from the full set
  // of columns, even where a tab shows fewer.
  const plain = cellClassOf(columns);
  const investor = (field: string) => (row: TradeRow) => host.dict('bond_investor_type', textOf(row[field]));
  return {
    columns,
    values: {
      entrust_prop: captionIn(Dict.entrustPropCn, 'entrust_prop'),
      entrust_bs: captionIn(Dict.buybackDirection, 'bsflag'),
      expire_year_rate: rate('expire_year_rate', columns === repoColumns ? 3 : 2),
      orig_year_rate: rate('orig_year_rate', 2),
      stock_property_out: captionIn(Dict.stockPropertyCn, 'stock_property_out'),
      funder_ratio: percent('funder_ratio', 2),
      // Shanghai counts in tens
      impawn_amount: (row: TradeRow) =>
        columns === repoColumns ? mul(numberOf(row['impawn_amount']) || 0, 10) : row['impawn_amount_in'],
      projectid: (row: TradeRow) => host.accountName(row['projectid']),
      bprsrc_status: captionIn(Dict.bprsrcStatusCn, 'bprsrc_status'),
      trdsubtype: captionIn(Dict.bprsrcStatusCn, 'trdsubtype'),
      repurchase_contract_type: contractKindOf,
      pathtype: captionIn(counters, 'pathtype'),
      stock_property: captionIn(Dict.stockPropertyCn, 'stock_property_in'),
      disposal_flag: captionIn(Dict.disposalFlagCn, 'disposal_flag'),
      tprtrans_status: captionIn(Dict.tprtransStatusCn, 'tprtrans_status'),
      ...{ oppo_bond_investor_type: investor('oppo_bond_investor_type') },
      bond_investor_type: investor('bond_investor_type'),
      entrust_time: ({ entrust_time: time }: TradeRow) => (isBlankValue(time) ? '' : formatSecondToTime(textOf(time))),
    },
    // `original` is set by `read`, so a row that didn't pass through it is never marked as new.
    // The direction is coloured from the whole row, not from the text in the cell.
    cellClass(field: string, row: TradeRow) {
      if (field === 'entrust_prop') return `${row['original'] ? 'newDataTips ' : ''}text-left`;
      return field === 'entrust_bs' ? `${getBsflagColor(row, 'instr')} text-left` : plain(field);
    },
    sort: { sortKey: 'entrust_time', asc: false },
    filters: [],
  };
};

/** Under the names that all lists have. */
const read = (host: PartnersHost, rows: readonly TradeRow[], market: string, isMultiple = false): TradeRow[] =>
  rows.map((row) => {
    // `position_str` tells rows of one declaration apart. Only null or undefined falls back to the
    // confirmation number; an empty text stays empty.
    const [isShanghai, place] = [market === marketType.sh, textOf(row['position_str'] ?? row['cbpconfer_id'])];
    // `isOpened` is asked with this key, so changing its parts or their order makes rows that were
    // opened count as new again. With counter A, account 7, number 12 and no `position_str` it is
    // `A_7_12_12`. Below, a `stkcode` already in the row wins; otherwise Shanghai takes
    // `stock_code`, and Shenzhen prefers `stock_code_in` unless that is blank. The amount is
    // `impawn_balance`, or `entrust_balance` where that is absent.
    const kid = [row['pathtype'], row['projectid'], row['cbpconfer_id'], place].map(textOf).join('_');
    return {
      ...{ ...row, kid, market, isMultiple, original: !host.isOpened(kid) },
      stkcode: row['stkcode'] ?? (isShanghai ? row['stock_code'] : row['stock_code_in'] || row['stock_code']),
      ...{ stkname: row['stkname'] ?? row['stock_name'], matchamt: row['impawn_balance'] ?? row['entrust_balance'] },
    };
  });

/** Asked for by a form. Who has asked can have it asked again by itself. */
function asked<V extends object>(
  host: PartnersHost,
  form: Omit<FormSpec<V>, 'onSubmit'>,
  ask: (values: V) => Promise<TradeRow[]>,
) {
  // In milliseconds: the same question is repeated every five seconds while this is switched on.
  const refreshing = new Refreshing({ clock: host.clock, every: 5000, caption: '自动查询' });
  const query = pagedQuery<V, string>({
    ...{ clock: host.clock, form },
    // The values are bound when the question is made, so the function returned asks for those and
    // not for what is typed afterwards.
    question: (values) => async () => ({ rows: await ask(values) }),
  });
  // `source` has to come after the spread, as it replaces the query's own with the one that can
  // repeat itself. `open` is handed over detached from the host, so a host must supply one that
  // works without its `this`.
  return { ...query, refreshing, source: refreshing.source(query.source), open: host.open };
}

/**
 * Serves twice: as the message at a required field left blank, and as the text in the list before
 * the first query.
 */
const NEEDED = '请输入对手交易员代码和证券代码进行查询';
const ONE_NEEDED = '筛选条件只需要输入其中一个即可进行查询';

const shanghaiPrivate: PartnersTab = {
  ...{ id: 'private', label: '非公开行情' },
  describe: (host) => ({
    ...{ name: 'partners.sh_repurchase.private', ...looks(host, repoColumns) },
    ...asked<{ stkcode: string; trader: string; isMultiple: boolean }>(
      host,
      {
        fields: [
          {
            ...{ name: 'stkcode', label: '证券代码', kind: 'text', required: NEEDED },
            // A function, because the hint depends on the tick box: with several pledged bonds,
            // one code of them is enough to search by.
            props: (form) => ({
              placeholder: form.$('isMultiple').value ? '请输入其中一只质押证券代码作为筛选条件。' : '证券代码查询',
            }),
          },
          {
            ...{
              name: 'trader',
              label: '对手交易员',
              kind: 'text',
              required: NEEDED,
            },
            props: { placeholder: '对方交易员代码查询' },
          },
          { name: 'isMultiple', kind: 'check', value: false, props: { text: '多质押券行情' } },
        ],
      },
      async ({ stkcode, trader, isMultiple }) => {
        // The tick box chooses the type of quote that is queried and isn't sent itself. It also
        // goes to `read`, which puts it on the rows, so that whoever opens one knows which type it
        // came from.
        const quote_type = isMultiple ? repurchaseQuote.multiPledgedBond : repurchaseQuote.private;
        const question = { quote_type, oppo_trader_id: trader.trim(), stkcode: stkcode.trim() };
        return read(host, await told(host, PB_LBM.QUERY_SHREPURCHASE_QUOTE, question), marketType.sh, isMultiple);
      },
    ),
    unasked: NEEDED,
    empty: '没有符合条件的申报',
  }),
};

/** Nobody answers these: they say what somebody would like. */
const shanghaiOpen: PartnersTab = {
  ...{ id: 'open', label: '公开行情' },
  describe(host) {
    // Repeats every two seconds, more often than the lists with a form. There is nothing to type,
    // so the query is fixed.
    const refreshing = new Refreshing({ clock: host.clock, every: 2000, caption: '自动查询' });
    const query = async () => {
      const rows = await told(host, PB_LBM.QUERY_SHREPURCHASE_QUOTE, { quote_type: repurchaseQuote.open });
      // several counters tell the same
      const first = rows.filter(({ pathtype }) => pathtype === asset_path_type.uf20);
      // Rows of one counter are enough where it has any: three from it and the same three from
      // another show as three. If it has none, the rows of all counters are kept, so the list
      // doesn't go empty.
      const all = read(host, first.length ? first : rows, marketType.sh);
      // These rows can't be opened from here, so a mark for new ones would never go away.
      return all.map((row) => ({ ...row, original: false }));
    };
    // Columns about the user's own side, and the kind of renewal. `looks` still gets the full
    // `repoColumns`, as it recognises Shanghai by that array; the shorter set must therefore come
    // after it in the object.
    const hidden = ['projectid', 'trader_id', 'agency_no', 'bprsrc_status'];
    return {
      ...{ name: 'partners.sh_repurchase.open', ...looks(host, repoColumns), refreshing },
      columns: repoColumns.filter(({ title }) => !hidden.includes(title)),
      source: refreshing.source(queriedSource(query, host.clock)),
      ...{ filters: ['stock'], empty: '没有公开行情', exportName: '公开行情' },
    };
  },
};

interface Narrowed {
  projectid: string | number;
  trade_id: string;
  remark: string;
}

/**
 * With `isNeeded`, one of the three values must be there. The check sits on the number field but
 * reads all three, so a remark alone passes, and if all are blank the message appears at the
 * number. Without it, the validator returns false and a blank form may be sent.
 */
const narrowing = (host: PartnersHost, number: string, isNeeded: boolean): Omit<FormSpec<Narrowed>, 'onSubmit'> => ({
  fields: [
    {
      ...{ name: 'projectid', label: '产品/账户', kind: 'account' },
      props: { trade: true, canShowTags: false, onFilter: host.serves },
    },
    {
      ...{ name: 'trade_id', label: number, kind: 'text' },
      validators: [
        (value: string, form: Form<Narrowed>) =>
          isNeeded && [value, form.$('projectid').value, form.$('remark').value].every(isBlankValue) && ONE_NEEDED,
      ],
    },
    { name: 'remark', label: '申报备注', kind: 'text' },
  ],
});

/**
 * Asked at once, so the form must be valid while blank: hence `false` for `isNeeded`, and no text
 * for a list not yet queried. `market` comes after the typed values, so none of them can replace
 * it.
 */
const shenzhenPrivate: PartnersTab = {
  ...{ id: 'private', label: '非公开行情', isAskedAtOnce: true },
  describe: (host) => ({
    ...{ name: 'partners.sz_repurchase.private', ...looks(host, shenzhenColumns) },
    ...asked(host, narrowing(host, '订单编号', false), async (values) =>
      read(
        host,
        await told(host, PB_LBM.QUERY_SHREPURCHASE_QUOTE, { ...values, market: marketType.sz }),
        marketType.sz,
      ),
    ),
    empty: '没有符合条件的申报',
  }),
};

/**
 * Unlike the Shenzhen repo tab it waits for the user, since a blank form doesn't pass here. The
 * text shown until then is the same as the validator's message.
 */
const loans: PartnersTab = {
  ...{ id: 'private', label: '非公开行情' },
  describe: (host) => ({
    ...{ name: 'partners.sz_bond_lending.private', ...looks(host, loanColumns) },
    ...asked(host, narrowing(host, '订单编号', true), async (values) =>
      read(host, await told(host, PB_LBM.QUERY_SZBONDLENDING_QUOTE, { ...values }), marketType.sz),
    ),
    ...{ unasked: ONE_NEEDED, empty: '没有符合条件的申报' },
  }),
};

/**
 * The `Record` type makes a new agreement type fail to compile until it has tabs. Ids are unique
 * only within one type: `private` occurs in all three.
 */
export const partnersTabs: Readonly<Record<AgreementType, readonly PartnersTab[]>> = {
  ...{ sh_repurchase: [shanghaiPrivate, shanghaiOpen], sz_repurchase: [shenzhenPrivate] },
  sz_bond_lending: [loans],
};
