import { expect, test } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { BINARY_CALLS, PB_LBM } from '../../core/common/vocabulary/function-ids';
import { convertAnswer } from '../common/answer';
import { convertRequest } from '../common/convert';
import { noticedMessages, pushedMessages } from '../common/push';
import { isBinaryCall, requestMessage } from '../common/requests';
import { requestSchemas } from './catalogue';
import { decodeRequest, encodeAnswer, encodeNotice, encodePush } from './firm';
import { encodeFrame } from './frame';
import { decodeInbound, encodeRequest } from './terminal';

const clock = new ManualClock(new Date(2024, 0, 5, 13, 5, 9, 42).getTime());

test('an order reaches the firm as the trader gave it', () => {
  const orders = {
    keys: ['projectid', 'market', 'stkcode', 'orderprice', 'orderqty', 'instrsno'],
    rows: [[7, '1', '600000', '10.25', '300', '9007199254740993']],
  };
  const groups = { groups: [{ projectid: 7, servergroup: '3' }], instructionProjects: {} };
  const { params, serverGroup } = convertRequest(30004, { orderbp: orders }, groups);
  const gparams = { g_userid: 70000, g_reqmsgid: 12, g_sessionid: 's' };
  const received = decodeRequest(encodeRequest({ funcid: 30004, gparams, params, serverGroup }, clock));
  expect(received.header).toMatchObject({ server_group: 3, user_id: 70000, msg_no: '12', client_time: 130509042 });
  expect(received.params.OrderByInsStk_list).toMatchObject([
    { market: 49, stkcode: '600000', orderprice: 10.25, orderqty: 300, instrsno: '9007199254740993' },
  ]);
});

test('a column that its message does not know is an error, unless all tables have it', () => {
  const encode = (...keys: string[]) => {
    const { params } = convertRequest(
      30002,
      { instrstk: { keys, rows: [keys.map(() => '1')] } },
      { groups: [], instructionProjects: {} },
    );
    return encodeRequest({ funcid: 30002, gparams: {}, params, serverGroup: 0 } as never, clock);
  };
  expect(() => encode('instrqty', 'combid')).not.toThrow();
  expect(() => encode('instrqty', 'qty', 'pricetype')).toThrow('instrstkpack_list.qty, instrstkpack_list.pricetype');
});

test('answers, pushes and notices reach the terminal as records', () => {
  const answer = decodeInbound(encodeAnswer({ funcid: 44002, reqmsgid: '12' }, { results: [[{ a: 1, b: null }], []] }));
  if (answer.kind !== 'answer') throw new Error(answer.kind);
  expect(convertAnswer(answer.record)).toMatchObject({
    reqmsgid: '12',
    errcode: 0,
    results: [[{ a: '1', b: '' }], []],
  });

  const push = decodeInbound(encodePush([{ topic: 'order', mid: 5, data: [{ orderqty: 300, stkcode: '600000' }] }]));
  if (push.kind !== 'push') throw new Error(push.kind);
  expect(pushedMessages(push.record)).toMatchObject([
    { topic: 'order', mid: 5, data: [{ orderqty: 300, stkcode: '600000', orderprice: 0, stkname: '' }] },
  ]);

  const notice = decodeInbound(encodeNotice([{ topic: 'notice.risk', mid: '0012', data: [{ title: '风控' }] }]));
  if (notice.kind !== 'notice') throw new Error(notice.kind);
  expect(noticedMessages(notice.record)).toMatchObject([{ mid: '0012', data: [{ title: '风控' }] }]);
});

test('an answer that can not be read is an error for its caller, a push is none at all', () => {
  const broken = (msg_type: number) =>
    decodeInbound(encodeFrame('qxpb.pub', { msg_type, msg_no: '12' }, Buffer.of(10)));
  expect(broken(44001)).toMatchObject({ error: {}, record: { errcode: -1, funcid: 44001, reqmsgid: '12' } });
  expect(broken(PB_LBM.MSG_PUSH)).toMatchObject({ error: {}, record: { topic: '', msg_push_list: [] } });
});

test('every function of the binary table has its message', () => {
  const names = new Set(Object.keys(requestSchemas).map((name) => name.toUpperCase()));
  const used = Object.values(BINARY_CALLS).map((funcid) => requestMessage(funcid));
  expect(used).toHaveLength(220);
  expect(new Set(used)).toEqual(names);
  // numbers that the header can't hold, and functions without a message, travel as JSON
  const binary = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.QUERY_AMOUNT_FROM_UFT, PB_LBM.CMBL_ORGCSP, PB_LBM.USER_LOGIN];
  expect(binary.map(isBinaryCall)).toEqual([true, true, false, false]);
});
