import { describe, expect, test } from 'vitest';
import { getCurrentProcessor, getFlowPoint, getFlowPointPost, getFlowText, getPreProcessor } from './flow-point';

const pointsOf = (flows: string, state: string) =>
  Array.from(flows, (flowtype) => getFlowPoint({ flowtype, FN_EX_INSTRSTATUS: state }));

describe('the step at which an instruction stands', () => {
  test.each([
    ['2', ['instr', 'nil', 'nil', 'instr']],
    ['01', ['instr', 'nil', 'instr', 'instr']],
    ['02', ['instr', 'instr', 'instr', 'nil']],
    ['03', ['instr', 'order', 'instrDispatch', 'nil']],
    ['04', ['instr', 'nil', 'order', 'order']],
    ['06', ['instr', 'instr', 'instr', 'nil']],
    ['12', ['instr', 'instr', 'instr', 'instr']],
    ['1', ['nil', 'nil', 'nil', 'nil']],
  ])('in status %s, for each kind of flow', (state, expected) => {
    expect(pointsOf('0154', state)).toEqual(expected);
    expect(pointsOf('0362', state)).toEqual(expected);
  });

  test('is none before the status is known, and unknown for a flow that does not exist', () => {
    expect(getFlowPoint({ flowtype: '1' })).toBe('nil');
    expect(getFlowPoint(undefined)).toBe('nil');
    expect(getFlowPoint({ flowtype: '9', FN_EX_INSTRSTATUS: '03' })).toBeUndefined();
    expect(getFlowPoint({ flowtype: 0, FN_EX_INSTRSTATUS: '05' })).toBe('instr');
  });
});

test.each([
  ['instr', 'im im im ia ia im im ia ia'],
  ['instrDispatch', 'assessor nil assessor nil nil assessor assessor assessor assessor'],
  ['order', 'im assessor dealer assessor dealer dealer dealer dealer dealer'],
] as const)('the post that acts at %s, for flows 0 to 8', (point, posts) => {
  expect(Array.from('012345678', (flow) => getFlowPointPost(flow, point)).join(' ')).toBe(posts);
  expect(getFlowPointPost('', point)).toBe('nil');
});

test('names who has to act and who did', () => {
  const row = {
    directopername: '张三',
    directoperid: 1001,
    preopername: '王五',
    preoperid: 1005,
    awaitlist: [
      { userid: 1002, username: '李四' },
      { userid: 1003, username: '赵六' },
    ],
  };
  expect(getCurrentProcessor('instr', row)).toBe('张三(1001)');
  expect(getCurrentProcessor('order', row)).toBe('李四(1002)，赵六(1003)');
  expect(getCurrentProcessor('order', {})).toBe('');
  expect(getCurrentProcessor('nil', row)).toBe('');
  expect(getPreProcessor('order', row)).toBe('王五(1005)');
  expect(getPreProcessor('order', {})).toBe('');
});

test('tells the flow with the number of its approvals', () => {
  expect(getFlowText({ flowtype: '7', flow_transfer_count: 2 })).toBe('投顾–>审批员x2->交易员');
  expect(getFlowText({ flowtype: '7' })).toBe('投顾–>审批员->交易员');
  expect(getFlowText({ flowtype: '9' })).toBeUndefined();
});
