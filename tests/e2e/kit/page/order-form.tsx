// An order form as later ones are to be written: what it holds and what follows from what is a description, and so are
// its lines. `base/ui/page/form/README.md` tells of the parts.
import { observer } from 'mobx-react-lite';
import { formatMoneyDefault } from '../../../../base/core/common/format';
import type { Form, FormSpec } from '../../../../base/ui/common/form/form';
import type { Security } from '../../../../base/ui/page/fields';
import { type FormLine, FormView, SubmitButton } from '../../../../base/ui/page/form';

import { searchStocks } from './securities';

export interface Order {
  opType: 'Buy' | 'Sale';
  /**
   * The form gives this field no starting value, so '' and undefined stand beside a chosen
   * security, and a reader must rule both out before using it as one.
   */
  stock: Security | '' | undefined;
  priceMode: string;
  priceType: string;
  price: string;
  num: string;
  remark: string;
}

/**
 * One pair feeds the price field's min and max, its two validators and the note of the price row,
 * so they cannot drift apart. The comparisons are strict: 1628 and 1332 themselves pass, 1629 gets
 * the 涨停价 message.
 */
const limits = { up: 1628, down: 1332 };
/**
 * '2' is the 限价 option and the starting value of `priceMode`, so `priceType` and `price` start
 * enabled; choosing '1' makes both `disabled` callbacks return true.
 */
const isLimit = (form: Form<Order>) => form.$('priceMode').value === '2';

/**
 * A validator returns a message to fail and false to pass. For a quantity of 150, 150 % 100 is 50,
 * so a Buy gets the 100-share message while a Sale passes; 0 fails on either side.
 */
export const orderSpec: FormSpec<Order> = {
  fields: [
    {
      name: 'opType',
      label: '方向',
      value: 'Buy',
      kind: 'radio',
      props: {
        joined: true,
        options: [
          { value: 'Buy', label: '买入' },
          { value: 'Sale', label: '卖出' },
        ],
      },
    },
    { name: 'stock', label: '证券代码', kind: 'stock', required: '请选择证券', props: { search: searchStocks } },
    {
      name: 'priceMode',
      label: '价格类型',
      value: '2',
      kind: 'select',
      props: {
        options: [
          { value: '2', label: '限价' },
          { value: '1', label: '市价' },
        ],
      },
    },
    {
      name: 'priceType',
      label: '盘口',
      value: 'M',
      kind: 'select',
      disabled: (form) => !isLimit(form),
      props: {
        options: [
          { value: 'M', label: '最新价' },
          { value: 'B1', label: '买一价' },
        ],
      },
    },
    {
      name: 'price',
      label: '委托价格',
      kind: 'price',
      required: true,
      disabled: (form) => !isLimit(form),
      props: { min: limits.down, max: limits.up },
      validators: [
        (price) => Number(price) > limits.up && '价格高于涨停价',
        (price) => Number(price) < limits.down && '价格低于跌停价',
      ],
    },
    {
      name: 'num',
      label: '委托数量',
      kind: 'quantity',
      required: true,
      validators: [
        (num) => Number(num) === 0 && '数量不能为0',
        (num, form) => form.$('opType').value === 'Buy' && Number(num) % 100 > 0 && '买入数量须为100股的整数倍',
      ],
    },
    { name: 'remark', label: '备注', kind: 'textarea', props: { rows: 2, maxLength: 100 } },
  ],
  observers: [
    // another security or another side: the quantity was meant for the old one
    { of: ['opType', 'stock'], run: (form) => form.set({ num: '' }) },
  ],
};

const rows: FormLine<Order>[] = [
  'opType',
  'stock',
  { fields: ['priceMode', 'priceType'] },
  {
    fields: ['price'],
    note: () => (
      <>
        涨停 <b className="up">{formatMoneyDefault(limits.up)}</b>
        跌停 <b className="down">{formatMoneyDefault(limits.down)}</b>
      </>
    ),
  },
  {
    fields: ['num'],
    note: (form) => {
      // Number('') is 0 and unparsable text gives NaN, and neither is greater than 0, so the note
      // stays false until both fields hold numbers. A price of 1500 with 200 shares gives 300000.
      const amount = Number(form.$('price').value) * Number(form.$('num').value);
      return amount > 0 && `约 ${formatMoneyDefault(amount)} 元`;
    },
  },
  'remark',
];

export const OrderForm = observer(function OrderForm({ form }: { form: Form<Order> }) {
  // The form's value is 'Sale' but the view's side is 'sell', so the two are mapped here rather
  // than passed through.
  const isBuy = form.$('opType').value === 'Buy';
  return (
    <FormView form={form} rows={rows} side={isBuy ? 'buy' : 'sell'} oneMessage>
      <SubmitButton form={form} size="l">
        {isBuy ? '买入下单' : '卖出下单'} <small>Enter</small>
      </SubmitButton>
    </FormView>
  );
});
