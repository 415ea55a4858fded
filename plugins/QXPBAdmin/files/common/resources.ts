import { TIMED_OUT, type TradeRow, textOf, unsentReason } from '@ob/trade';
import type { LbminField, LbmoutField } from '../../forms/common/definitions';

// Files on the firm's content server: pictures and documents that terminals show.

export interface ResourceAnswer {
  /** "0" when it went well. Some answers say `code` and `message` instead. */
  readonly errorCode?: unknown;
  readonly errorMsg?: unknown;
  readonly code?: unknown;
  readonly message?: unknown;
  readonly data?: unknown;
  /** It never left this machine, and `errmsg` says why. */
  readonly isUnsent?: boolean;
  /** What became of it on the way there, when the content server itself says nothing. */
  readonly errcode?: unknown;
  readonly errmsg?: string;
}

const faultOfWay = (answer: ResourceAnswer | undefined): string =>
  answer?.errcode === TIMED_OUT ? '' : textOf(answer?.errmsg);

/** Why there is no answer, or ''. */
export function resourceFault(answer: ResourceAnswer | undefined): string {
  const { errorCode, errorMsg, code, message } = answer ?? {};
  if (answer?.isUnsent) return unsentReason(answer.errmsg) || '请求未发送';
  const isDone = errorCode === undefined ? textOf(code) === '0' : textOf(errorCode) === '0';
  return isDone ? '' : textOf(errorMsg) || textOf(message) || faultOfWay(answer) || '内容服务没有应答';
}

/** The same of a change: what was never answered may have been done. */
export function changed(answer: ResourceAnswer | undefined): { errcode: number; fault: string } {
  const isAnswered = answer?.errorCode !== undefined || answer?.code !== undefined || answer?.isUnsent;
  if (!isAnswered) {
    const fault = `${faultOfWay(answer) || '没有收到应答'}，结果未知：请先查询核对，再决定是否重试`;
    return { errcode: TIMED_OUT, fault };
  }
  const fault = resourceFault(answer);
  return { errcode: Number(Boolean(fault)), fault };
}

export interface ResourceState {
  readonly status: 'loading' | 'failed' | 'finished';
  readonly errmsg: string;
  readonly data: readonly TradeRow[];
}

type Ask = (params: TradeRow) => Promise<ResourceAnswer | undefined>;

/** All that was asked for: when one page doesn't hold it, the same is asked once more, on one page that does. */
export async function resourcesOf(ask: Ask, params: TradeRow): Promise<ResourceState> {
  const failed = (errmsg: string): ResourceState => ({ status: 'failed', errmsg, data: [] });
  const first = await ask(params);
  let fault = resourceFault(first);
  if (fault) return failed(fault);
  let page = pageOf(first);
  if (page.rows.length && page.rows.length < page.total) {
    const whole = await ask({ ...params, current_page: 1, page_size: page.total });
    fault = resourceFault(whole);
    if (fault) return failed(fault);
    page = pageOf(whole);
  }
  const data = page.rows.map((row) => ({ ...row, kid: textOf(row['id']) }));
  return { status: 'finished', errmsg: data.length ? '' : '数据为空', data };
}

function pageOf(answer: ResourceAnswer | undefined) {
  const { data_list, total } = Object(answer?.data) as { data_list?: readonly TradeRow[]; total?: unknown };
  return { rows: data_list ?? [], total: Number(total) || 0 };
}

export const fileColumns: readonly LbmoutField[] = [
  { fieldname: 'date', displayname: '上传时间', displaywidth: 16 },
  { fieldname: 'filename', displayname: '文件名称', displaywidth: 22 },
  { fieldname: 'filealias', displayname: '文件别名', displaywidth: 16 },
  { fieldname: 'username', displayname: '上传人' },
  { fieldname: 'status', displayname: '状态', dictitem: '0|停用;1|启用' },
  { fieldname: 'orgid', displayname: '机构' },
  { fieldname: 'uri', displayname: '文件地址', displaywidth: 40 },
  { fieldname: 'remark', displayname: '备注', displaywidth: 30 },
];

/** The firm sends times as numbers: before ten o'clock they have five digits. */
export function uploadedAt({ uploaddate, uploadtime }: TradeRow): string {
  const [date, time] = [textOf(uploaddate), textOf(uploadtime).padStart(6, '0')];
  if (!/^\d{8}$/.test(date)) return '';
  return `${date.replace(/(\d{4})(\d\d)(\d\d)/, '$1/$2/$3')} ${time.replace(/(\d\d)(\d\d)(\d\d)/, '$1:$2:$3')}`;
}

/** Asked with each search; what was typed as a name isn't kept. */
export const fileQuery: TradeRow = { name: '', status: '', current_page: 1, page_size: 100 };

const required = { allownull: '0' };

/** One thing that terminals show, and its picture. */
export const materialFields = (files: readonly TradeRow[]): LbminField[] =>
  [
    { paramname: 'org_types', caption: '机构类型', ctrltype: '5', dictitem: '70033', ...required },
    { paramname: 'labelid', caption: '业务标签', ctrltype: '3', dictitem: '70034', ...required },
    { paramname: 'content', caption: '内容说明', ctrltype: '0', datalen: 200, ...required },
    {
      ...{ paramname: 'id', caption: '内容素材', ctrltype: '3', placeholder: '文件别名/文件名称', ...required },
      getSelectOptions: () =>
        files.map(({ id, filealias, filename, uri }) => ({
          ...{ value: textOf(id), label: `${textOf(filealias) || '-'}/${textOf(filename)}`, title: textOf(uri) },
        })),
    },
    { paramname: 'jump_link', caption: '跳转链接', ctrltype: '0', datalen: 500 },
    { paramname: 'remark', caption: '备注', ctrltype: '0', datalen: 200, ...required },
  ].map((field, at) => ({ paramtype: 'S', ...field, beginrow: Math.floor(at / 2), begincol: at % 2 }));

export const materialColumns: readonly LbmoutField[] = [
  { fieldname: 'content', displayname: '内容说明', displaywidth: 30 },
  { fieldname: 'labelid', displayname: '业务标签', dictitem: '70034' },
  { fieldname: 'org_types', displayname: '机构类型', dictitem: '70033', displaywidth: 16 },
  { fieldname: 'filename', displayname: '内容素材', displaywidth: 16 },
  { fieldname: 'jump_link', displayname: '跳转链接', displaywidth: 24 },
  { fieldname: 'remark', displayname: '备注', displaywidth: 20 },
  // by which one is taken away
  { fieldname: 'id', displayname: '编号', visible: '0' },
];
