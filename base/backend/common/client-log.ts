import { formatDate } from '../../core/common/date';
import { redactText } from '../../core/common/log/redact';
import { processLog } from '../../core/common/process-log';
import { isRecord, textOf } from '../../core/common/trade/row';
import { newMessageId } from './envelope';
import type { SessionRecord } from './session-record';

/** A row of the back end's log store. */
export interface ClientLogRow {
  /** One of `DB` in the log's levels. */
  type: string;
  id: string;
  sno: string;
  projectid: number | string;
  info: string;
  diy1?: unknown;
  diy2?: unknown;
  diy3?: unknown;
  diy4?: unknown;
  diy5?: unknown;
}

export interface ClientLogHost {
  readonly user: SessionRecord;
  /** By the server's clock. */
  readonly now: number;
  readonly secondsRunning: number;
  readonly contentVersion: string;
}

const keys = ['type', 'id', 'sno', 'projectid', 'info', 'diy1', 'diy2', 'diy3', 'diy4', 'diy5'] as const;
const needed = keys.slice(0, 5);
const LONGEST_ERROR = 4000;

/** The parameters that write rows, or an error's text, into the back end's log store. Undefined when nothing is left. */
export function clientLogParams(rows: string | readonly unknown[], type: string | undefined, host: ClientLogHost) {
  const { PB_GPARAMS, PB_USERINFO } = host.user;
  const given = typeof rows === 'string' ? [errorRow(rows, type, host)] : rows;
  const standard = {
    ...{ type: type ?? '', id: '', sno: '', projectid: 0, info: '', diy1: '', diy2: '', diy3: '', diy4: '' },
    diy5: [PB_GPARAMS.g_userid, PB_USERINFO.ip, `runtime:${host.secondsRunning}`, host.contentVersion].join('_'),
  };
  const accepted = given.filter((row) => {
    const isWhole = isRecord(row) && needed.every((key) => textOf(row[key]).trim());
    if (!isWhole) processLog.error('OBLogUtil.writeLogBatch 写Ombrel日志流水出错, 日志参数[', row, ']格式错误');
    return isWhole;
  });
  if (!accepted.length) return undefined;
  const values = accepted.map((row) => {
    const whole: Record<string, unknown> = { ...standard, ...Object(row) };
    return keys.map((key) => (typeof whole[key] === 'string' ? redactText(whole[key]) : whole[key]));
  });
  return { parampack: { keys: [...keys], rows: values }, utf2gbk: 'info,diy1,diy2,diy3,diy4,diy5' };
}

function errorRow(text: string, type: string | undefined, { user, now }: ClientLogHost): ClientLogRow {
  processLog.info('[OBLogUtil.writeErrorLogToDB]', text);
  return {
    type: type ?? '-1',
    id: user.PB_GPARAMS.g_sessionid || newMessageId(),
    projectid: 0,
    sno: formatDate('yyyyMMddhhmmssS', now),
    info: redactText(text).slice(0, LONGEST_ERROR),
    diy1: user.PB_GPARAMS.g_userid,
  };
}
