/*
 * Checks the keys that TopicRows makes for compact rows and which repeated records it lets
 * through.
 */
import { expect, it } from 'vitest';
import { TopicRows } from './topic-rows';

it('keeps a whole holding beside the parts of it that belong to schemes', () => {
  const holding = { projectid: 1007, stkcode: '600249', direction: 'B', hedgeflag: '0', secuid: 'B881007000' };
  const data = [0, 10072].map((schemeid) => ({ ...holding, schemeid }));
  const rows = new TopicRows().take('mini.stkhold', { topic: 'mini.stkhold', mid: 5, data });
  expect(rows.map(({ kid }) => kid)).toEqual(['1007600249B0B881007000', '1007600249B0B881007000_10072']);
});

// The unnumbered push starts at -1: 'new' raises it to 0, then 'known', last seen at 900, raises
// it to 901. A later 900 for 'known' is therefore old and dropped.
it('takes every record of a push without a number for newer than what there is', () => {
  const [rows, topic] = [new TopicRows(), 'stkhold'];
  rows.take(topic, { topic, mid: 900, data: [{ kid: 'known' }] });
  const push = { topic, mid: -1, data: [{ kid: 'new' }, { kid: 'known' }] };
  expect(rows.take(topic, push)).toHaveLength(2);
  expect(push.mid).toBe(901);
  expect(rows.take(topic, { topic, mid: 900, data: [{ kid: 'known' }] })).toEqual([]);
});
