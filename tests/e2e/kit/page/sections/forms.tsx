/*
 * Shows two forms side by side: an order form whose submitted values are collected in `sent`, and
 * a form that can gain and lose fields while displayed. The form objects are created once at
 * module level, so they keep their state if the component is unmounted. All three objects are put
 * on `window.forms`, where a test can read or drive them.
 */
import { useState } from 'react';
import { Form } from '../../../../../base/ui/common/form/form';
import { FormView, SubmitButton } from '../../../../../base/ui/page/form';
import { Button } from '../../../../../base/ui/page/kit';
import '../../../../../base/ui/page/fields/fields.css';
import { type Order, OrderForm, orderSpec } from '../order-form';

export const title = '表单';

const sent: unknown[] = [];
const order = new Form<Order>({ ...orderSpec, onSubmit: ({ values }) => sent.push(values) });
const grown = new Form<Record<string, unknown>>({
  fields: [
    { name: 'orgid', label: '管理机构', required: true },
    { name: 'amount', label: '限额', kind: 'number', value: '5000000', readOnly: true, props: { unit: '元' } },
    { name: 'code', label: '编号', value: '1024', disabled: true },
  ],
  // Submitting this form adds nothing to `sent`; it marks `orgid` with an error instead.
  onSubmit: (form) => form.invalidate('编号已被使用', 'orgid'),
});
Object.assign(window, { forms: { order, grown, sent } });

export default function Forms() {
  const [count, setCount] = useState(0);
  const add = () => {
    // `count` only grows, so a removed name is not used again: add `field0` and `field1`, remove
    // `field1`, and the next one is `field2`.
    grown.add({ name: `field${count}`, label: `字段 ${count}`, required: true });
    setCount(count + 1);
  };
  return (
    <div style={{ display: 'flex', alignItems: 'start', gap: 48 }}>
      <div style={{ width: 300 }}>
        <OrderForm form={order} />
      </div>
      <div style={{ width: 520 }}>
        <FormView form={grown} columns={2}>
          <SubmitButton form={grown}>保存</SubmitButton>
          <Button onClick={add}>添加字段</Button>
          <Button onClick={() => grown.remove(`field${count - 1}`)}>删除字段</Button>
        </FormView>
      </div>
    </div>
  );
}
