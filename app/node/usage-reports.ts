import type { Clock } from '../../base/core/common/clock';
import { processLog } from '../../base/core/common/process-log';
import { isRecord, textOf } from '../../base/core/common/trade/row';
import type { HttpClient } from '../../base/core/node/http-client';
import { environmentOf } from './crash-reports';

export interface UsageReportsHost {
  /** NOVRA_USAGE_SERVER: where the firm keeps its statistics. Without it nothing leaves. */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly clock: Pick<Clock, 'now'>;
  readonly http: Pick<HttpClient, 'post'>;
}

/** Sends what pages tell of their use to the firm's statistics. */
export class UsageReports {
  constructor(private readonly host: UsageReportsHost) {}

  track(told: unknown): void {
    const { env, clock, http } = this.host;
    const server = env['NOVRA_USAGE_SERVER'];
    if (!server || !isRecord(told)) return;
    const { event, userId, properties } = told;
    const project = environmentOf(env, clock) === 'prod' ? 'ombrel' : 'test';
    const record = { type: 'track', event, distinct_id: textOf(userId), time: clock.now(), project, properties };
    if (env['SHOW_SENSORS_LOG']) processLog.info('[usage]', record);
    const data = Buffer.from(JSON.stringify(record)).toString('base64');
    http
      .post(new URL(`/sa?project=${project}`, server).href, `data=${encodeURIComponent(data)}`)
      .catch((error) => processLog.warn('[usage] not sent:', error));
  }
}
