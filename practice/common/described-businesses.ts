import { isRecord, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { instrSource } from '../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../base/core/common/vocabulary/trade-types';

// Businesses whose forms the firm describes, as an exchange adds them between two versions of a terminal. What is sent for
// one has to say what its description asks for, and nothing else.

interface Element {
  component?: string;
  name?: string;
  label?: string;
  attribute?: TradeRow;
  option?: readonly { value: string; label: string }[];
  children?: readonly Element[];
}

export interface DescribedBusiness {
  readonly markets: string;
  readonly form: Element;
}

const options = (labels: Readonly<Record<string, string>>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));
const input = (kind: 'price' | 'num', name: string, label: string): Element => ({
  ...{ component: `input:${kind}`, name, label },
});
const select = (name: string, label: string, labels: Readonly<Record<string, string>>): Element => ({
  ...{ component: 'select', name, label, option: options(labels) },
});
const formOf = (text: string, ...children: readonly Element[]): Element => ({
  children: [
    { component: 'grid', children },
    { component: 'button', attribute: { text } },
  ],
});

/** A tender offer, which a holder takes at its price; shares that move to another broker; votes on what a meeting decides. */
const businesses: Readonly<Record<string, DescribedBusiness>> = {
  [f.YSYY]: {
    markets: '1,0',
    form: formOf('预受要约', input('price', 'price', '要约价格'), input('num', 'instrqty', '预受数量')),
  },
  [f.ZTG]: {
    markets: '0',
    form: formOf(
      '转托管',
      select('contractno', '转入席位', { '000701': '南方证券营业部', '000702': '东方证券营业部' }),
      input('num', 'instrqty', '转出数量'),
    ),
  },
  [f.YATP]: {
    markets: '1,0',
    form: formOf(
      '提交表决',
      select('price', '议案', { 100: '总议案', 1: '议案一', 2: '议案二' }),
      select('instrqty', '表决意见', { 1: '同意', 2: '反对', 3: '弃权' }),
    ),
  },
};
export const describedFlags: ReadonlySet<string> = new Set(Object.keys(businesses));

/** What every instruction says of its security, whatever its form. */
const common = new Set(['projectid', 'combid', 'market', 'stkcode', 'bsflag', 'ori_paramvalue']);

export class DescribedBusinesses {
  private readonly current = new Map(Object.entries(businesses));

  /** As terminals are told. */
  rows(): TradeRow[] {
    return [...this.current].map(([bsflag, { markets, form }]) => ({
      ...{ config_type: 'DEBUG', bsflag, markets },
      config_info: JSON.stringify(form),
    }));
  }

  /** The firm thinks again, while terminals run. Without a form the business is there no more. */
  describe(bsflag: string, change: (form: Element) => Element | undefined): void {
    const before = this.current.get(bsflag) ?? businesses[bsflag]!;
    const form = change(structuredClone(before.form));
    if (form) this.current.set(bsflag, { ...before, form });
    else this.current.delete(bsflag);
  }

  /** The firm offers a business on other markets than before. */
  list(bsflag: string, markets: string): void {
    this.current.set(bsflag, { ...(this.current.get(bsflag) ?? businesses[bsflag]!), markets });
  }

  /** Why an instruction from such a form isn't what the form asks for, or ''. */
  refusal(row: TradeRow, { instrsource, contractno }: TradeRow): string {
    const bsflag = textOf(row['bsflag']);
    const isFromForm = codeOf(instrsource) === instrSource.universal;
    if (!isFromForm) return describedFlags.has(bsflag) ? '该业务只能通过综合交易下达' : '';
    const business = this.current.get(bsflag);
    if (!business) return `业务${bsflag}没有配置`;
    if (!business.markets.split(',').includes(codeOf(row['market']))) return '该市场没有此业务';
    const fields = fieldsIn(business.form);
    const given: TradeRow = { ...row, contractno };
    const strange = Object.keys(given).find(
      (name) => !common.has(name) && !fields.some((field) => field.name === name) && isSaid(given[name]),
    );
    if (strange) return `表单没有字段${strange}`;
    const wrong = fields.find(({ name, option }) => {
      const value = textOf(given[name!]);
      return option ? !option.some((one) => one.value === value) : !(Number(value) > 0);
    });
    return wrong ? `字段${wrong.name}（${wrong.label}）未填写或有误` : '';
  }
}

/** Messages carry codes of one letter as numbers. */
const codeOf = (value: unknown): string => (typeof value === 'number' ? String.fromCharCode(value) : textOf(value));
const isSaid = (value: unknown): boolean => Boolean(value) && textOf(value) !== '0' && !isRecord(value);

function fieldsIn({ name, children = [], ...element }: Element): Element[] {
  return [...(name ? [{ ...element, name }] : []), ...children.flatMap(fieldsIn)];
}
