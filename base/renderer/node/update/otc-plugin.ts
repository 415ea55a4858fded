import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import { isRecord, textOf } from '../../../core/common/trade/row';
import type { HttpClient } from '../../../core/node/http-client';

export interface OtcPluginHost {
  /**
   * ED_TRADE_UPDATE_ADDRESS, else NOVRA_ED_UPDATE_ADDRESS; the simulation has NOVRA_ED_UPDATE_ADDRESS_TEST alone. Each
   * holds addresses with commas between.
   */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly isSimulation: boolean;
  readonly http: Pick<HttpClient, 'get'>;
  readonly clock: Clock;
}

export interface OtcPluginAnswer {
  errcode: number;
  errmsg?: string;
  [more: string]: unknown;
}

const PATH = '/velta/qry/login/getPluginVersionInfo?plug_id=edPlugins';
const PATIENCE = 10_000;

/** Which version of the derivatives plugin there is, from the first of its servers that knows. */
export async function getOtcPluginUpdateInfo(host: OtcPluginHost): Promise<OtcPluginAnswer> {
  const { env, isSimulation } = host;
  if (isSimulation) processLog.info('[当前是仿真包]');
  const { ED_TRADE_UPDATE_ADDRESS: given, NOVRA_ED_UPDATE_ADDRESS: usual } = env;
  const list = isSimulation ? env['NOVRA_ED_UPDATE_ADDRESS_TEST'] : given || usual;
  const addresses = (list ?? '').split(',').flatMap((address) => address.trim() || []);
  if (!addresses.length) return { errcode: -1, errmsg: '未配置插件更新地址' };
  const asked = addresses.map(async (address) => {
    const answer = await ask(host, address);
    if (answer.errcode) throw answer.errmsg;
    return answer;
  });
  return Promise.any(asked).catch(({ errors }: AggregateError) => ({ errcode: -1, errmsg: errors.join('。') }));
}

async function ask({ http, clock }: OtcPluginHost, address: string): Promise<OtcPluginAnswer> {
  const url = address + PATH;
  processLog.info(`[getOtcPluginUpdateInfo] PluginVersionUrl:${url}`);
  const failed = (why: unknown) => `插件更新信息获取失败，接口域名：${address}，失败原因：${why}`;
  try {
    const asked = http.get(url, undefined, { 'content-type': 'application/json;charset=utf-8' });
    const late = (): unknown => ({ errorCode: '-1', errorMsg: '请求超时' });
    const told = asked.then(({ data }) => data);
    const data = await raceTimeout(told, PATIENCE, late, clock);
    const answer = isRecord(data) ? data : { errorCode: '-1', errorMsg: '应答无法识别' };
    const errcode = Number(answer['errorCode'] ?? 0);
    if (errcode) return { ...answer, errcode, errmsg: failed(textOf(answer['errorMsg'])) };
    processLog.info('[getOtcPluginUpdateInfo]', address, answer);
    return { ...answer, errcode };
  } catch (error) {
    return { errcode: -1, errmsg: failed(error instanceof Error ? error.message : error) };
  }
}
