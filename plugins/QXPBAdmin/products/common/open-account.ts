/*
 * Describes the form that opens an account and converts data between that form, the counter's
 * answer and the request. The typed values become counterParams; the answer, a CounterData, fills
 * the form through filledBy and is listed for reading by clientFacts. If the client changes,
 * withoutClient works out which filled values to take back. Finally openParams joins the form and
 * the seats into one request.
 */
import { type TradeRow, textOf, toDataset } from '@ob/trade';
import type { LbminField } from '../../forms/common/definitions';
import type { Fact } from '../../forms/common/fact';

// A client's account at a counter becomes one of the firm's.

/** What narrows the branches to those of the broker, and the qualities of an account to those of its kind. */
const byBroker = '<D>brokerorg&>:0|FilterText=brokerid={*brokerid}#?|FilterText=';
const byKind = '<B>fundacctprop&<>:3|FilterDisableText=93#?|FilterDisableText=^';
const required = 'nullable=false';
const readOnly = 'enabled=false';

/**
 * Positions follow from the order of the list, two fields to a row: index 8, trdpwd, lands in row
 * 4, column 0. Inserting a field moves those after it. The spread lets a field override paramtype,
 * but not its position.
 */
export const openFields: readonly LbminField[] = [
  {
    ...{ paramname: 'brokerid', caption: '经纪商编号', ctrltype: '3', dictitem: '@broker' },
    ...{ ctrlstyle: required, valuelist: byBroker },
  },
  { paramname: 'orgid', caption: '所属机构', ctrltype: '3', dictitem: '@org', ctrlstyle: required },
  { paramname: 'brokerorg', caption: '营业部编号', ctrltype: '3', dictitem: '@brokerorg', ctrlstyle: readOnly },
  { paramname: 'custid', caption: '客户代码', ctrltype: '0', ctrlstyle: readOnly },
  { paramname: 'sno', caption: '模板编号', ctrltype: '3', ctrlstyle: required },
  { paramname: 'fundacctname', caption: '账号名称', ctrltype: '0' },
  { paramname: 'exfundacct', caption: '外部资金账号', ctrltype: '0', ctrlstyle: required },
  { paramname: 'fundacctfullname', caption: '账号全称', ctrltype: '0' },
  { paramname: 'trdpwd', caption: '交易密码', ctrltype: '1', ctrlstyle: required },
  {
    ...{ paramname: 'fundaccttype', caption: '账号类型', ctrltype: '3', dictitem: '81234' },
    ...{ ctrlstyle: required, defaultvalue: '1', valuelist: byKind },
  },
  { paramname: 'fundacct', caption: '资金账号', ctrltype: '0', ctrlstyle: readOnly },
  { paramname: 'opendate', caption: '开户日期', ctrltype: 'b', ctrlstyle: required },
  { paramname: 'remark', caption: '备注', ctrltype: '0' },
  { paramname: 'fundacctprop', caption: '账号属性', ctrltype: '5', dictitem: '50140' },
  { paramname: 'algoright', caption: '算法权限', ctrltype: '5', dictitem: '910015' },
].map((field, at) => ({ paramtype: 'S', ...field, beginrow: Math.floor(at / 2), begincol: at % 2 }));

/**
 * The counter's answer in three parts: filledBy and clientFacts read account and info, and the
 * seats go to openParams.
 */
export interface CounterData {
  readonly account: TradeRow;
  readonly info: TradeRow;
  readonly seats: readonly TradeRow[];
}

/** What a counter is asked with. Once one of these changes, what it told is another client's. */
export const counterParams = ({ brokerid, brokerorg, sno, exfundacct, trdpwd }: TradeRow): TradeRow => ({
  ...{ brokerid, brokerorg, templatesno: sno, fundacct: exfundacct, password: trdpwd, client_id: '' },
});
/**
 * Broker 3, template 7 and account 1001 give "3:7:1001". The branch is not part of it: filledBy
 * writes brokerorg into the form, so the answer itself could change the key.
 */
export const clientKey = ({ brokerid, sno, exfundacct }: TradeRow): string =>
  [brokerid, sno, exfundacct].map(textOf).join(':');

/** What the counter says of the client, as the form has it. */
export const filledBy = ({ account, info }: CounterData): TradeRow => ({
  ...{ custid: account['client_id'], fundaccttype: account['asset_type'] },
  ...{ fundacctname: info['clientname'], fundacctfullname: info['clientfullname'], opendate: info['opendate'] },
  brokerorg: textOf(info['brokerorg']),
});

/** What the counter has said of another client leaves the form. What the user has typed over it stays. */
export function withoutClient(form: TradeRow, filled: TradeRow, begun: TradeRow): TradeRow {
  // A value counts as untouched while it still equals what was filled in. If custid 5 and name A
  // were filled and the name is now B, only custid is left.
  const left = Object.keys(filled).filter((name) => textOf(form[name]) === textOf(filled[name]));
  // Returns just the fields to reset, each with its starting value or blank, and not the whole
  // form.
  return Object.fromEntries(left.map((name) => [name, begun[name] ?? '']));
}

/**
 * The order is a contract: it names the columns of the dataset and also places the cells in each
 * row.
 */
const seatKeys = ['market', 'secuid', 'mainflag', 'status', 'regflag', 'seat', 'secuidrights', 'brokerorg'] as const;

/** The account with all its seats. */
export function openParams(form: TradeRow, seats: readonly TradeRow[]): TradeRow {
  // The branch comes from the form and replaces what the seat says, so all seats go to the same
  // branch. Other missing values are sent blank.
  const rows = seats.map((seat) =>
    seatKeys.map((key) => (key === 'brokerorg' ? textOf(form['brokerorg']) : (seat[key] ?? ''))),
  );
  // Action follows the spread, so a field of that name in the form can't replace it.
  return { ...form, action: 'A', secuiddetail: toDataset(seatKeys, rows) };
}

export const seatColumns = {
  ...{ market: '市场', secuid: '股东代码', mainflag: '主账标志', status: '股东状态', regflag: '指定标志' },
  ...{ seat: '席位', secuidrights: '股东权限', creditflag: '信用标志' },
} as const;

/**
 * These captions are looked up in account and those of ofClient in info; a key in the wrong list
 * would be read from the wrong row.
 */
const ofAccount = {
  ...{ client_branch_no: '开户营业部', branch_no: '分支机构', client_id: '客户编号', fund_account: '资金账号' },
  ...{ asset_type: '资金账号类别' },
};
const ofClient = {
  ...{ clientstatus: '客户状态', idtype: '证件类别', idsno: '证件号码', idaddress: '证件地址' },
  ...{ opendate: '开户日期', clientfullname: '全称', brokerorg: '营业部编号' },
};

export function clientFacts({ account, info }: CounterData): Fact[] {
  const facts = (captions: Readonly<Record<string, string>>, row: TradeRow) =>
    Object.entries(captions).map(([field, label]) => ({ field, label, value: textOf(row[field]) }));
  // Facts appear in the order of the captions, the account's before the client's.
  return [...facts(ofAccount, account), ...facts(ofClient, info)];
}
