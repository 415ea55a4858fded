/*
 * Takes an order form, whose rules read other fields through the form, through typing, sending and
 * refusal, then covers observers and fields that come at run time. Several tests hold back the
 * promise that onSubmit waits for, so that they can type or send again before it ends. For a valid
 * form submit calls onSubmit before its own first wait, so the resolver is in place as soon as
 * submit has returned. Each test builds its own form and shares only the constant good, which it
 * reads.
 */
import { autorun } from 'mobx';
import { expect, it } from 'vitest';
import { Form, type FormSpec } from './form';

interface Order {
  stock: { code: string; market: string };
  price: string;
  num: string;
  side: 'Buy' | 'Sale' | 'Transfer';
  seat: string;
}
type Sent = Omit<Order, 'price'> & { price: number };

function orderForm(more: Partial<FormSpec<Order, Sent>> = {}) {
  return new Form<Order, Sent>({
    fields: [
      {
        name: 'stock',
        label: '证券',
        value: { code: '', market: '' },
        validators: [({ code }) => !code && '请选择证券'],
      },
      { name: 'price', label: '价格', required: true, output: Number },
      {
        name: 'num',
        label: '数量',
        required: '请输入数量',
        validators: [
          (num, form) => form.$('side').value === 'Buy' && Number(num) % 100 > 0 && '买入数量须为100的整数倍',
        ],
      },
      { name: 'side', value: 'Buy' },
      { name: 'seat', label: '席位', required: true, hidden: (form) => form.$('side').value !== 'Transfer' },
    ],
    ...more,
  });
}
/**
 * Side and seat are left out: side keeps Buy, and seat, though required, is no fault while it is
 * hidden. So a form set to this can be sent.
 */
const good: Partial<Order> = { stock: { code: '600519', market: 'sh' }, price: '10.5', num: '100' };

it('says nothing of a new form, of what is being typed, or of a value that the program sets', () => {
  const form = orderForm();
  const num = form.$('num');
  expect([form.isValid, form.errorMsg]).toEqual([false, '']);
  num.edit('1');
  expect(num.error).toBeUndefined();
  num.leave();
  expect(num.error).toBe('买入数量须为100的整数倍');
  // Once shown, the fault follows the typing: 10 % 100 is still above 0. The right value 100 hides
  // it, and 1001 is then wrong unseen until the field is left.
  num.edit('10');
  expect(num.error).toBe('买入数量须为100的整数倍');
  num.edit('100');
  num.edit('1001');
  expect(num.error).toBeUndefined();
  num.leave();
  // The rule of num reads side, so this change alone lifts its fault.
  form.$('side').value = 'Sale';
  expect(num.error).toBeUndefined();
  num.value = '';
  expect(num.error).toBeUndefined();
  form.$('price').leave();
  expect(form.errors).toEqual({});
  expect(orderForm({ validateOnInit: true }).errors).toEqual({
    stock: '请选择证券',
    price: '请填写价格',
    num: '请输入数量',
  });
});

it('sends once, only what is right, and takes the user to what is wrong', async () => {
  const sent: Sent[] = [];
  const focused: unknown[] = [];
  let answer = () => {};
  const form = orderForm({
    async onSubmit({ values }) {
      sent.push(values);
      await new Promise<void>((resolve) => (answer = resolve));
    },
    onError: ({ errorMsg }) => focused.push(errorMsg),
  });
  form.onFocus(({ name }) => focused.push(name));
  // Nothing is chosen yet, so onSubmit isn't reached. The wish for focus comes first, without a
  // name, then onError; hasSubmited is set even so.
  expect(await form.submit()).toBe(false);
  expect([sent, focused, form.hasSubmited]).toEqual([[], [undefined, '请选择证券'], true]);

  form.set(good);
  const first = form.submit();
  expect([await form.submit(), form.news]).toEqual([false, '']);
  // typed once more it is another one, which doesn't go out
  form.$('num').edit('100');
  expect([await form.submit(), form.news]).toEqual([false, expect.stringContaining('未另外提交')]);
  answer();
  // After typing on, the result is judged by the form's message and by refused fields, and here
  // there are neither.
  expect(await first).toBe(true);
  expect(sent).toEqual([{ ...good, price: 10.5, side: 'Buy', seat: '' }]);
});

it('a refusal stands until the user changes something, and a crash is never taken for success', async () => {
  const form = orderForm({ onSubmit: (form) => form.invalidate('可用资金不足') });
  form.set(good);
  expect(await form.submit()).toBe(false);
  // a quote that moves the price takes no message away
  form.$('price').value = '10.6';
  expect(form.errorMsg).toBe('可用资金不足');
  form.$('num').edit('200');
  expect(form.errorMsg).toBe('');

  form.invalidate('超过可用数量', 'num');
  expect(form.errors).toEqual({ num: '超过可用数量' });
  form.$('num').edit('100');
  expect(form.errors).toEqual({});

  const broken = orderForm({ onSubmit: () => Promise.reject(new Error('lost')) });
  broken.set(good);
  // The error reaches the caller, but the message is set and isSubmitting taken back first, so the
  // form can be sent again.
  await expect(broken.submit()).rejects.toThrow('lost');
  expect([broken.isSubmitting, broken.errorMsg]).toEqual([false, '操作中断，结果未知，请先核对再重试']);
});

