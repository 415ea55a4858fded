import { type TradeRow, textOf } from '@ob/trade';
import { observable, runInAction } from 'mobx';
import { type LbminField, type SelectOption, withStyles } from '../../forms/common/definitions';

// What administrators fill in to correct the books of an account.

/** Of accounts that don't trade on credit. */
const plainTypes = ['zjtz', 'zjtj', 'qhzjtz', 'qhzjtj'];
const OFF = 'enabled=false';
const required = { allownull: '0', paramtype: 'S' };

const product: LbminField = {
  ...{ paramname: 'fundid', caption: '产品编号', ctrltype: '3', dictitem: '@fund', ...required },
  // another product has other accounts
  valuelist: '<D>projectid&>:0|FilterText=fundid={*fundid}#?|FilterText=',
};
const account: LbminField = {
  ...{ paramname: 'projectid', caption: '资产单元代码', ctrltype: '3', dictitem: '@asset', ...required },
};

/** Of money, as it begins. */
export const financeValues = (row: TradeRow, effectdate: string): TradeRow => ({
  ...{ fundid: row['fundid'], projectid: row['projectid'], moneytype: moneytypeOf(row) },
  ...{ actiontype: '', effectdate, effectpoint: '0', effectbal: '0', remark: '' },
});

/** Of accounts that aren't told apart by it, the firm's own currency. */
export const moneytypeOf = (row: TradeRow | undefined): string => textOf(row?.['moneytype']).trim() || '0';

/** `assetOf` gives an account by its number. What can be done to it depends on whether it trades on credit. */
export function financeFields(
  projectid: unknown,
  assetOf: (projectid: number) => TradeRow | undefined,
): readonly LbminField[] {
  const isOnCredit = (id: unknown) => textOf(assetOf(Number(id))?.['creditflag']) === '1';
  const isCredit = observable.box(isOnCredit(projectid));
  return [
    product,
    { ...account, onChange: (id) => runInAction(() => isCredit.set(isOnCredit(id))) },
    {
      ...{ paramname: 'actiontype', caption: '业务类型', ctrltype: '3', dictitem: '80030', ...required },
      getSelectOptions: (options) => options.filter(({ value }) => isCredit.get() || plainTypes.includes(value)),
    },
    { paramname: 'effectdate', caption: '操作生效日期', ctrltype: 'b', ctrlstyle: OFF },
    { paramname: 'effectpoint', caption: '操作生效时点', ctrltype: '3', dictitem: '80032', ctrlstyle: OFF },
    { paramname: 'moneytype', caption: '币种', ctrltype: '3', dictitem: '900033', ctrlstyle: OFF },
    withStyles(
      { paramname: 'effectbal', caption: '调整金额', ctrltype: '2', allownull: '0', paramtype: 'F', declen: 2 },
      { fe_isMoneyToChinese: true },
    ),
    { paramname: 'remark', caption: '备注', datalen: 200 },
  ];
}

export type SecurityAdjustType = 'adjust' | 'freeze';
const ways: Readonly<Record<SecurityAdjustType, string>> = { adjust: '1|调增;2|调减', freeze: '3|冻结;4|解冻' };

/** Choosing in one of the first three begins those behind it anew. */
export const securityFields = (
  type: SecurityAdjustType,
  cards: () => readonly SelectOption[],
  onChange: (name: 'fundid' | 'projectid' | 'stkid' | 'secuid') => void,
): readonly LbminField[] => [
  { ...product, onChange: () => onChange('fundid') },
  { ...account, onChange: () => onChange('projectid') },
  { paramname: 'stkid', caption: '证券代码', ctrltype: 'o', ...required, onChange: () => onChange('stkid') },
  { paramname: 'action', caption: '操作方向', ctrltype: '4', dictitem: ways[type], ...required },
  {
    ...{ paramname: 'secuid', caption: '股东代码', ctrltype: '3', dictitem: '', ...required, getSelectOptions: cards },
    onChange: () => onChange('secuid'),
  },
  {
    paramname: 'adjustqty',
    caption: type === 'adjust' ? '调整数量' : '冻结数量',
    ctrltype: '2',
    allownull: '0',
    paramtype: 'I',
  },
  ...(type === 'freeze' ? [{ paramname: 'remark', caption: '备注', datalen: 200 }] : []),
];

export const quantityFields: readonly LbminField[] = [
  { paramname: 'lastqty', caption: '昨日持仓' },
  { paramname: 'stkholdqty', caption: '当前持仓' },
  { paramname: 'instrstkavl', caption: '可用数量' },
].map((field, index) => ({
  ...field,
  ctrltype: '2',
  paramtype: 'I',
  ctrlstyle: OFF,
  beginrow: index + 1,
  begincol: 1,
}));
export const noQuantities: TradeRow = { lastqty: '0', stkholdqty: '0', instrstkavl: '0' };
export const unknownQuantities: TradeRow = { lastqty: '', stkholdqty: '', instrstkavl: '' };

export const quantitiesOf = ({ lastqty, stkholdqty, instrstkavl }: TradeRow): TradeRow => ({
  lastqty,
  stkholdqty,
  instrstkavl,
});

/** What is held of a security under a card. Before one is chosen that is known only where there are no two. */
export function quantitiesFor(rows: readonly TradeRow[], { market, stkcode }: TradeRow, secuid: string): TradeRow {
  const held = rows.filter(
    (row) =>
      textOf(row['market']) === textOf(market) &&
      textOf(row['stkcode']) === textOf(stkcode) &&
      (!secuid || textOf(row['secuid']) === secuid),
  );
  if (held.length > 1) return unknownQuantities;
  return held[0] ? quantitiesOf(held[0]) : noQuantities;
}

/** What a choice empties. */
export const emptiedBy = (type: SecurityAdjustType, name: 'fundid' | 'projectid' | 'stkid'): TradeRow => ({
  ...{ action: '', secuid: '', adjustqty: '', ...(type === 'freeze' && { remark: '' }) },
  ...(name !== 'stkid' && { stkid: '' }),
  ...(name === 'fundid' && { projectid: '' }),
});

export const cardOptions = (rows: readonly TradeRow[]): SelectOption[] =>
  rows.map((raw) => ({ value: textOf(raw['secuid']), label: `${textOf(raw['secuid'])}-${textOf(raw['name'])}`, raw }));
