import { processLog } from '../../core/common/process-log';
import { SYS_PARAMS, type SysParam } from '../../core/common/vocabulary/sys-params';

export interface WebTerminalHost {
  readonly env: Readonly<Record<string, string | undefined>>;
  sysParam(id: SysParam): string | undefined;
  /** Of who may trade now, if anybody. */
  tradeLoginId(): string | number | undefined;
}

/**
 * Where the pages of the firm's web terminal are. Machines name another one with NOVRA_OB_WEB_URL; without that and the
 * firm's parameter there is none.
 */
export class WebTerminal {
  constructor(private readonly host: WebTerminalHost) {}

  /** Ends with "/"; '' when there is none. */
  baseUrl(): string {
    const { env } = this.host;
    const [version = ''] = /\d+\.\d+\.\d+/.exec(env['CONTENT_VERSION'] ?? '') ?? [];
    const asked = this.configured().trim().replaceAll('$VERSION', version);
    const { origin, pathname } = URL.canParse(asked) ? new URL(asked) : { origin: '', pathname: asked };
    const address = origin + pathname;
    const base = !address || address.endsWith('/') ? address : `${address}/`;
    processLog.info('[prefetch iframe adress]', base);
    return base;
  }

  /** Tells a page who comes: '' while nobody may trade. */
  query(page = ''): string {
    const { env, sysParam, tradeLoginId } = this.host;
    const {
      GET_TRADE_URL,
      NOVRA_TRADE_ACCOUNT,
      NOVRA_OB_WEB_URL = '',
      CONTENT_VERSION,
      NOVRA_FILE_SERVICE_URL_HTTPS,
    } = env;
    const uid = tradeLoginId();
    if (!(GET_TRADE_URL ?? NOVRA_TRADE_ACCOUNT ?? uid)) return '';
    const isSilent =
      this.configured().includes('nosensor=1') || Number(sysParam(SYS_PARAMS.IS_WEB_SENSOR_DISABLE)) === 1;
    const fields = [
      ['nosensor', isSilent && '1'],
      ['GET_TRADE_URL', GET_TRADE_URL],
      ['NOVRA_TRADE_ACCOUNT', NOVRA_TRADE_ACCOUNT || uid],
      ['ver', CONTENT_VERSION],
      ['NOVRA_FILE_SERVICE_URL_HTTPS', page === 'ManagementCenter' && NOVRA_FILE_SERVICE_URL_HTTPS],
    ];
    const isLocal = /127\.0\.0\.1|localhost/.test(NOVRA_OB_WEB_URL);
    const given = fields.filter(([, value]) => value).map(([name, value]) => `${name}=${value}`);
    return (isLocal ? '?' : '/?') + given.join('&');
  }

  address(page: string): string {
    return this.baseUrl() + page + this.query(page);
  }

  /** One that is set but empty counts. */
  private configured(): string {
    return this.host.env['NOVRA_OB_WEB_URL'] ?? this.host.sysParam(SYS_PARAMS.FUND_PRODUCTS_IFRAME_SRC) ?? '';
  }
}
