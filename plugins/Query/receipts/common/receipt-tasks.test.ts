/*
 * Runs ReceiptTasks against a host that records what it is asked, and callReceiptInterface against
 * connectors that answer by callback. The page helper builds the tasks together with the arrays
 * its host writes to, which the tests compare with what should have been sent and shown. Lists
 * have to be queried first where a test takes its task from the rows.
 */
import { PB_LBM, TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { callReceiptInterface, type ReceiptRequest } from './receipt-service';
import { ReceiptTasks, settingsFault } from './receipt-tasks';

const off = { receiptno: '7', projectids: '1001', receipt_status: '0', emails: 'a@b.example' };

function page({ agrees = true, refuses = 0 }: { agrees?: boolean; refuses?: number } = {}) {
  const sent: ReceiptRequest[] = [];
  const shown: string[] = [];
  const seen: boolean[] = [];
  // One task is off and one is on, since deleting asks a different question for each.
  const rows = [off, { ...off, receiptno: '8', receipt_status: '1' }];
  const tasks: ReceiptTasks = new ReceiptTasks({
    async call(request): Promise<TradeRow> {
      // Reading gives the list and isn't recorded, so sent holds changes alone.
      if (request.method !== 'POST') return { errorCode: '0', data: rows };
      sent.push(request);
      // A refusal number becomes the cause of the error, by which ReceiptTasks tells a silence
      // from a failure; 0 means that the change is taken.
      if (refuses) throw new Error('连接中断', { cause: refuses });
      return { errorCode: '0' };
    },
    async agrees(_title, message) {
      shown.push(message);
      // Read while the question is still open: the switch must already stand where the user has
      // put it, though the row is still off.
      seen.push(tasks.isShownOn(tasks.rows[0]!));
      return agrees;
    },
    show: (_title, message) => shown.push(message),
  });
  return { tasks, sent, shown, seen };
}

it.each([
  [{}, true, ['启用成功'], 1],
  [{ agrees: false }, false, [], 0],
  [{ refuses: -1 }, false, ['启用失败'], 1],
  [{ refuses: TIMED_OUT }, false, ['启用结果未知'], 1],
] as const)('a task that is switched on with %o ends as the firm has it', async (answers, isOn, told, calls) => {
  const { tasks, sent, shown, seen } = page(answers);
  await tasks.query();
  await tasks.turn(tasks.rows[0]!, true);
  expect(seen).toEqual([true]);
  expect(tasks.isShownOn(tasks.rows[0]!)).toBe(isOn);
  // The first text is the question itself; what follows is the notice of the result, and there is
  // none when the user declines.
  expect(shown.slice(1)).toEqual(told);
  // A change that fails or stays unanswered is sent once, not repeated; the whole row goes along
  // with its new status.
  expect(sent.map(({ body }) => body)).toEqual(
    Array.from({ length: calls }, () => ({ ...off, receipt_status: '1', action: 'U' })),
  );
});

it('takes no list for the present one that was asked for before a task was switched on', async () => {
  const lists: ((answer: TradeRow) => void)[] = [];
  const tasks = new ReceiptTasks({
    call: ({ method }) =>
      method === 'POST' ? Promise.resolve({ errorCode: '0' }) : new Promise((resolve) => lists.push(resolve)),
    ...{ agrees: async () => true, show() {} },
  });
  // Not awaited, as its answer is held back until the newer list has come. Being under way makes
  // turn ask for a second list after the change.
  void tasks.query();
  const turning = tasks.turn(off, true);
  await vi.waitFor(() => expect(lists).toHaveLength(2));
  lists[1]!({ errorCode: '0', data: [{ ...off, receipt_status: '1' }] });
  await turning;
  // The older answer says that the task is off. Its number, 1, is no longer the latest, 2, so
  // query drops it.
  lists[0]!({ errorCode: '0', data: [off] });
  await Promise.resolve().then();
  expect(tasks.isShownOn(tasks.rows[0]!)).toBe(true);
});

it('asks before an enabled task is deleted, and says that its mails end', async () => {
  const { tasks, sent, shown } = page();
  await tasks.query();
  await tasks.remove(tasks.rows[1]!);
  expect(shown).toEqual(['删除将自动取消此任务流发送，是否确认删除此任务', '删除成功']);
  expect(sent[0]?.body).toEqual({ receiptno: '8', action: 'D' });
});

it.each([
  [-1, '连接中断', []],
  [TIMED_OUT, '', ['保存结果未知']],
])('keeps the form open after error %i only if the task is not there', async (refuses, fault, told) => {
  // An error of -1 comes back as text for the form; a timeout comes back as '' with a notice,
  // since saving again might make a second task.
  const { tasks, shown } = page({ refuses });
  expect(await tasks.save({ projectids: '1001', voucher_type: '', emails: 'a@b.example' })).toBe(fault);
  expect(shown).toEqual(told);
});

it.each([
  [{ data: { data: '{"errorCode":"0"}' } }, { errorCode: '0' }],
  [{ data: {} }, {}],
  [{ errcode: -5, errmsg: '超时' }, '超时'],
  [{}, '服务没有应答'],
  [{ data: { data: '<html>' } }, 'JSON'],
])('reads %o of the service', async (answer, expected) => {
  const interface_id = PB_LBM.RECEIPT_SENDING_SENTING_QUERY_INTERFACE;
  const told = callReceiptInterface((_funcid, _params, answered) => answered({}, answer as never), { interface_id });
  // A text here stands for a rejection whose message contains it, an object for the parsed answer.
  if (typeof expected === 'string') await expect(told).rejects.toThrow(expected);
  else expect(await told).toEqual(expected);
});

it('who has given up on a change hears what the service answers all the same', async () => {
  let answer = (_: unknown, __: never) => {};
  const heard = vi.fn();
  const request = {
    interface_id: PB_LBM.RECEIPT_SENDING_SENTING_QUERY_INTERFACE,
    method: 'POST',
    timeout: 20,
  } as const;
  // Keeps the callback instead of calling it, so the request runs into its timeout and the answer
  // can be given afterwards.
  const told = callReceiptInterface((_funcid, _params, answered) => (answer = answered), request, heard);
  await expect(told).rejects.toMatchObject({ cause: TIMED_OUT });
  answer({}, { data: { data: '{"errorCode":"0"}' } } as never);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ errorCode: '0' }));
});

it('sends nothing to an address that is none', () => {
  const settings = { projectids: '1001', voucher_type: '', emails: 'a@b.example,ab.example' };
  expect(settingsFault(settings)).toBe('邮箱格式有误：ab.example');
  // Both addresses are well formed here, so the check for duplicates, which comes last, is
  // reached.
  expect(settingsFault({ ...settings, emails: 'a@b.example,a@b.example' })).toBe('接收邮箱重复');
  expect(settingsFault({ ...settings, emails: 'a@b.example' })).toBe('');
});
