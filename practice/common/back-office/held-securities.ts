/*
 * Every view here starts from holdingsOf, which walks the exchange's accounts and passes over
 * empty holdings and those with a schemeid. The screen counts holdings per security, while
 * heldLines spells out one security account by account. Nothing is stored, so each call reflects
 * the accounts as they are then.
 */
import type { TradeRow } from '../../../base/core/common/trade/row';
import type { Exchange } from '../exchange/exchange';
import type { Screen } from './screens';

/** Answers what the firm's accounts have of a security. */
export const HELD_CALCULATION = 2_808_101;

function* holdingsOf(exchange: Exchange) {
  for (const { project, holdings } of exchange.accounts.values()) {
    // what a scheme has is part of it
    for (const holding of holdings.values()) if (!holding.schemeid && holding.stkholdqty) yield { project, holding };
  }
}

/** What the firm's accounts hold, and who has how much of it. */
export const heldSecurities = (exchange: Exchange): Screen => ({
  ...{ menuid: 20_100_000, title: '持仓证券' },
  fields: [
    { name: 'stkcode', caption: '证券代码', isSearched: true },
    { name: 'market', caption: '市场', dictitem: '920114', control: '3', isSearched: true },
    { name: 'stkname', caption: '证券名称', dictitem: '@stock' },
    { name: 'projects', caption: '资产单元数', type: 'I' },
  ],
  popup: { name: 'AOACalculationResult', caption: '计算结果', interfaceId: HELD_CALCULATION },
  read() {
    const rows = new Map<string, TradeRow & { projects: number }>();
    for (const { holding } of holdingsOf(exchange)) {
      const { market, stkcode } = holding;
      // Compared as text: '0' and '1' pass, '2' doesn't, and neither would '10'. heldLines has no
      // such limit.
      if (market > '1') continue;
      const row = rows.get(`${market}${stkcode}`) ?? { market, stkcode, projects: 0 };
      // The market is part of the key, so the same code in two markets gets two rows. A second
      // holding of one pair replaces its row with a copy whose projects is 2.
      rows.set(`${market}${stkcode}`, { ...row, projects: row.projects + 1 });
    }
    return [...rows.values()];
  },
});

export function heldLines(exchange: Exchange, stkcode: string, market: string): string[] {
  const held = [...holdingsOf(exchange)].filter(
    ({ holding }) => holding.stkcode === stkcode && holding.market === market,
  );
  // Holdings of 300 and 200 give 500, which goes first, before a line for each.
  const total = held.reduce((sum, { holding }) => sum + holding.stkholdqty, 0);
  const lines = held.map(
    ({ project, holding }) => `${project.projectid} ${project.projectname}：${holding.stkholdqty}`,
  );
  return held.length ? [`合计：${total}`, ...lines] : ['没有资产单元持有该证券'];
}
