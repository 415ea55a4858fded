import type { Clock } from '../../../core/common/clock';
import { formatDate } from '../../../core/common/date';
import { formatMoneyDefault, formatPercent, formatQty } from '../../../core/common/format';
import { isAgreedAtRate, isRepoTrade } from '../../../core/common/trade/flags';
import { getBsflagName } from '../../../core/common/trade/record-display';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../core/common/trade/row';
import { stkType_const } from '../../../core/common/vocabulary/codes';
import { PB_MSG } from '../../../core/common/vocabulary/function-ids';
import { bsFlagConst } from '../../../core/common/vocabulary/trade-types';
import { newMessageId } from '../envelope';
import type { Securities } from './securities';
import type { TopicMessage } from './topic-rows';

// Notices for the user: those that the terminal makes itself, and the texts of those that the firm sends.

const NUMBERLESS = -1;

export function makeNotice(clock: Clock, kind: string, msubtype: unknown, rows: unknown, mid?: unknown): TopicMessage {
  const data = (Array.isArray(rows) ? rows : [rows]).filter(isRecord);
  return {
    topic: `notice.${kind}`,
    subid: 1,
    mtype: '1',
    mtime: formatDate('yyyyMMddhhmmss', new Date(clock.now())),
    msubtype: textOf(msubtype),
    mid: typeof mid === 'number' || typeof mid === 'string' ? mid : NUMBERLESS,
    // without a key of its own the next one would take its place
    data: data.map((row) => ({ ...row, kid: row['kid'] || newMessageId() })),
  };
}

/** When and from where the user logged in before, if the login answer tells. */
export function lastLoginNotice(clock: Clock, loginInfo: unknown): TopicMessage | undefined {
  const last = isRecord(loginInfo) ? loginInfo['lastloginfo'] : undefined;
  if (!isRecord(last)) return undefined;
  const time = textOf(last['lasttime']).padStart(6, '0');
  const at = `${last['lastdate']} ${time.slice(0, 2)}:${time.slice(2, 4)}:${time.slice(4, 6)}`;
  const { LOGIN_INFO } = PB_MSG.NOTICE_SUB_TYPE;
  const record = {
    NOTICE_DATE: formatDate('yyyyMMddhhmmss', new Date(clock.now())),
    NOTICESUBTYPE: LOGIN_INFO,
    title: '上次登录信息',
    notice_remark: `上次登录时间:[${at}].上次登录IP地址:[${last['lastip']}].上次登录MAC地址:[${last['lastmac']}]`,
  };
  return makeNotice(clock, 'tips', LOGIN_INFO, record);
}

/** Fills in what the notice centre shows. */
export function completeNotice(message: TopicMessage, securities: Securities): void {
  for (const row of message.data) {
    row['NOTICE_ISREAD'] = false;
    // it is kept among all notices, too
    row['topic'] ||= message.topic;
    row['NOTICE_DATE'] = message.mtime;
    if (message.msubtype) row['NOTICESUBTYPE'] = message.msubtype;
    if (row['stkcode']) row['stkname'] = securities.nameOf(row);
    row['notice_remark'] ||= remarkOf(row, securities);
  }
}

/** Options on shares are quoted with four decimals. */
const optionTypes = new Set<unknown>([stkType_const.ggrgoqq, stkType_const.ggrguqq]);

/**
 * What it is about, which way, how many and at what price. A text that says so itself stays as it is; a reason alone, such
 * as that of a refused order, would leave open which one it was.
 */
function remarkOf(row: TradeRow, securities: Securities): string {
  const reason = textOf(row['remark']);
  const about = securities.basketNameOf(row) || textOf(row['stkname']);
  const names = [about, textOf(row['stkcode'])].filter(Boolean);
  if (reason && (!names.length || names.some((name) => reason.includes(name)))) return reason;
  const quantity = numberOf(row['instrqty']);
  const price = numberOf(row['instrprice']);
  const parts = [
    row['title'],
    about,
    row['bsname'] || (row['bsflag'] && getBsflagName(row, 'instr')),
    quantity &&
      (quantity === numberOf(row['instramt']) || row['bsflag'] === bsFlagConst.XJHK
        ? `金额:${formatMoneyDefault(quantity)}`
        : `数量:${formatQty(quantity)}`),
    price && priceText(row, price, securities),
    reason,
  ];
  return [...new Set(parts.filter(Boolean))].join(' ');
}

/** What is lent and borrowed has a rate for its price. */
function priceText(row: TradeRow, price: number, securities: Securities): string {
  const flag = textOf(row['bsflag']);
  if (isAgreedAtRate(flag, textOf(row['market']))) return `利率:${formatPercent(price, 3)}`;
  if (isRepoTrade(flag)) return `利率:${formatMoneyDefault(price, 3)}%`;
  return `价格:${formatMoneyDefault(price, optionTypes.has(securities.stockType(row)) ? 4 : 3)}`;
}
