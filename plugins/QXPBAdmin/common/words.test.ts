import { expect, test } from 'vitest';
import { convertNumMoneyToChinese } from './money-in-words';
import { getBusidate, getSysVarValue, type SystemValues } from './system-values';

test.each([
  ['1001', '壹仟零壹元整'],
  ['105000', '壹拾万零伍仟元整'],
  ['100000000', '壹亿元整'],
  ['100010000', '壹亿零壹万元整'],
  ['12.5', '壹拾贰元伍角'],
  ['0.05', '伍分'],
  ['0.123456', '壹角贰分叁毫肆厘'],
  ['-3', '负 叁元整'],
  ['12.00', '壹拾贰元整'],
  ['0', '零元整'],
  ['1,000', '1,000'],
  ['-999999999999999.9', ''],
])('%s yuan are said as %s', (amount, words) => {
  expect(convertNumMoneyToChinese(amount)).toBe(words);
});

const values = (time: string): SystemValues => ({
  ...{ sysid: () => 7, appName: () => 'Ombrel', user: () => ({ uid: 80012, uname: '高明月' }) },
  // The userid is text while uid is the number 80012: the lookup compares both as numbers.
  users: () => [{ userid: '80012', orgid: '1001', orgname: '上海机构业务部' }],
  ...{ businessDate: () => '20260105', physicalDate: () => '20260105', isTradeDay: () => true },
  ...{ nextTradeDay: () => '20260106', lastTradeDay: () => '20260102', serverTime: () => time, localTime: () => time },
});

test('before trading begins people still work on the day before', () => {
  // 092959 is still before 093000 and gives the day before; 093000 itself gives today.
  expect(['092959', '093000'].map((time) => getBusidate(values(time)))).toEqual(['20260102', '20260105']);
});

test('texts of the firm stand for what is true today, and others stay as they are', () => {
  const words = ['{@userid}', '@orgname', '{@orderdate}', '{abc}', '@nothing', ''];
  expect(words.map((word) => getSysVarValue(word, values('100000')))).toEqual([
    ...['80012', '上海机构业务部', '20260106', '{abc}', '@nothing', ''],
  ]);
});
