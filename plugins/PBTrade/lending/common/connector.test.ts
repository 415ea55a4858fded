/*
 * Runs LendingConnector on canned answers to pin how they are read. The fake connection answers at
 * once, within the call, so neither a network nor the passing of time is needed.
 */
import { type LbmAnswer, ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { LendingConnector, outcomeOf } from './connector';

/**
 * The platform's reply is JSON text inside the answer's data, and resultOf parses it from there.
 */
const told = (value: unknown): LbmAnswer => ({ errcode: 0, errmsg: '', data: { data: value } }) as unknown as LbmAnswer;

// Only a readable code decides between done and refused; without one the application may have been
// taken, hence unknown.
it.each<[string, LbmAnswer, string]>([
  ['done', told('{"code":0,"data":{"id":7}}'), 'done'],
  ['refused by the platform', told('{"code":400,"message":"额度不足"}'), 'refused 额度不足'],
  ['refused in an error', { errcode: 500, errmsg: '{"message":"额度不足"}' } as LbmAnswer, 'refused 额度不足'],
  ['a page of the network', told('<html>502 Bad Gateway</html>'), 'unknown'],
  ['JSON that says nothing', told('{}'), 'unknown'],
  ['JSON without a code', told('{"code":null}'), 'unknown'],
  ['no text at all', { errcode: 0, errmsg: '' } as LbmAnswer, 'unknown'],
])('an answer that is %s', async (_name, answer, expected) => {
  const connector = new LendingConnector({
    clock: new ManualClock(),
    callConnector: (_funcid, params, answered) => answered({ msgID: '1', data: { jparams: params } }, answer),
    callObop() {},
    showMessage() {},
  });
  const { state, reason } = outcomeOf(await connector.callLendingConnector(2401001, { body: {} }, 'POST'));
  // The reason is compared only for refusals; the wording of unknown is left free.
  expect(state === 'refused' ? `${state} ${reason}` : state).toBe(expected);
});

// Both cases yield a fault and no rows, but an unsent question must open no box.
it.each<[string, LbmAnswer, string[]]>([
  ['never left', { errcode: -1, errmsg: '请求未发送', isUnsent: true } as LbmAnswer, []],
  ['was refused', { errcode: 500, errmsg: '{"message":"维护中"}' } as LbmAnswer, ['维护中']],
])('a list whose question %s has no rows; boxes: %o', async (_name, answer, expected) => {
  const boxes: string[] = [];
  const connector = new LendingConnector({
    clock: new ManualClock(),
    callConnector: (_funcid, params, answered) => answered({ msgID: '1', data: { jparams: params } }, answer),
    callObop() {},
    showMessage: (_title, text) => boxes.push(text),
  });
  const { rows, fault } = await connector.fetchEach([{ interface_id: 2401004 }]);
  expect([rows, fault !== '', boxes]).toEqual([[], true, expected]);
});
