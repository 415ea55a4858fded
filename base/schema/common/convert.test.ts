import { describe, expect, test } from 'vitest';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { convertRequest } from './convert';

const groups = {
  groups: [
    { projectid: 7, servergroup: '3' },
    { projectid: '8', servergroup: 4 },
    { projectid: 9, servergroup: 'x' },
  ],
  instructionProjects: { '100_1': 8 },
};
const table = (row: object) => ({ keys: Object.keys(row), rows: [Object.values(row)] });
const convert = (funcid: number, params: object) => convertRequest(funcid, params as never, groups);

test('letters become codes at any depth, numbers and JSON texts only where a record begins', () => {
  const given = {
    schemeid: '12abc',
    advicesno: '',
    tasksno: '9007199254740993',
    ori_paramvalue: { a: 1 },
    paramvalue: 'as it is',
    market: 1,
    nested: [{ market: '1', schemeid: '5', stkcode: '600000' }],
    instrstk: table({ market: '1', pricetype: '0', schemeid: '5', paramvalue: { b: 2 } }),
  };
  const before = structuredClone(given);
  expect(convert(PB_LBM.INSTR_ORDER_MULTI, given).params).toMatchObject({
    schemeid: 12,
    advicesno: 0,
    tasksno: '9007199254740993',
    ori_paramvalue: '{"a":1}',
    paramvalue: 'as it is',
    market: 1,
    nested: [{ market: 49, schemeid: '5', stkcode: '600000' }],
    instrstkpack_list: [{ market: 49, pricetype: 48, schemeid: 5, paramvalue: '{"b":2}' }],
    ft_instrstkpack_list: [],
    instrstk: undefined,
  });
  expect(given).toEqual(before);
});

test('a list that the caller gives is kept, and a scheme is one record', () => {
  const own = [{ stkcode: '1' }];
  const { params } = convert(PB_LBM.INSTR_ORDER_MULTI, { instrstkpack_list: own, instrstk: table({ stkcode: '2' }) });
  expect(params.instrstkpack_list).toEqual(own);
  const two = { keys: ['schemename'], rows: [['first'], ['second']] };
  expect(convert(PB_LBM.SCHEME_MANAGER_FUNC, { parampack: two }).params.mts_schemeinfo).toEqual({
    schemename: 'first',
  });
});

describe('the server group', () => {
  const row = (projectid: number) => table({ projectid });
  test.each<[string, number, object, number]>([
    ['of the first row alone', PB_LBM.BATCH_ORDER, { orderbp: { keys: ['projectid'], rows: [['7'], ['8']] } }, 3],
    [
      'of the project that the instruction belongs to',
      PB_LBM.ORDER_CANCEL,
      { instrs: table({ projectid: 7, instrsno: 100, instrsno_modi: 1 }) },
      4,
    ],
    [
      'of the row when the instruction is unknown',
      PB_LBM.ORDER_CANCEL,
      { instrs: table({ projectid: 7, instrsno: 1, instrsno_modi: 1 }) },
      3,
    ],
    [
      'of futures when there are no shares',
      30002,
      { instrstk: { keys: ['projectid'], rows: [] }, ft_instrstk: row(8) },
      4,
    ],
    ['of the finished list', 30002, { instrstkpack_list: [{ projectid: 7 }] }, 3],
    ['asked for, when nothing tells one', 30002, { header_server_group: 5 }, 5],
    ['0 of an unknown project, whatever was asked for', 30002, { header_server_group: 5, instrstk: row(1) }, 0],
    ['0 of a missing table', PB_LBM.BATCH_ORDER, { header_server_group: 5 }, 0],
    ['0 of a group that is no number', PB_LBM.ALLIN_INSTR_ORDER, { projectid: 9 }, 0],
    ['asked for, for any other function', 44001, { header_server_group: 5, projectid: 7 }, 5],
    ['of a task without securities', PB_LBM.KELVOSTRGTASK_MANAGE, { taskinfo: {} }, 0],
    ['of an operation, in its own spelling', PB_LBM.STOP_ALGO_OPERATE, { master_operate_list: [{ projectId: 7 }] }, 3],
    ['of a list of advices', PB_LBM.ADVICE_REFUSE, [{ advicesno: 1, projectid: 8 }], 4],
    ['of a counter call that wants it', PB_LBM.QUERY_AMOUNT_FROM_ATP, { projectid: 7, withServerGroupParam: true }, 3],
    ['of a counter call that does not', PB_LBM.QUERY_AMOUNT_FROM_ATP, { projectid: 7 }, 0],
  ])('%s', (_case, funcid, params, group) => {
    const converted = convert(funcid, params);
    expect(converted.serverGroup).toBe(group);
    expect(converted.params).not.toHaveProperty('withServerGroupParam');
  });
});
