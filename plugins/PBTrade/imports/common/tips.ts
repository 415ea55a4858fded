import type { ImportColumn } from '@ob/trade';

// What a template means, field by field, beside the link to it.

export interface SheetTips {
  readonly columns: readonly ImportColumn[];
  /** Type and meaning, by column. */
  readonly fields: Readonly<Record<string, readonly [type: string, meaning: string]>>;
  /** Of a file with several sheets. */
  readonly tab?: string;
}

export const tipsOf = (templateName: string, title: string, sheets: readonly SheetTips[]) => ({
  ...{ templateName, title },
  configs: sheets.map(({ columns, fields, tab }, at) => ({
    description: '模板的数据格式参照以下',
    ...(tab && { tab }),
    ...(at === 0 && { templateName }),
    data: columns
      .filter(({ isBuilt }) => !isBuilt)
      .map(({ header, label: caption, title: field, isRequired }) => ({
        ...{ kid: field, 字段: header ?? caption, 字段类型: fields[field]?.[0] ?? '字符串' },
        ...{ 是否必填: isRequired ? '是' : '否', 字段说明: fields[field]?.[1] ?? '' },
      })),
  })),
});
