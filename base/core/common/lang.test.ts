import { afterEach, expect, test } from 'vitest';
import { LangUtil, lang } from './lang';
import { PBDicts } from './vocabulary/pbdicts';

const { Lang, use } = LangUtil;

afterEach(() => use('zh-cn'));

test('keys, fields and texts with places have their words, and anything else is its own', () => {
  expect([Lang('Save'), Lang(PBDicts.FN_STKCODE), Lang('下单确认'), Lang('toString')]).toEqual([
    '确定',
    '证券代码',
    '下单确认',
    'toString',
  ]);
  expect(Lang('IPO_PAY_AMOUNT_TIPS', '稳健一号', '主账户', '1,000.00')).toBe(
    '稳健一号（主账户）新股中签，应缴款1,000.00元',
  );
});

test('a page speaks one language', () => {
  use('zh-hk');
  expect(Lang('ORDER_STATUS_DISCARD')).toBe('廢單');
  use('en-us');
  expect(Lang('Save')).toBe('Save');
  expect(lang(() => ({ Save: 'Speichern' }), 'de')('Save')).toBe('Speichern');
});
