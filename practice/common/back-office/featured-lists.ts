import { formatDate } from '../../../base/core/common/date';
import { isRecord, type TradeRow, textOf } from '../../../base/core/common/trade/row';

// Products that the service platform recommends: three lists, each replaced by what was uploaded last.

const ids: Readonly<Record<string, string>> = {
  ...{ PRIVATE_FIXED_INCOME_SELECTION: 'PRIVATE_FUND_ID', PRIVATE_FIXED_INCOME_SERIES: 'PRIVATE_SERIES_ID' },
  PRINCINPAL_GUARANTEED_VOUCHER: 'BENEFIT_ID',
};

export class FeaturedLists {
  private readonly uploads: (TradeRow & { type: string; keys: string[]; rows: unknown[][] })[] = [];

  constructor(private readonly now: () => number) {}

  upload({ UPLOAD_FILE_TYPE, UPLOAD_FILE_NAME, UPLOAD_FILE_DATA }: TradeRow, user: string): string {
    const type = textOf(UPLOAD_FILE_TYPE);
    const { keys, rows } = isRecord(UPLOAD_FILE_DATA) ? UPLOAD_FILE_DATA : {};
    if (!ids[type]) return `没有此类产品：${type}`;
    if (!Array.isArray(keys) || !Array.isArray(rows) || !rows.length) return '文件没有数据';
    const now = new Date(this.now());
    this.uploads.unshift({
      ...{ type, keys, rows, UPLOAD_FILE_TYPE: type, UPLOAD_FILE_NAME, UPLOAD_USER: user },
      UPLOAD_ID: this.uploads.length + 1,
      // as a number: before ten o'clock it has five digits
      ...{ UPLOAD_DATE: formatDate('yyyyMMdd', now), UPLOAD_TIME: Number(formatDate('hhmmss', now)) },
    });
    return '';
  }

  list(type: string): TradeRow[] {
    const last = this.uploads.find((upload) => upload.type === type);
    return (last?.rows ?? []).map((row, at) => ({
      ...Object.fromEntries(last!.keys.map((key, column) => [key, row[column]])),
      [ids[type]!]: at + 1,
    }));
  }

  history({ type, current_page, page_size }: TradeRow): TradeRow {
    const own = this.uploads.filter((upload) => upload.type === type);
    const from = (Number(current_page) - 1) * Number(page_size);
    const page = own.slice(from, from + Number(page_size));
    return { total: own.length, data_list: page.map(({ keys: _, rows: __, type: ___, ...record }) => record) };
  }

  rowsOf(id: unknown): string | undefined {
    const upload = this.uploads.find(({ UPLOAD_ID }) => Number(UPLOAD_ID) === Number(id));
    return upload && JSON.stringify({ keys: upload.keys, rows: upload.rows });
  }
}
