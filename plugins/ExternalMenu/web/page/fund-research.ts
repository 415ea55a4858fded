/*
 * Turns requests for other pages into tabs of the fund research menus. Messages from pages and
 * fund reports that the router's parameters ask for both end in `hearNavigation`, which hands them
 * to the shared `webTabs`. A report first needs two records of the fund, from which its address is
 * filled in.
 */
import { api, CacheStore, host, PB_MENU, pagesBelow } from '@ob/renderer';
import { isRecord, processLog, SYS_PARAMS, type SysParam, type TradeRow } from '@ob/trade';
import { deepReportAddress, reportIn } from '../common/deep-report';
import { webTabs } from './external-menu-loader';

/** The menus of fund research whose pages open others beside themselves. */
export const researchLevels = () => pagesBelow(host.menus.find(PB_MENU.FUND_RESEARCH));

/** What a page of the firm asks for besides its exports: other pages. */
export function hearNavigation(message: unknown, parent = researchLevels()[0]?.menuid ?? 0): void {
  if (!isRecord(message) || message['topic'] !== 'navigate') return;
  // New tabs take their numbers from the first page below the parent: 71 there gives 711, 712 and
  // so on. A parent without pages lends its own number.
  const [first] = pagesBelow(host.menus.find(parent));
  webTabs.openWebPageTab(message['payload'], { pid: first?.menuid ?? parent }, parent);
}

/** Opens the report of a fund that somebody leads the window to. */
export function fundInvestmentResearchInit(): void {
  const follow = async (params: TradeRow) => {
    const [level] = researchLevels();
    const report = reportIn(params);
    if (!report || !level) return;
    const { code, title } = report;
    // An answer without a record counts as an empty one and the report still opens; a call that
    // rejects ends the attempt, which `open` logs.
    const [product, trade] = await Promise.all([
      recordOf(2001, 2_001_001, { secuCode: code }),
      recordOf(2000, 2_000_028, { tradeCode: code }),
    ]);
    const param = (id: SysParam) => CacheStore.sysParamValue(id) ?? '';
    const url = deepReportAddress(
      param(SYS_PARAMS.ZURU_VIDE_ZEZU_DAV),
      param(SYS_PARAMS.WEB_HOST),
      code,
      product,
      trade,
    );
    // With an empty module the address is taken as it is, and an empty address opens nothing.
    hearNavigation({ topic: 'navigate', payload: { module: '', url, title } }, level.menuid);
  };
  const open = (params: TradeRow) =>
    follow(params).catch((error: unknown) => processLog.error('[fundInvestmentResearchInit]', error));
  host.pluginStore.ownedBy('ExternalMenu').add(host.router.onChange(({ config }) => void open(config.params)));
  // The window may already stand at a place that names a fund, so the current parameters are
  // followed too.
  void open(host.router.current.params);
}

async function recordOf(system_id: number, interface_id: number, params: TradeRow): Promise<TradeRow> {
  const answer = await api.callConnectorAsync({ system_id, interface_id, params });
  const data = isRecord(answer) ? answer['data'] : undefined;
  const record = Array.isArray(data) ? data[0] : data;
  if (isRecord(record)) return record;
  processLog.warn('[fundInvestmentResearchInit] the report opens without', system_id, interface_id, answer);
  return {};
}
