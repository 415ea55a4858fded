/*
 * Two constant tables, one of what is filled in and one of what comes back, hold field
 * descriptions by number. describeFunction looks a number up in both and turns what it finds into
 * rows through inputRows and outputRows. A number may stand in one table only; the other side is
 * then an empty list.
 */
import type { TradeRow } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as F } from '../../../base/core/common/vocabulary/admin-function-ids';
import { ADMIN_PAGE } from '../../../base/core/common/vocabulary/menus';
import { inputRows, outputRows, type ScreenField } from './screens';

// What functions want and answer that pages ask about by themselves: terminals lay their forms and details out by it.

const text = (name: string, caption: string, more: Partial<ScreenField> = {}): ScreenField => ({
  ...{ name, caption, length: 60 },
  ...more,
});
const day = { control: 'b', format: 'Y-M-D' };
const required = { isRequired: true };

/**
 * Used in both tables under F.EDIT_BROKER, so a field added here appears in the form and in the
 * answer. Order is layout: with two columns, shortname at index 2 lands in row 1, column 0.
 */
const broker = [
  text('brokerid', '经纪商编号', { type: 'I', control: '2', length: 6, ...required }),
  text('brokername', '经纪商名称', required),
  text('shortname', '简称'),
  text('tradesites', '交易站点'),
  text('status', '状态', { control: '4', dictitem: '1|启用;0|停用', ...required }),
  text('remark', '备注', { length: 200 }),
];

/** By the function, or the menu whose popup it fills. */
const inputs: Readonly<Record<number, readonly ScreenField[]>> = {
  [F.EDIT_BROKER]: broker,
  [F.EDIT_BROKER_INFO]: [text('contact', '联系人', required), text('phone', '电话', required), text('address', '地址')],
  [ADMIN_PAGE.OPEN_ACCOUNT]: [
    text('exfundacct', '外部资金账号', { length: 20, ...required }),
    text('trdpwd', '交易密码', { control: '1', length: 32, ...required }),
    text('brokerid', '经纪商', { control: '3', dictitem: '@broker', ...required }),
    text('orgid', '所属机构', { control: '3', dictitem: '@org', ...required }),
    text('fundaccttype', '账号类型', { control: '3', dictitem: '81234', ...required }),
    text('opendate', '开户日期', { ...day, ...required }),
  ],
};

/**
 * outputRows reads neither control, length nor isRequired, so of `day` only the format has an
 * effect here, and the required marks inside `broker` have none.
 */
const outputs: Readonly<Record<number, readonly ScreenField[]>> = {
  [F.EDIT_BROKER]: [...broker, text('contact', '联系人'), text('phone', '电话'), text('address', '地址')],
  [F.QUERY_FUND_ACCOUNT]: [
    ...[text('fundacct', '资金账号'), text('fundacctname', '账号名称'), text('fundacctfullname', '账号全称')],
    ...[text('exfundacct', '外部资金账号'), text('fundaccttype', '账号类型', { dictitem: '81234' })],
    ...[
      text('custid', '客户代码'),
      text('brokerorg_s', '营业部', { dictitem: '@broker' }),
      text('orgname', '所属机构'),
    ],
    ...[text('opendate', '开户日期', day), text('remark', '备注')],
  ],
  [F.QUERY_SHARE_HOLDER_ACCOUNT]: [
    ...[text('secuid', '股东代码'), text('market', '市场', { dictitem: '920114' }), text('fundacct', '资金账号')],
    ...[text('seat', '席位'), text('mainflag', '主账标志', { dictitem: '0|否;1|是' })],
  ],
  [F.QUREY_ASSET_COMB_RELATION]: [
    ...[
      text('combid', '组合编号', { type: 'I' }),
      text('combname', '组合名称'),
      text('orgid', '机构', { dictitem: '@org' }),
    ],
  ],
};

/** Nothing for what isn't described by itself. */
export function describeFunction(formid: number): TradeRow[][] | undefined {
  if (!(formid in inputs) && !(formid in outputs)) return undefined;
  const place = { formid, lbmid: formid };
  // The 2 is more than layout: inputRows lets isRequired set allownull to '0' only with two
  // columns, so another count would make each field optional.
  return [inputRows(place, inputs[formid] ?? [], 2), outputRows(place, outputs[formid] ?? [])];
}
