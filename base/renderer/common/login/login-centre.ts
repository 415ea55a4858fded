/*
 * Asks the hosts one after another where an account lives, until one gives an answer with an
 * errorCode. The text of that answer is parsed and read into a centre, a question for the user or
 * a fault. A host that is late, fails or sends something unreadable is passed over, and when none
 * is left the outcome is a fault marked as unreachable.
 */
import { ClientIdLoginStation, type LoginStationQuery } from '../../../backend/common/login-answer';
import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import { isRecord, textOf } from '../../../core/common/trade/row';
import type { CenterName } from '../../../core/common/vocabulary/enums';
import type { LoginServices } from './login-services';
import { texts } from './storage';

// In which of the firm's centres an account with 12 digits lives. The login centre knows, and answers at every site.

const patience = 10_000;
const log = '[login][客户登录站点查询]';

export type CentreAnswer =
  | { centre: CenterName }
  /** The account lives in both: the user chooses. */
  | { choice: CentreQuestion }
  /** `isUnreachable`: nobody answered, so the user may need help. */
  | { fault: string; isUnreachable: boolean };

/**
 * The values are fixed while the labels may come from the answer, so whoever shows this must hand
 * back the value.
 */
export interface CentreQuestion {
  title: string;
  text: string;
  options: { value: CenterName; label: string }[];
}

export interface CentreHost {
  services: Pick<LoginServices, 'askLoginCentre'>;
  clock: Clock;
  newId(): string;
}

/**
 * The order of `hosts` is the order of asking, and each is waited for before the next. With no
 * hosts the loop is skipped and the first failure text is returned.
 */
export async function findCentre(
  host: CentreHost,
  hosts: readonly { host: string; center: 1 | 2 }[],
  account: { custid: string; pwd: string },
): Promise<CentreAnswer> {
  let failure = '登录失败，所有接入点查询登录中心失败';
  for (const [index, { host: address, center }] of hosts.entries()) {
    const msgid = host.newId();
    const isLast = index === hosts.length - 1;
    processLog.info(`${log} ${address},msgid:${msgid}`);
    try {
      const text = await ask(host, address, msgid, { ...account, center });
      const answer = parse(text);
      // Any errorCode ends the search, even one that refuses the login: another host is asked only
      // when there is none.
      const isAnswered = textOf(answer['errorCode']) !== '';
      const outcome = isAnswered ? '查询完毕返回结果' : isLast ? '所有接入点查询登录中心报错' : '继续查询';
      processLog.info(`${log} 接口返回:`, text, outcome);
      if (isAnswered) return read(answer);
    } catch (error) {
      processLog.error(`${log} ${address}, 接口报错:`, error);
      // Only the last host decides the wording: if the first throws and the last is merely late,
      // the text stays as it was set above.
      if (isLast) failure = '登录失败，所有接入点查询登录中心报错';
    }
  }
  return { fault: failure, isUnreachable: true };
}

async function ask(host: CentreHost, address: string, msgid: string, query: LoginStationQuery): Promise<string> {
  // Has no errorCode, so a late host looks like one that said nothing useful and the loop goes on.
  // This errorMsg gets into the log, not to the user.
  const late = () => ({ text: '{"errorMsg":"查询登录站点信息超时，请重试"}' });
  const answer = host.services.askLoginCentre.query({ host: address, msgid, query });
  return (await raceTimeout(answer, patience, late, host.clock)).text;
}

function parse(text: string): Record<string, unknown> {
  try {
    const answer: unknown = JSON.parse(text);
    // Valid JSON may still be a list, a number or null; these become an empty record, as broken
    // text does.
    return isRecord(answer) ? answer : {};
  } catch {
    return {};
  }
}

function read(answer: Record<string, unknown>): CentreAnswer {
  const code = textOf(answer['errorCode']);
  // These codes end the login with the server's own message. '-1' alone is also marked
  // unreachable, though a host did answer.
  if (['280300601', '280300602', '-1'].includes(code)) {
    return { fault: textOf(answer['errorMsg']), isUnreachable: code === '-1' };
  }
  // Any other code but '0' drops the data, so station is empty and the account goes to the north:
  // "7" gives northCentre.
  const data = code === '0' && isRecord(answer['data']) ? answer['data'] : {};
  const station = textOf(data['station']);
  if (station === ClientIdLoginStation.select || station === ClientIdLoginStation.selectAtp) {
    return { choice: question(station === ClientIdLoginStation.selectAtp, texts(data['tips'])) };
  }
  // The north is what remains for a station that is unknown or absent, such as 'moon'.
  return { centre: station === ClientIdLoginStation.southCentre ? 'southCentre' : 'northCentre' };
}

/**
 * Tips are taken by position, north first. With a single tip the north gets it and the south keeps
 * '深圳分区'. `isAtp` changes the wording, not the values.
 */
function question(isAtp: boolean, [north = '上海分区', south = '深圳分区']: string[]): CentreQuestion {
  return {
    title: isAtp ? 'ATP账户分区设置' : '设置',
    text: isAtp
      ? 'ATP账户存在以下不同分区，请选择对应的分区进行登录'
      : '您的账户存在多个注册站点，请选择对应的站点进行登录',
    options: [
      { value: 'northCentre', label: north },
      { value: 'southCentre', label: south },
    ],
  };
}
