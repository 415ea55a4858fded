import { numberOf, type TradeRow, textOf } from '@ob/trade';

/**
 * The address of a fund's report behind the firm's web host, or '' when the firm has none. `product` and `trade` are what
 * the firm's research and its fund trade say of the fund.
 */
export function deepReportAddress(
  template: string,
  webHost: string,
  code: string,
  product: TradeRow = {},
  trade: TradeRow = {},
): string {
  if (!template || !webHost) return '';
  const rated = numberOf(product['prodStatus']) ? product : trade;
  const values = {
    '{code}': code,
    '{prodstatus}': numberOf(rated['prodstatus']) || numberOf(rated['prodStatus']) || '',
    '{datastatus}': product['dataStatus'],
    '{oncounter}': trade['onCounter'],
    '{qxselling}': trade['qxSelling'] ?? product['qxSelling'],
  };
  const filled = Object.entries(values).reduce(
    (text, [name, value]) => text.replace(name, () => textOf(value)),
    template,
  );
  const [before, ...relay] = filled.split('RelayState=');
  // it goes through two services, and each reads it once
  const target = [before, ...relay.map((part) => encodeURIComponent(encodeURIComponent(part)))].join('RelayState=');
  return `${webHost}FundProducts/#/host?target=${encodeURIComponent(target)}`;
}

/** What a change of the window's address asks for: a fund's code and what its report is called. */
export function reportIn({ tag, value, fund_name }: TradeRow): { code: string; title: string } | undefined {
  const [code = ''] = textOf(value).split('.');
  if (tag !== '基金' || !/^\w+$/.test(code)) return undefined;
  return { code, title: `${fund_name ? textOf(fund_name) : '--'} ${code} 深度报告` };
}
