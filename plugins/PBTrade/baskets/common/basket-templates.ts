import {
  BasketTypeOptions,
  calcMinUtil,
  div,
  formatMoneyDefault,
  formatPercent,
  type ImportDescription,
  isBondStkType,
  isBuyBackStkType,
  isGpStkType,
  type ListAction,
  type ListDescription,
  type ListSource,
  marketType,
  mul,
  numberOf,
  right_type_val,
  type Security,
  type TradeRow,
  textOf,
  toDataset,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { currentWays } from '../../order-entry/common/code-templates';

// Named lists of securities that baskets are ordered from: the user's own, and everybody's.

const { RIGHT_MODE, AMT_MODE } = right_type_val;
const OWN = '1';
const kindTexts = new Map<string, string>(BasketTypeOptions.map(({ value, label }) => [value, label]));

export const indexAction = { create: 'A', modify: 'M', remove: 'D' } as const;
export const isPublic = ({ sharetype }: TradeRow): boolean => textOf(sharetype) !== OWN;

export interface TemplateListHost {
  readonly source: ListSource;
  readonly actions: readonly ListAction[];
  open(template: TradeRow): void;
}

export function templateList({ source, actions, open }: TemplateListHost): ListDescription<SearchFilterKey> {
  // what a weight is worth hangs on the money that is spent
  const worth = (field: string) => (row: TradeRow) =>
    textOf(row['righttype']) === RIGHT_MODE || row[field] === undefined
      ? '--'
      : formatMoneyDefault(numberOf(row[field]));
  return {
    ...{ name: 'BasketTemplateList', source, actions, open },
    columns: [
      { title: 'indexname', label: '篮子名称', width: 180, sortable: true, brief: true },
      { title: 'indexid', label: '篮子编号', width: 84, sortable: true },
      { title: 'righttype', label: '篮子类型', width: 84, sortable: true },
      { title: 'sharetype', label: '共享范围', width: 76, sortable: true },
      { title: 'indexqty', label: '成分数量', width: 84, dataType: 'number', dataTypeParam: 0, sortable: true },
      { title: 'risedownrate', label: '涨跌幅', width: 84 },
      { title: 'stkasset', label: '资产市值', width: 130 },
      { title: 'profit', label: '当日盈亏', width: 120 },
    ],
    values: {
      righttype: ({ righttype }) => kindTexts.get(textOf(righttype)) ?? '',
      sharetype: (row) => (isPublic(row) ? '公共' : '自有'),
      risedownrate: ({ risedownrate: rate }) =>
        rate === undefined || rate === '' ? '' : formatPercent(numberOf(rate), 2),
      ...{ stkasset: worth('stkasset'), profit: worth('profit') },
    },
    cellClass(field, row) {
      if (field === 'indexname') return 'yellow text-left';
      if (field === 'indexqty' || field === 'stkasset') return 'white data';
      if (field !== 'risedownrate' && field !== 'profit') return 'white text-left';
      const text = textOf(row[field]);
      return text === '--' || !text ? 'data' : `${text.startsWith('-') ? 'green' : 'red'} data`;
    },
    filters: ['basketInputName'],
    sort: { sortKey: 'indexid', asc: false },
    ...{ empty: '还没有篮子，可新建或从持仓导成篮子', exportName: '篮子' },
  };
}

const GOODS = '2';
const CASH = '1';

/**
 * An ETF as a template, or nothing while its list is an old one. One that can be had for goods is ordered as one for cash: its
 * shares are bought for money.
 */
export function etfRow({ market, stkcode, name }: Named, all: readonly TradeRow[], today: Date): TradeRow | undefined {
  const ways = currentWays(all, stkcode, today);
  if (!ways.length) return undefined;
  const types = ways.map(({ chaneltype }) => textOf(chaneltype));
  const chaneltype = types.includes(GOODS) ? CASH : types.length === 1 ? types[0] : '0';
  return { kid: `${market}:${stkcode}:${chaneltype}`, market, stkcode, stkname: name, chaneltype, ways: types.length };
}
interface Named {
  readonly market: string;
  readonly stkcode: string;
  readonly name: string;
}

export function etfList({ source, actions, open }: TemplateListHost): ListDescription<SearchFilterKey> {
  const columns = [
    { title: 'stkcode', label: '基金代码', width: 90, sortable: true, brief: true },
    { title: 'stkname', label: '基金名称', width: 180, sortable: true, brief: true },
    { title: 'market', label: '市场', width: 80, sortable: true },
  ];
  return {
    ...{ name: 'EtfTemplateList', source, actions, open, columns, filters: ['stock'] },
    values: { market: ({ market }) => marketNames[textOf(market)] ?? '' },
    sort: { sortKey: 'stkcode', asc: true },
    ...{ empty: 'ETF信息尚未加载', exportName: 'ETF' },
  };
}

/** Makes, changes or deletes a template; not what is in it. What nobody can change here stays as the firm has it. */
export function indexInfo(
  { indexid = '', indexname, righttype, lastdate = '', opendate = '', remark = '', caltype = '0' }: TradeRow,
  action: (typeof indexAction)[keyof typeof indexAction],
  createoperid: unknown,
): TradeRow {
  return {
    ...{ indexid, indexname, righttype, indextype: '1', sharetype: OWN, lastdate, opendate },
    ...{ createoperid, remark, action, caltype },
  };
}

/** The one that was asked for without an answer: its name is taken then. What has securities in it was made by somebody else. */
export function madeSince(
  before: ReadonlySet<string>,
  templates: readonly TradeRow[],
  { indexname, righttype }: TradeRow,
): TradeRow | undefined {
  const isMeant = (one: TradeRow) => textOf(one['indexname']) === indexname && textOf(one['righttype']) === righttype;
  return templates.find(
    (one) => isMeant(one) && !isPublic(one) && !numberOf(one['indexqty']) && !before.has(textOf(one['indexid'])),
  );
}

/** All that is in a template. Weights are fractions there, and per cent in tables. */
export function membersRequest(indexid: string, righttype: string, rows: readonly TradeRow[]): TradeRow {
  const keys = ['market', 'stkcode', 'reptype', 'rightrate', 'qty', 'stkamt', 'remark'];
  const lines = rows.map(({ market, stkcode, rightrate, qty, stkamt }) => {
    const own =
      righttype === RIGHT_MODE
        ? [div(numberOf(rightrate), 100), '', '']
        : righttype === AMT_MODE
          ? ['', '', stkamt]
          : ['', qty, ''];
    return [market, stkcode, '0', ...own, ''];
  });
  return { code: 800624000, opermode: '1', progress: 0, packsno: 0, indexid, data: toDataset(keys, lines) };
}

const markets: Readonly<Record<string, string>> = {
  ...{
    沪市: marketType.sh,
    上交所: marketType.sh,
    上海: marketType.sh,
    sh: marketType.sh,
    ss: marketType.sh,
    '1': marketType.sh,
  },
  ...{ 深市: marketType.sz, 深交所: marketType.sz, 深圳: marketType.sz, sz: marketType.sz, '0': marketType.sz },
  ...{
    京市: marketType.NT,
    北交所: marketType.NT,
    北京: marketType.NT,
    bj: marketType.NT,
    [marketType.NT]: marketType.NT,
  },
};
export const marketNames: Readonly<Record<string, string>> = {
  ...{ [marketType.sh]: '沪市', [marketType.sz]: '深市', [marketType.NT]: '京市' },
};
export const memberHeaders = ['市场', '证券代码', '数量', '权重(%)', '金额'] as const;

export interface MembersHost {
  /** How much is said of each security. */
  righttype(): string;
  stock(market: string, stkcode: string): (Security & { readonly name?: string }) | undefined;
  /** Whether a row was there before, or came from a file. */
  originOf?(row: TradeRow): string;
  save: ImportDescription['send'];
}

const decimal = /^\d+(\.\d+)?$/;
const money = /^\d+(\.\d{1,2})?$/;

/** A template has each security once. */
export const memberKey = ({ marketid, code }: TradeRow): string => `${textOf(marketid)}:${textOf(code)}`;

const stockOf = (host: MembersHost, { marketid, code }: TradeRow) => host.stock(textOf(marketid), textOf(code));

function securityFault(host: MembersHost, row: TradeRow): string {
  if (row['marketid'] && !(textOf(row['marketid']) in marketNames))
    return '暂只支持A股（沪市、深市、京市）、债券（沪市、深市）';
  const security = stockOf(host, row);
  if (!security) return '无法识别证券信息，请确认证券代码及市场信息';
  return isMember(security) ? '' : '不支持此证券类型导入';
}

/** Why the template can't be saved, or ''. */
export function membersFault(host: MembersHost, rows: readonly TradeRow[]): string {
  const at = (row: TradeRow) => `（第${textOf(row['importLine'])}行）`;
  const unfit = rows.find((row) => securityFault(host, row));
  if (unfit) return `存在部分成分股证券代码不合法，必须为A股、债券证券代码${at(unfit)}`;
  const wrong = rows.find((row) => amountFault(row, stockOf(host, row)!, host.righttype()));
  if (wrong) return `${amountFaults[host.righttype()] ?? '存在部分成分股数量不合法'}${at(wrong)}`;
  const keys = new Set<string>();
  const twice = rows.filter((row) => keys.size === keys.add(memberKey(row)).size).map(({ code }) => textOf(code));
  return twice.length ? `证券代码（[${[...new Set(twice)].join()}]）重复，请检查` : '';
}
const amountFaults: Readonly<Record<string, string>> = {
  [RIGHT_MODE]: '存在部分成分股权重不合法，必须为数字格式',
  [AMT_MODE]: '存在部分成分股金额不合法，必须为数字（保留两位小数）格式',
};

/** What is in a template, typed in or from a sheet, which is read by the places of its columns. */
export function memberImport(host: MembersHost): ImportDescription {
  return {
    name: 'basketMembers',
    sentTo: '篮子模板',
    columns: [
      { title: 'market', label: '市场', width: 70, place: 0 },
      { title: 'stkcode', label: '证券代码', width: 90, place: 1, isRequired: true },
      { title: 'stkname', label: '证券名称', width: 110, isBuilt: true },
      { title: 'qty', label: '数量', width: 100, place: 2 },
      { title: 'rightrate', label: '权重(%)', width: 90, place: 3 },
      { title: 'stkamt', label: '金额', width: 110, place: 4 },
    ],
    build({ market, stkcode }) {
      const code = textOf(stkcode).replace(/\D/g, '').padStart(6, '0');
      const told = markets[textOf(market).toLowerCase()] ?? textOf(market);
      const marketid = told || marketOf(host, code);
      return { code, marketid, stkname: host.stock(marketid, code)?.name ?? '' };
    },
    checks: [
      (row) => securityFault(host, row),
      (row) => amountFault(row, stockOf(host, row)!, host.righttype()),
      (row, all) =>
        all.filter((other) => memberKey(other) === memberKey(row)).length > 1
          ? `证券代码（${textOf(row['code'])}）重复，请检查`
          : '',
    ],
    warnings: [(row) => host.originOf?.(row) ?? ''],
    send: (rows) => host.save(rows),
  };
}

/** Whoever names none means the one that has such a code. An index bears that of a share, and two bonds may have one in common. */
function marketOf(host: MembersHost, code: string): string {
  const listed = [marketType.sh, marketType.sz, marketType.NT].filter((market) => host.stock(market, code));
  const [fitting, ...others] = listed.filter((market) => isMember(host.stock(market, code)!));
  return others.length ? '' : (fitting ?? listed[0] ?? '');
}

/** Whether a template can have it. */
export function isMember({ stktype, market }: Security): boolean {
  if (!(market in marketNames) || isBuyBackStkType(stktype)) return false;
  return isGpStkType(stktype) || (isBondStkType(stktype) && market !== marketType.NT);
}

function amountFault({ qty, rightrate, stkamt }: TradeRow, security: Security, righttype: string): string {
  if (righttype === RIGHT_MODE) return decimal.test(textOf(rightrate)) ? '' : '证券权重不合法';
  if (righttype === AMT_MODE) return money.test(textOf(stkamt)) ? '' : '证券金额不合法';
  const count = numberOf(textOf(qty));
  const { buyunit, minbuyqty } = security;
  if (count > 0 && calcMinUtil(count, buyunit, minbuyqty) === count) return '';
  return security.isSTI() ? `科创板股票数量需大于等于${minbuyqty}股` : '证券数量不合法';
}

/** A template's securities as a sheet says them. */
export const textsOfMember = ({ market, stkcode, qty, rightrate, stkamt }: TradeRow): string[] => [
  marketNames[textOf(market)] ?? textOf(market),
  textOf(stkcode),
  textOf(qty),
  rightrate === undefined || rightrate === '' ? '' : String(mul(numberOf(rightrate), 100)),
  textOf(stkamt),
];
