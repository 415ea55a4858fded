/*
 * Runs rows through `toConfirmationDownloadItem` and `confirmationName` together and compares
 * whole file names at a fixed time.
 */
import { bsFlagConst, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { type ConfirmationKind, confirmationName, toConfirmationDownloadItem } from './confirmation-files';

/**
 * Months count from 0, so this is 5 January, 20240105093015 in the names.
 */
const now = new Date(2024, 0, 5, 9, 30, 15);
const fund = { stkcode: '000001', stkname: '稳健/收益', file_path: 'p' };
/**
 * It carries both codes, and the name must take 000002, the fund converted into; its * becomes a
 * full-width ＊.
 */
const conversion = { ...fund, bsflag: bsFlagConst.JJZH, exchangecode: '000002', exchangename_s: '甲*乙' };

test.each<[ConfirmationKind, TradeRow, string, string]>([
  ['order', { ...fund, bsflag: bsFlagConst.JJSG }, '', '000001_稳健_收益_基金申购委托确认单_20240105093015.pdf'],
  ['fund', conversion, '', '000002_甲＊乙_基金转换确认单_20240105093015.pdf'],
  [
    'instock',
    { stock_code: '600000', stock_name: '..', file_path: 'p' },
    '认购确认',
    '600000_.._认购成交确认单_20240105093015.pdf',
  ],
])('names a confirmation of kind %s after what it is about', (kind, row, business, name) => {
  const item = toConfirmationDownloadItem(row, kind, business);
  expect(item.path).toBe('p');
  expect(confirmationName({ item, kind }, now)).toBe(name);
});
