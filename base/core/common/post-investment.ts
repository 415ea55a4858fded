import { processLog } from './process-log';
import { PB_MENU } from './vocabulary/menus';
import { SYS_PARAMS } from './vocabulary/sys-params';

// The web page that explains a fund's performance. It stands behind the firm's login proxy, which knows the user.

export type SysParam = (id: number) => string | undefined;

const ANALYSED = '8';

export function needShowAnalysisEntry(
  account: Readonly<Record<string, unknown>> | undefined,
  hasMenu: (menuId: number) => boolean,
): boolean {
  const tags = String(account?.['org_operation_tags'] ?? '').split(',');
  return tags.includes(ANALYSED) && hasMenu(PB_MENU.POST_INVESTMENT_ANALSYS);
}

/** The page's address for a customer, or undefined when the firm has none. */
export function postInvestmentUrl(custid: string | number, sysParam: SysParam): string | undefined {
  const page = sysParam(SYS_PARAMS.POST_INVESTMENT_WEB_URL);
  if (!page) {
    processLog.info('[投后绩效]: 没有获取到投后绩效的url');
    return undefined;
  }
  const target = encodeURIComponent(page.replaceAll('{custid}', encodeURIComponent(custid)));
  const client = sysParam(SYS_PARAMS.TONG_LINK_CLIENT_ID) ?? '';
  return `${sysParam(SYS_PARAMS.WEB_HOST) ?? ''}LoginProxy?target_client_id=${client}&code=code&target=${target}`;
}

export interface Visitor {
  name: string;
  orgId: string | number;
  orgName: string;
  grade: string | number;
}

/** Tells the page behind a login-proxy address who comes: in its fragment when it has one, else in its query. */
export function withVisitor(proxyUrl: string, visitor: Visitor): string {
  return proxyUrl.replace(/([?&]target=)([^&#]*)/, (_all, key: string, encoded: string) => {
    const target = decodeURIComponent(encoded);
    const fields = {
      name: visitor.name,
      role: 'e',
      orgid: visitor.orgId,
      orgname: visitor.orgName,
      grade: visitor.grade,
    };
    const query = Object.entries(fields).map(([field, value]) => `${field}=${encodeURIComponent(value)}`);
    const [path, fragment] = target.split(/#(.*)/s);
    const asked = (fragment ?? path ?? '').includes('?') ? '&' : '?';
    return key + encodeURIComponent(target + asked + query.join('&'));
  });
}

export interface Navigation {
  openTab(path: string, params: Record<string, unknown>): void;
  notice(options: { type: 'info'; content: string; closable: boolean; duration: number }): void;
}

/** Opens the analysis of a fund in a tab of its own, or says that the user has no right to it. */
export function openPostInvestment(
  tabMenuId: number | undefined,
  analysisMenuId: number | undefined,
  params: { fundname?: string; [name: string]: unknown },
  { openTab, notice }: Navigation,
): void {
  if (!tabMenuId || !analysisMenuId) {
    notice({ type: 'info', content: '暂无菜单权限，请联系客户经理', closable: true, duration: 3000 });
    return;
  }
  openTab(`${tabMenuId}/${analysisMenuId}`, { ...params, title: `${params.fundname ?? ''}-绩效归因分析` });
}
