import { PB_LBM, type TradeRow, textOf, unsentReason } from '@ob/trade';

// Lists of products that the firm's service platform shows to clients. Each comes whole, from a sheet.

export interface FeaturedKind {
  readonly id: string;
  readonly title: string;
  /** As the platform calls what is uploaded. */
  readonly type: string;
  readonly list: number;
  readonly rowId: string;
  readonly grid: string;
  readonly template: string;
  readonly required: string;
  /** Captions of the sheet's columns by field, in the order of the file. */
  readonly columns: Readonly<Record<string, string>>;
}

const { QUERY_FEATURED_PRODUCT_PRIVATE_FUND, QUERY_FEATURED_PRODUCT_PRIVATE_SERIES } = PB_LBM;
const { QUERY_FEATURED_PRODUCT_PRINCIPAL_GUARANTEED } = PB_LBM;

export const featuredKinds: readonly FeaturedKind[] = [
  {
    ...{ id: 'privateFund', title: '私募固收精选', type: 'PRIVATE_FIXED_INCOME_SELECTION' },
    ...{ list: QUERY_FEATURED_PRODUCT_PRIVATE_FUND, rowId: 'PRIVATE_FUND_ID', grid: 'PrivateFundGrid' },
    ...{ template: '私募固收精选模板', required: 'PRIVATE_SERIES_NAME_SIMPLE' },
    columns: {
      ...{ PRIVATE_SERIES_NAME_SIMPLE: '系列简称', PRIVATE_FUND_NAME: '产品名称', PRIVATE_FUND_CODE: '产品代码' },
      ...{ PRIVATE_FUND_MANAGER: '管理人', PRIVATE_FUND_RISK: '风险等级', PRIVATE_FUND_REMARK: '备注' },
    },
  },
  {
    ...{ id: 'privateFundSeries', title: '私募固收系列', type: 'PRIVATE_FIXED_INCOME_SERIES' },
    ...{ list: QUERY_FEATURED_PRODUCT_PRIVATE_SERIES, rowId: 'PRIVATE_SERIES_ID', grid: 'PrivateFundSeriesGrid' },
    ...{ template: '私募固收系列模板', required: 'PRIVATE_SERIES_POSITION' },
    columns: {
      ...{ PRIVATE_SERIES_POSITION: '展示位置', PRIVATE_SERIES_NAME: '系列名称' },
      ...{ PRIVATE_SERIES_NAME_SIMPLE: '系列简称', PRIVATE_SERIES_DESCRIPTION: '系列说明' },
    },
  },
  {
    ...{ id: 'principalGuaranteed', title: '保本型收益凭证', type: 'PRINCINPAL_GUARANTEED_VOUCHER' },
    ...{ list: QUERY_FEATURED_PRODUCT_PRINCIPAL_GUARANTEED, rowId: 'BENEFIT_ID', grid: 'PrincipalGuaranteedGrid' },
    ...{ template: '保本型收益凭证模板', required: 'BENEFIT_SERIES_NAME_SIMPLE' },
    columns: {
      ...{ BENEFIT_SERIES_NAME_SIMPLE: '系列简称', BENEFIT_NAME: '产品名称', BENEFIT_CODE: '产品代码' },
      ...{ BENEFIT_RATE: '收益率', BENEFIT_TERM: '期限', BENEFIT_REMARK: '备注' },
    },
  },
];

/** Rows of a sheet, by the fields of the platform. */
export const rowsOfSheet = (kind: FeaturedKind, sheet: readonly Readonly<Record<string, unknown>>[]): TradeRow[] =>
  sheet.map((line, index) => ({
    ...Object.fromEntries(
      Object.entries(kind.columns).map(([field, caption]) => [field, textOf(line[caption]).trim()]),
    ),
    kid: String(index),
  }));

/** The first row without what it has to have. */
export function missingIn({ required, columns }: FeaturedKind, rows: readonly TradeRow[]): string {
  const at = rows.findIndex((row) => !textOf(row[required]));
  return at < 0 ? '' : `第${at + 1}行的${columns[required]}不能为空！请修改后重新上传`;
}

export const uploadBody = (kind: FeaturedKind, filename: string, rows: readonly TradeRow[]): TradeRow => {
  const keys = Object.keys(kind.columns);
  return {
    ...{ UPLOAD_FILE_TYPE: kind.type, UPLOAD_FILE_NAME: filename },
    UPLOAD_FILE_DATA: { keys, rows: rows.map((row) => keys.map((key) => row[key])) },
  };
};

export interface PlatformAnswer {
  readonly data: unknown;
  /** Why there is none. */
  readonly fault: string;
  /** Nobody has answered: a change may have been made. */
  readonly isUnknown?: boolean;
}

/** The platform's own answer lies in the connector's, as a text. */
export function platformAnswer(answer: unknown): PlatformAnswer {
  const outer = Object(answer) as TradeRow;
  const told = (Object(outer['data']) as TradeRow)['data'] ?? outer['data'];
  const fail = (fault: unknown): PlatformAnswer => ({ data: undefined, fault: textOf(fault) || '服务平台没有应答' });
  if (outer['isUnsent']) return fail(unsentReason(textOf(outer['errmsg'])));
  if (typeof told !== 'string') return { ...fail(outer['errorMsg'] || outer['errmsg']), isUnknown: true };
  try {
    const { data, errorMsg, errorCode } = Object(JSON.parse(told)) as TradeRow;
    const isRefused = Boolean(errorMsg) || !['', '0'].includes(textOf(errorCode));
    if (isRefused) return fail(errorMsg || `错误码${textOf(errorCode)}`);
    // what went well needn't say more
    const isDone = data !== undefined || textOf(errorCode) === '0';
    return isDone ? { data, fault: '' } : { ...fail('服务平台的应答没有内容'), isUnknown: true };
  } catch {
    return { ...fail('服务平台的应答无法解析'), isUnknown: true };
  }
}

/** A list is shown by its rows' numbers. What is no record can't be shown, and isn't hidden either. */
export const listRows = ({ rowId }: FeaturedKind, data: unknown): TradeRow[] =>
  (Array.isArray(data) ? data.flat() : []).map((row: unknown, index) => {
    const record = row !== null && typeof row === 'object' ? (row as TradeRow) : {};
    return { ...record, kid: textOf(record[rowId]) || `row-${index}` };
  });

export function uploadMoment({ UPLOAD_DATE, UPLOAD_TIME }: TradeRow): string {
  const time = textOf(UPLOAD_TIME)
    .padStart(6, '0')
    .replace(/(\d\d)(\d\d)(\d\d)/, '$1:$2:$3');
  return `${textOf(UPLOAD_DATE).replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3')} ${time}`;
}

/** What was uploaded then: nothing that isn't whole becomes a file. */
export function recordsOfUpload(data: unknown): TradeRow[] | undefined {
  try {
    const { keys, rows } = Object(typeof data === 'string' ? JSON.parse(data) : data) as {
      keys?: readonly string[];
      rows?: readonly (readonly unknown[])[];
    };
    if (!Array.isArray(keys) || !Array.isArray(rows)) return undefined;
    return rows.map((row) => Object.fromEntries(keys.map((key, at) => [key, row[at]])));
  } catch {
    return undefined;
  }
}

/** The part before its ending. */
export const fileTitle = (name: unknown): string => textOf(name).replace(/\.[^.]+$/, '');
