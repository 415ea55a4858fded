/*
 * Tries the limits form against a host that records what it is asked and answers with success. The
 * tests share the list of what was sent and look at its last entry, so each has to submit before
 * it looks.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { limitRecords, limitsEdit } from './strategy-limits';

const sent: TradeRow[] = [];
const host = {
  clock: new ManualClock(0),
  organisations: () => [{ orgid: '1001', orgname: '上海机构业务部' }],
  async ask(_funcid: number, params: TradeRow) {
    sent.push(params);
    return { errcode: 0, errmsg: '', results: [], isUnknown: false };
  },
};
/**
 * Finds a limit by its key in the last request; undefined if that limit wasn't sent.
 */
const sentValue = (key: string) =>
  (sent.at(-1)!['manager_param_list'] as TradeRow[]).find((one) => one['key'] === key)?.['value'];

test('a new record begins with the sandbox on, and without it nothing is denied by the form', async () => {
  const { form } = limitsEdit(host, []);
  // Refused because no organisation is chosen yet.
  expect(await form.submit()).toBe(false);
  form.set({ orgid: '1001' });
  expect(form.$('syscall_deny_list').disabled).toBe(false);
  // Two things at once: the sandbox off disables the deny list, and a memory of 0 breaks the rule
  // that numbers are above 0.
  form.set({ allow_start_security_sandbox: '0', instance_mem_gb: '0' });
  expect(form.$('syscall_deny_list').disabled).toBe(true);
  expect(await form.submit()).toBe(false);
  form.set({ instance_mem_gb: '1.5' });
  expect(await form.submit()).toBe(true);
  expect(sent.at(-1)).toMatchObject({ cmd: 'A', orgid: '1001' });
  expect(['syscall_deny_list', 'instance_mem_gb', 'user_logger_flush_level'].map(sentValue)).toEqual([
    'send,sendto',
    '1.5',
    '4',
  ]);
});

test('a record that is saved untouched stays as it was', async () => {
  // '1.50' must not come back as '1.5', and vfork is not among the calls offered by default, yet
  // has to survive.
  const told = { instance_mem_gb: '1.50', syscall_deny_list: 'vfork,send', strategy_file_size_mbpf: '100' };
  const needed = { strategy_space_size_gb: '5', instance_run_times_pd: '50', instance_num_limit: '20' };
  const more = { instance_cpu_ratio: '150', order_speed_nps: '100', config_file_times_pins: '20' };
  const all = { ...told, ...needed, ...more, config_file_size_mbpf: '1', file_upload_num_pt: '50' };
  const rows = Object.entries(all).map(([param_key, param_value]) => ({ orgid: '@', param_key, param_value }));
  const [row] = limitRecords(rows, new Map([['@', '公共']]));
  const { form } = limitsEdit(host, [], row);
  expect(await form.submit()).toBe(true);
  const list = sent.at(-1)!['manager_param_list'] as TradeRow[];
  // Limits that the record lacks, such as thread_num_limit, must not be sent with their defaults.
  expect(Object.fromEntries(list.map(({ key, value }) => [key, value]))).toEqual(all);
});
