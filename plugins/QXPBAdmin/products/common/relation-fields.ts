/*
 * Describes, as plain data, the two views of which products use which accounts: what each asks for
 * and which columns it shows. The column groups are shared, and each view sets them in its own
 * order. relationParams turns a view and what the user entered into a full request: the view gives
 * `type`, and blank entries are left out so that the presets hold, so an empty fundid is sent as
 * 0.
 */
import type { TradeRow } from '@ob/trade';
import type { LbminField, LbmoutField } from '../../forms/common/definitions';

// What is asked for in the two views of products and accounts, and what they show.

export interface RelationView {
  /**
   * Goes into the request as it is, through relationParams.
   */
  readonly type: '1' | '2';
  readonly fields: readonly LbminField[];
  readonly columns: readonly LbmoutField[];
}

const text = { paramtype: 'S' };
/** Another organisation has other products, and other accounts. */
const organisation = (narrowed: string): LbminField => ({
  ...{ ...text, paramname: 'orgid', caption: '机构', ctrltype: '9', dictitem: '@org' },
  valuelist: `<D>${narrowed}&>:0|FilterText=orgid={*orgid}#?|FilterText=`,
});

const fund: LbmoutField[] = [
  { fieldname: 'fundid', displayname: '产品编号' },
  { fieldname: 'fundname', displayname: '产品名称', dictitem: '@fund#fundid|fundid|fundname', displaywidth: 18 },
];
const asset: LbmoutField[] = [
  { fieldname: 'projectid', displayname: '资产单元' },
  { fieldname: 'projectname', displayname: '资产单元名称', displaywidth: 18 },
];
const account: LbmoutField[] = [
  { fieldname: 'fundacct', displayname: '资金账号', displaywidth: 16 },
  { fieldname: 'fundaccttype', displayname: '账号类型', dictitem: '81234' },
  { fieldname: 'brokerid', displayname: '经纪商', dictitem: '@broker' },
];
const place: LbmoutField[] = [{ fieldname: 'orgid', displayname: '所属机构', dictitem: '@org' }];

/**
 * The name given to `organisation` is the paramname of the field to be narrowed, so the two must
 * be changed together.
 */
export const productView: RelationView = {
  type: '1',
  fields: [
    organisation('filterfundid'),
    { ...text, paramname: 'filterfundid', caption: '产品', ctrltype: '5', dictitem: '@fund' },
  ],
  columns: [...fund, ...asset, ...account, ...place],
};

/**
 * The same columns with the account first. Choosing an organisation narrows the accounts here; the
 * product field isn't named in its rule.
 */
export const accountView: RelationView = {
  type: '2',
  fields: [
    organisation('fundacct'),
    { ...text, paramname: 'fundacct', caption: '资金账号', ctrltype: '5', dictitem: '@fundacct' },
    { ...text, paramname: 'fundid', caption: '产品编号', ctrltype: 'p', dictitem: '@fund' },
  ],
  columns: [...account, ...fund, ...asset, ...place],
};

/** All that isn't said is asked for. */
export const relationParams = ({ type }: RelationView, params: TradeRow): TradeRow => ({
  ...{ type, projectid: 0, fundid: 0, fundacct: '', fundaccttype: '', brokerid: '', orgid: '' },
  ...Object.fromEntries(Object.entries(params).filter(([, value]) => value !== '')),
});
