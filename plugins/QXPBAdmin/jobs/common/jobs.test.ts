/*
 * Exercises the job times with their request and comparison, then the products and services of
 * nodes, on plain objects without a page or a server. The tests of job times are sequences: each
 * call starts from the state that the calls before it left, so their order is part of what is
 * checked. The comparison tests keep one opened record and vary one thing at a time against it.
 */
import { expect, test } from 'vitest';
import { getReqParams, isSameJob, JobTimes, timeFault, timeKeys } from './cron-job';
import { candidatesOf, fundFieldsOf, grouptypeOf, isSameNode, removalOf, withFundNames } from './service-groups';

/**
 * The end time is fixed at 150000, so a begin time after it is enough to make the setting faulty.
 * The days are '5' here so that the '0' sent in their place can be told apart.
 */
const time = (begintime: string) => ({
  ...{ begindate: '20260101', runmode: '0', begintime, interval: '60', enddate: '20261231' },
  ...{ actiontype: '1', endtime: '150000', actiondays: '5' },
});

test('a job is sent with all its times, whatever days they had', () => {
  const times = new JobTimes([time('090000'), time('100000')]);
  times.additem();
  // Times are compared as text of six digits: '160000' is after '150000'. The refusal comes before
  // anything is stored, so the edit stays open for the next try.
  expect(times.saveEdit({ begintime: '160000' })).toBe('结束时间不能早于开始时间');
  // The entries are evaluated from left to right, so the same flag is read before and after the
  // save that ends the edit.
  expect([times.isEdit, times.saveEdit({ begintime: '110000' }), times.isEdit]).toEqual([true, '', false]);
  const row = { taskid: 3, serverid: 1, taskstatus: '1' };
  const params = getReqParams({
    isModify: true,
    row,
    reqParams: { taskid: 9, remarks: 'x' },
    times: times.timeListData,
  });
  // The number 9 from the form loses to 3 because the ids of the row are spread later. The row has
  // no tasksourceid, which is therefore sent as ''.
  expect(params).toMatchObject({ action: 'U', taskid: 3, tasksourceid: '', remarks: 'x' });
  const { keys, rows } = params['datapack'] as { keys: string[]; rows: string[][] };
  expect(keys).toEqual(timeKeys);
  // Rows follow the order of the keys: place 2 is begintime and the last is actiondays.
  expect(rows.map((one) => [one[2], one.at(-1)])).toEqual([
    ['090000', '0'],
    ['100000', '0'],
    ['110000', '0'],
  ]);
});

test('a setting that is edited keeps its place, one that is given up changes nothing, and the last one may go', () => {
  const times = new JobTimes([time('090000'), time('100000')]);
  times.modifyItem();
  // A choice is ignored while a setting is edited, so the save below still lands on place 0.
  times.choose(1);
  times.saveEdit({ interval: '30' });
  expect(times.timeListData.map(({ interval }) => interval)).toEqual(['30', '60']);
  times.additem();
  times.cancelEdit();
  // The index goes from 0 to 0 and then to -1 as the list shrinks from two to none; at -1 a
  // further deletion answers false.
  expect([times.timeListData.length, times.delitem(), times.delitem(), times.delitem()]).toEqual([
    2,
    true,
    true,
    false,
  ]);
  expect([times.index, times.modifyItem(), times.current.begindate]).toEqual([-1, false, '']);
  expect(timeFault({ ...time('090000'), interval: '0' })).toContain('间隔');
});

test('a job that a colleague has stopped or moved since it was opened is another one; when it last ran says nothing', () => {
  const opened = { row: { taskid: 3, taskstatus: '1', lastrun: '090000' }, times: [time('090000')] };
  // The number 3 and the text '3' count as the same id, and lastrun isn't among the compared
  // fields.
  const isSame = (row: object, times = opened.times) => isSameJob(opened, { row: { ...opened.row, ...row }, times });
  expect([
    isSame({ taskid: '3', lastrun: '100000' }),
    isSame({ taskstatus: '0' }),
    isSame({}, [time('100000')]),
  ]).toEqual([...[true, false, false]]);
});

test('products of service groups', () => {
  expect([grouptypeOf(true, true), grouptypeOf(false, true), grouptypeOf(false, false)]).toEqual(['1,0', '0', '']);
  const rows = withFundNames([{ fundid: 0 }, { fundid: 5 }, { fundid: 6 }], (id) => (id === '5' ? '五' : ''));
  expect(rows.map(({ fundname }) => fundname)).toEqual(['全部产品', '五', '']);
  expect(removalOf(rows)).toMatchObject({ action: 'D', fundid: '0,5,6' });
  const options = ['5', '6', '7'].map((value) => ({ value, label: value }));
  // Funds 0, 5 and 6 are taken, so adding offers the remaining 7 and changing offers 5 and 6.
  const offered = (isAdding: boolean) =>
    fundFieldsOf(rows, isAdding)[1]!.getSelectOptions!(options).map(({ value }) => value);
  expect([offered(true), offered(false)]).toEqual([['7'], ['5', '6']]);
  expect(fundFieldsOf(rows, false, 0)[1]!.getSelectOptions!(options)[0]).toEqual({ value: '0', label: '0 - 全部产品' });
});

test('a node that a colleague has stopped or given another service since it was opened is another one', () => {
  const [row, services] = [
    { status: '1', remark: '' },
    [
      { servertype: 'A', count: 2 },
      { servertype: 'B', count: 1 },
    ],
  ];
  // A missing grouptype counts as '0', and services are sorted before they are compared, so their
  // order doesn't matter.
  const isSame = (part: object, now = services) => isSameNode([row, services], [{ ...row, ...part }, now]);
  const answers = [
    isSame({ grouptype: 0 }, services.toReversed()),
    isSame({ status: '0' }),
    isSame({}, [services[0]!]),
  ];
  expect(answers).toEqual([true, false, false]);
});

test('a node keeps a service that isn’t offered any more', () => {
  const offered = [{ servertype: 1 }, { servertype: 2 }];
  const running = [
    { servertype: '2', count: 3 },
    { servertype: '9', count: 1 },
  ];
  // Service 1 isn't running and gets the count '1'; service 9 is running only, and is appended
  // after the offered ones.
  const said = candidatesOf(offered, running).map(({ servertype, count, isChosen }) => [servertype, count, isChosen]);
  expect(said).toEqual([
    ['1', '1', false],
    ['2', '3', true],
    ['9', '1', true],
  ]);
});
