import { QuoteResult as R } from '@ob/quotes';

// What users are told when a quote server refuses.

const blocked = (what: string) =>
  `尊敬的客户，您的${what}已冻结，限制使用交易功能。如有疑问请致电${phone}或您的开户营业部咨询。`;

let phone = '客服热线';

/** The firm's customer service. */
export function setServicePhone(number: string): void {
  phone = number;
}

const texts: Readonly<Record<number, string | (() => string)>> = {
  [R.RET_TIMEOUT]: '超时',
  [R.RET_SNOWERR]: '服务器繁忙',
  [R.RET_NETERR]: '网络错误',
  [R.RET_SYSBUSYERR]: '服务器繁忙',
  [R.RET_DSTCMDERR]: '请求错误',
  [R.RET_OPSTATUS]: '服务器错误',
  [R.RET_NOLOGIN]: '未登录',
  [R.RET_PARAERR]: '请求错误',
  [R.RET_SESSIONERR]: '登录异常',
  [R.RET_NOSESSION]: '未登录',
  [R.RET_AESENCERR]: '请求错误',
  [R.RET_CTRL_LIMIT]: '系统检测到您的操作频率异常，本次请求失败',
  [R.RET_CTRL_BLACK_WHITE]: () => blocked('账号'),
  [R.RET_DSTSUBCMDERR]: '请求错误',
  [R.RET_CTRL_BLACK_IP]: () => blocked('ip地址'),
  [R.RET_CTRL_BLACK_MAC]: () => blocked('mac地址'),
  [R.RET_ACCESS_TOO_FAST]: '系统识别到您操作频率过快，请30秒后再次操作。',
};

export function resultText(result: number): string {
  const text = texts[result];
  return typeof text === 'function' ? text() : (text ?? `未知错误[${result}]`);
}

const closing = new Set<number>([R.RET_SNOWERR, R.RET_NETERR, R.RET_SYSBUSYERR, R.RET_OPSTATUS]);

/** A server that says so is of no more use: the line is closed, and another one found. */
export function closesConnection(result: number): boolean {
  return closing.has(result);
}
