import { processLog } from '../../core/common/process-log';

/** What is known of a site when one is chosen. */
export interface SiteState {
  readonly name: string;
  readonly isOpen: boolean;
  /** -1 until the servers behind the site have answered on this connection. */
  readonly serverDelay: number;
  readonly attempts: number;
  readonly firstAttempt: number;
  /** The user asked for this one. */
  readonly isManulSelect: boolean;
  /** It took connections lately on which it said nothing. */
  readonly wasSilent: boolean;
}

/** How long a site that the user asked for may keep the others waiting. */
export const PATIENCE = 3000;
const TRIES = 3;

/**
 * The place of the site to use, or undefined when that can't be said yet: no site is used before the servers behind one
 * have answered. The user's own choice comes first, for a while. After it comes the site at `preferred` when the
 * sites' order counts, else the fastest. One that was silent is used when no other answers.
 */
export function chooseSite(sites: readonly SiteState[], now: number, preferred?: number): number | undefined {
  const answering = sites.filter(isAnswering);
  if (!answering.length) return undefined;
  const isOnlyChoice = answering.every((site) => site.wasSilent);
  const isFit = (site: SiteState) => !site.wasSilent || (isOnlyChoice && isAnswering(site));
  const asked = sites.find((site) => site.isManulSelect && isFit(site));
  if (asked) {
    if (asked.isOpen) return found(sites, asked, '[指定优先] 选取登录设置站点');
    const isLate = asked.attempts >= 1 && now - asked.firstAttempt > PATIENCE;
    if (asked.attempts < TRIES && !isLate) return undefined;
    processLog.info('[指定优先] 指定站点不可用，降级为[测速优先]');
  } else if (preferred !== undefined) {
    const site = sites[preferred];
    return site && isAnswering(site) && isFit(site)
      ? found(sites, site, '[按当前站点配置顺序优先] 选取站点')
      : undefined;
  }
  const fastest = answering.filter(isFit).reduce((best, site) => (site.serverDelay < best.serverDelay ? site : best));
  return found(sites, fastest, '[测速优先] 选取最快站点');
}

function isAnswering(site: SiteState): boolean {
  return site.isOpen && site.serverDelay !== -1;
}

function found(sites: readonly SiteState[], site: SiteState, why: string): number {
  processLog.info(why, site.name);
  return sites.indexOf(site);
}
