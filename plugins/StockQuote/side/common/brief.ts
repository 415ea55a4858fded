import type { QuoteRecord, QuoteValue } from '@ob/trade';

export type BriefLine = readonly [name: string, text: string];

const NONE = '--';
const shown = (value: QuoteValue | null | undefined) => (value?.value ? value.display : NONE);

/** What there is to know of a security besides its price. Indices and sectors have members instead of shares. */
export function briefOf(quote: QuoteRecord, industry = ''): readonly BriefLine[] {
  const { rfstat } = quote;
  if (rfstat) {
    return [
      ['上涨家数', String(rfstat.rise)],
      ['平盘家数', String(rfstat.draw)],
      ['下跌家数', String(rfstat.fall)],
      ...rfstat.leads.map(({ name, risepercent }): BriefLine => [`领涨 ${name}`, risepercent.display]),
    ];
  }
  return [
    ['所属行业', industry || NONE],
    ['总市值', shown(quote.totalvalue)],
    ['流通市值', shown(quote.sharevalue)],
    ['总股本', shown(quote.total)],
    ['流通股本', shown(quote.share)],
    ['市盈率', shown(quote.pe)],
    ['市净率', shown(quote.pb)],
    ['每股收益', shown(quote.eps)],
    ['每股净资产', shown(quote.nvaps)],
    ['融资融券', quote.credit ? '标的证券' : '非标的'],
    ...(quote.noprofit ? [['是否盈利', '未盈利'] as const] : []),
    ...(quote.weightedVotingRights ? [['同股同权', '否'] as const] : []),
  ];
}
