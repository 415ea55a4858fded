/*
 * Checks a product sheet's way to the platform and back, and how the platform's nested answers are
 * read.
 */
import { expect, test } from 'vitest';
import {
  featuredKinds,
  missingIn,
  platformAnswer,
  recordsOfUpload,
  rowsOfSheet,
  uploadBody,
} from './featured-products';

const kind = featuredKinds[0]!;

test('a sheet goes up as it is read, and says which row lacks its name', () => {
  // Captions become field names, blanks around a value go, and '000123' keeps its zeros because it
  // stays text. The row at index 2 is reported as the third.
  const rows = rowsOfSheet(kind, [{ 系列简称: ' 稳健 ', 产品代码: '000123' }, { 系列简称: '进取' }, { 产品代码: '7' }]);
  expect(missingIn(kind, rows)).toBe('第3行的系列简称不能为空！请修改后重新上传');
  const sent = uploadBody(kind, '一月.xlsx', rows.slice(0, 1))['UPLOAD_FILE_DATA'];
  // what was uploaded comes back as it was
  expect(recordsOfUpload(JSON.stringify(sent))).toEqual([
    expect.objectContaining({ PRIVATE_SERIES_NAME_SIMPLE: '稳健', PRIVATE_FUND_CODE: '000123' }),
  ]);
});

// isUnknown stands where the change may have been made all the same; a stated error or an unsent
// request goes without it.
test.each([
  [{ data: { data: '{"data":[1]}' } }, { data: [1], fault: '' }],
  [{ data: '{"errorCode":"0"}' }, { data: undefined, fault: '' }],
  [{ data: '{}' }, { data: undefined, fault: '服务平台的应答没有内容', isUnknown: true }],
  [{ data: '{"errorMsg":"格式有误"}' }, { data: undefined, fault: '格式有误' }],
  [{ data: '<html>' }, { data: undefined, fault: '服务平台的应答无法解析', isUnknown: true }],
  [
    { errcode: -1, errmsg: '超时' },
    { data: undefined, fault: '超时', isUnknown: true },
  ],
  [
    { errcode: -1, errmsg: '网络未连接', isUnsent: true },
    { data: undefined, fault: '网络未连接' },
  ],
  [undefined, { data: undefined, fault: '服务平台没有应答', isUnknown: true }],
])('of %j the platform says %j', (answer, said) => {
  expect(platformAnswer(answer)).toEqual(said);
});

// 'x' can't be parsed, '[]' has neither keys nor rows, and the third has keys alone.
test.each(['', '[]', '{"keys":["A"]}', 'x'])('an upload that comes as %j makes no file', (text) => {
  expect(recordsOfUpload(text)).toBeUndefined();
});