it('who types the next one before the answer keeps his place, and hears of the last one until he sends again', async () => {
  let answer = (_fault: string) => {};
  const form = orderForm({
    onSubmit: async (form) => form.invalidate(await new Promise<string>((resolve) => (answer = resolve))),
  });
  const focused: unknown[] = [];
  form.onFocus(({ name }) => focused.push(name));
  form.set(good);
  const first = form.submit();
  form.$('num').edit('2');
  answer('可用资金不足');
  // The edit of num after sending keeps goOn from moving the focus, and marks the message as one
  // about the last order, which typing then leaves alone.
  expect([await first, focused]).toEqual([false, []]);
  form.$('num').edit('200');
  expect(form.errorMsg).toBe('上一笔：可用资金不足');
  expect(form.retell('可用资金不足', '已下达')).toBe(true);
  expect(form.errorMsg).toBe('上一笔：已下达');
  const next = form.submit();
  expect(form.errorMsg).toBe('');
  // that it isn't finished is no refusal of the one before
  form.$('num').edit('');
  form.$('num').leave();
  // An empty text is no refusal, and the fault now at num comes from its own check, so the sending
  // counts as gone through.
  answer('');
  expect([await next, focused]).toEqual([true, []]);
});

it('who has typed on hears of the last one also when one of its fields was refused', async () => {
  let answer = () => {};
  const form = orderForm({
    async onSubmit(form) {
      await new Promise<void>((resolve) => (answer = resolve));
      form.invalidate('证券信息读取失败，未申报', 'num');
    },
  });
  form.set(good);
  const sent = form.submit();
  form.$('num').edit('2');
  answer();
  expect(await sent).toBe(false);
  form.$('num').edit('200');
  expect(form.errorMsg).toBe('上一笔：证券信息读取失败，未申报');
});

it('a field that shows something else than it holds is sent by no second Enter either, but by one behind its mending', async () => {
  let sent = 0;
  const form = orderForm({ onSubmit: () => void sent++ });
  form.set(good);
  let isHalf = true;
  // as a control on the screen: what the form says is wrong looks wrong there, too
  form.onSettle((unfinished) => isHalf && !form.$('price').error && unfinished('price'));
  // Each submit first wipes what the last one said at price, so the listener finds no error there
  // and names the field again. Were the error left standing, the listener would stay silent and
  // the second try would send.
  for (const _ of [1, 2, 3]) expect(await form.submit()).toBe(false);
  isHalf = false;
  expect([await form.submit(), sent]).toEqual([true, 1]);
});

it('a number beyond its limits is told once, and again when it is another one; a key that bounces has read nothing', async () => {
  const form = orderForm();
  form.set(good);
  let at = 1000;
  form.onSettle((unfinished) => unfinished('price', at));
  const submitAt = async (times: readonly number[]) => {
    const answers: boolean[] = [];
    // The loop writes to the outer variable that the listener reads as the time of the press. Each
    // submit is awaited, since one still running would turn the next away.
    for (at of times) answers.push(await form.submit());
    return answers;
  };
  // Counted from 1000, the second press comes after 80, too soon to have read the message; the
  // third, after 500, goes through.
  expect(await submitAt([1000, 1080, 1500])).toEqual([false, false, true]);
  form.$('price').edit('11');
  expect(await submitAt([3000, 4000])).toEqual([false, true]);
});

it('observers run once for changes made together, and may change other fields', () => {
  const runs: string[] = [];
  const form = orderForm({
    observers: [
      {
        of: ['stock', 'side'],
        run(form) {
          runs.push(`${form.$('stock').value.code} ${form.$('side').value}`);
          form.set({ num: '' });
        },
      },
    ],
  });
  // The whole set is one action, so the observer runs once, after num became 100, and empties it.
  // It doesn't watch num, so that starts no second run.
  form.set({ ...good, side: 'Sale' });
  form.set({ price: '11' });
  expect(runs).toEqual(['600519 Sale']);
  expect(form.$('num').value).toBe('');
});

it('fields come and go at run time and are checked and read with the others', () => {
  const form = new Form<Record<string, unknown>>({ fields: [{ name: 'orgid', label: '机构', required: true }] });
  const seen: string[] = [];
  // Runs at once and again when the values change, so its last entry shows that a removed field is
  // noticed.
  autorun(() => seen.push(Object.keys(form.values).join()));
  form.add({ name: 'memo', label: '备注', required: true }, { name: 'orgid', label: '管理机构', required: true });
  form.$('orgid').value = '7';
  expect(form.isValid).toBe(false);
  form.$('memo').describe({ required: false });
  expect([form.isValid, form.values]).toEqual([true, { orgid: '7', memo: '' }]);
  form.add({ name: 'orgid', label: '机构' });
  expect(form.values).toEqual({ orgid: '7', memo: '' });
  form.remove('memo');
  expect([form.has('memo'), seen.at(-1)]).toEqual([false, 'orgid']);
});
