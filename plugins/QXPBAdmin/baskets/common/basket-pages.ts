/*
 * Defines the pages on which baskets, indices and their constituents are queried and edited, as
 * data that writtenPage turns into a form page. Baskets and indices share one query and differ by
 * indextype, '1' or '0'. Constituents are written through constituentParams, which checks the
 * input against the kind of the basket and yields either the parameters to send or a fault to
 * show. The constituent page of an index is that of a basket with another title, fewer fields and
 * a fixed kind.
 */
import { PB_LBM, parseStkid, type TradeRow, textOf } from '@ob/trade';
import type { LbminField, LbmoutField } from '../../forms/common/definitions';
import { type WrittenPage, writtenPage } from '../../forms/common/written-page';

// Baskets that are everybody's or their maker's own, and what is in them.

/** Whose a basket is, what it goes by, and whether cash may stand for a security: dictionaries of the firm. */
const [shares, ways, replacements] = ['40047', '23004', '90022'];
const required = 'nullable=false';
/**
 * Lays fields out in two columns, row by row: index 0 goes to row 0, column 0, and index 3 to row
 * 1, column 1. Putting a field in the middle of a list therefore moves those after it.
 */
const place = (at: number) => ({ beginrow: Math.floor(at / 2), begincol: at % 2 });

const basketFields: readonly LbminField[] = [
  { paramname: 'indexid', caption: '篮子代码', ctrlstyle: 'readonly=true' },
  { paramname: 'indexname', caption: '篮子名称', ctrlstyle: required, datalen: 40 },
  {
    paramname: 'sharetype',
    caption: '共享类型',
    ctrltype: '3',
    dictitem: shares,
    ctrlstyle: required,
    defaultvalue: '1',
  },
  { paramname: 'righttype', caption: '权重类型', ctrltype: '3', dictitem: ways, ctrlstyle: required },
  { paramname: 'remark', caption: '备注', datalen: 200 },
].map((field, at) => ({ ...field, ...place(at) }));

const basketColumns: readonly LbmoutField[] = [
  { fieldname: 'indexid', displayname: '篮子代码' },
  { fieldname: 'indexname', displayname: '篮子名称', displaywidth: 20 },
  { fieldname: 'sharetype', displayname: '共享类型', dictitem: shares },
  { fieldname: 'righttype', displayname: '权重类型', dictitem: ways },
  { fieldname: 'indexqty', displayname: '成分数量', datatype: 'I' },
  { fieldname: 'createoperid', displayname: '创建人', dictitem: '@user' },
  { fieldname: 'remark', displayname: '备注', displaywidth: 24 },
];

/** What the firm wants besides, whoever makes it. */
const common = { indextype: '1', lastdate: '', opendate: '', caltype: '0' };

/**
 * The maker is sent only when a basket is added. A change or removal is whole: it carries the
 * row's own values, which take precedence over the defaults in common, so a basket with caltype
 * '2' keeps it although the default is '0'.
 */
export const basketPage = (createoperid: unknown) =>
  writtenPage({
    ...{ key: 'BasketList', title: '篮子', columns: basketColumns, hasExport: true },
    query: { caption: '查询', funcid: PB_LBM.CACHE_INDEX_INFO, params: { indextype: '1', indexid: '', sharetype: '' } },
    add: {
      ...{ caption: '增加', funcid: PB_LBM.CREATE_INDEX_INFO, fields: basketFields },
      params: { ...common, createoperid, action: 'A' },
    },
    modify: {
      ...{ caption: '修改', funcid: PB_LBM.CREATE_INDEX_INFO, isWhole: true },
      fields: basketFields,
      params: { ...common, action: 'U' },
    },
    remove: { caption: '删除', funcid: PB_LBM.CREATE_INDEX_INFO, isWhole: true, params: { action: 'D' } },
  } satisfies WrittenPage);

/** Weights are fractions at the firm and percents in the form. */
const constituentFields: readonly LbminField[] = [
  { paramname: 'stkid', caption: '证券代码', ctrltype: '0', ctrlstyle: required, placeholder: '如 600000SS' },
  {
    paramname: 'reptype',
    caption: '替换类型',
    ctrltype: '4',
    dictitem: replacements,
    ctrlstyle: required,
    defaultvalue: '0',
  },
  { paramname: 'qty', caption: '数量', ctrltype: '2', paramtype: 'I', ctrlstyle: 'fe_allow_zero=true' },
  {
    paramname: 'rightrate',
    caption: '权重',
    ctrltype: '2',
    paramtype: 'F',
    declen: 5,
    ctrlstyle: 'scale=2;suffixmsg=%;max=100',
  },
  { paramname: 'stkamt', caption: '金额', ctrltype: '2', paramtype: 'C', declen: 2 },
  { paramname: 'remark', caption: '备注', datalen: 200 },
].map((field, at) => ({ ...field, ...place(at) }));

