/*
 * Feeds operateListsOf readable, broken and absent texts and expects five lists each time, empty
 * wherever the text holds no records.
 */
import { expect, test } from 'vitest';
import { operateListsOf } from './operate-lists';

const none = { awaitList: [], doneList: [], endList: [], transferList: [], refuseList: [] };

test.each([
  ['{"awaitList":[{"userid":7}],"doneList":"?"}', { ...none, awaitList: [{ userid: 7 }] }],
  ['{"awaitList":', none],
  ['[]', none],
  ['null', none],
  [undefined, none],
])('%s', (text, lists) => expect(operateListsOf({ instr_operate_list: text })).toEqual(lists));
