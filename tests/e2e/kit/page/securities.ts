/*
 * Searches a made-up list of some 100,000 securities, with the product's own index.
 */
import { SecuritySearch } from '../../../../base/backend/common/base-info/search';

const known = [
  { stkcode: '600519', market: '1', name: '瑞兰酒业', spellid: 'RLJY' },
  { stkcode: '600276', market: '1', name: '南屿医药', spellid: 'NYYY' },
  { stkcode: '000001', market: '0', name: '平川银行', spellid: 'PCYH' },
  { stkcode: '000001', market: '1', name: '综合指数', spellid: 'ZHZS' },
];
const others = Array.from({ length: 100_000 }, (_, at) => {
  const stkcode = String(100_000 + at * 7);
  return { stkcode, market: at % 2 ? '0' : '1', name: `证券${stkcode}`, spellid: `ZQ${stkcode}` };
});
/**
 * Drops made-up codes that a known one has: number 71468 gives 100000 + 71468 * 7 = 600276, which
 * would be found twice.
 */
const index = new SecuritySearch([
  ...known,
  ...others.filter(({ stkcode }) => known.every((one) => one.stkcode !== stkcode)),
]);

/** Like the terminal's own. */
export const searchStocks = (text: string) => index.find(text, { limit: 50 });