const constituentColumns: readonly LbmoutField[] = [
  { fieldname: 'stkid', displayname: '证券代码' },
  { fieldname: 'stkname', displayname: '证券名称', dictitem: '@stock' },
  { fieldname: 'qty', displayname: '数量', datatype: 'I' },
  { fieldname: 'rightrate', displayname: '权重', datatype: 'F', scale: 2, displayformat: '#,##0.000%' },
  { fieldname: 'stkamt', displayname: '金额', datatype: 'C', displayformat: '#,##0.00' },
  { fieldname: 'reptype', displayname: '替换类型', dictitem: replacements },
  { fieldname: 'remark', displayname: '备注', displaywidth: 24 },
];

/** Which figure a basket goes by, and what it is called. */
const figures: Readonly<Record<string, readonly [field: string, fault: string]>> = {
  '1': ['qty', '数量不能为零！'],
  '2': ['rightrate', '权重不能为零！'],
  '3': ['stkamt', '金额不能为零！'],
};

/**
 * Returns a string for input that can't be sent, and a record otherwise; callers must tell them
 * apart by type. The row is the constituent being changed, or undefined for a new one.
 */
export function constituentParams(basket: TradeRow, params: TradeRow, row: TradeRow | undefined): TradeRow | string {
  // Typed codes may have spaces or small letters: ' 600000ss ' becomes '600000SS' before it is
  // parsed.
  const stkid = textOf(params['stkid']).trim().toUpperCase();
  const security = parseStkid(stkid);
  if (!security) return '请输入正确的证券代码，如 600000SS';
  // A basket whose righttype is missing or unknown is taken to go by quantity.
  const [field, fault] = figures[textOf(basket['righttype'])] ?? figures['1']!;
  // Written as a negation so that NaN is refused as well: a missing figure gives NaN, and NaN <= 0
  // would be false and let it pass. Only the figure that the basket goes by is checked; the others
  // are sent as they are.
  if (!(Number(params[field]) > 0)) return fault;
  const days = { lastdate: '', opendate: '' };
  // The order matters. The empty days give way to days in params, while the parsed market and code
  // and the tidied stkid replace what was typed. If the row held 600000SS and 600004SS is typed,
  // stkid is 600004SS and oristkid stays 600000SS, which names the constituent being replaced.
  return { ...days, ...params, ...security, stkid, oristkid: row ? textOf(row['stkid']) : stkid };
}

/**
 * The basket is captured when the page is made, and its righttype decides each later check, so a
 * basket with another righttype needs a new page.
 */
export const constituentPage = (basket: TradeRow, title = '篮子成分', fields = constituentFields) =>
  writtenPage({
    ...{
      key: `BasketComponentInfo-${textOf(basket['indexid'])}`,
      title,
      columns: constituentColumns,
      hasExport: true,
    },
    query: { caption: '查询', funcid: PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE },
    add: {
      ...{
        caption: '增加',
        funcid: PB_LBM.CREATE_INDEX_DETAIL_INFO,
        fields,
        params: { action: 'A' },
      },
      // A row that comes along with an addition is set aside; otherwise oristkid would name that
      // row and not the new security.
      prepare: (params, row) => constituentParams(basket, params, params['action'] === 'A' ? undefined : row),
    },
    modify: {
      ...{
        caption: '修改',
        funcid: PB_LBM.CREATE_INDEX_DETAIL_INFO,
        isWhole: true,
        fields,
        params: { action: 'U' },
      },
      // The row gives the code from before the change, even if the user has typed another.
      prepare: (params, row) => constituentParams(basket, params, row),
    },
    remove: {
      ...{ caption: '删除', funcid: PB_LBM.CREATE_INDEX_DETAIL_INFO, isWhole: true, params: { action: 'D' } },
      // Skips constituentParams, so a constituent whose figure is zero can still be removed.
      prepare: (params) => ({ ...params, oristkid: params['stkid'] }),
    },
  } satisfies WrittenPage);

const indexColumns: readonly LbmoutField[] = [
  { fieldname: 'indexid', displayname: '指数代码' },
  { fieldname: 'indexname', displayname: '指数名称', displaywidth: 20 },
  { fieldname: 'indexqty', displayname: '成分数量', datatype: 'I' },
  { fieldname: 'remark', displayname: '备注', displaywidth: 24 },
];

/** Indices come from the exchanges: here they are only looked at. */
export const indexPage = writtenPage({
  ...{ key: 'IndexList', title: '指数', columns: indexColumns, hasExport: true },
  query: { caption: '查询', funcid: PB_LBM.CACHE_INDEX_INFO, params: { indextype: '0', indexid: '', sharetype: '' } },
});

/** An index is weighed by its exchange: its weights can't be typed. */
const indexFields = constituentFields
  .filter(({ paramname }) => paramname !== 'stkamt')
  .map((field) =>
    field.paramname === 'rightrate' ? { ...field, ctrlstyle: `${textOf(field['ctrlstyle'])};enabled=false` } : field,
  );

/**
 * The kind is set after the spread, so it overrides whatever the index row has. Checks then go by
 * quantity, the one figure that can be typed here: the weight is disabled and the amount left out,
 * and a check on either could not be met by typing.
 */
export const indexConstituentPage = (index: TradeRow) =>
  constituentPage({ ...index, righttype: '1' }, '指数成分', indexFields);
