import { expect, it } from 'vitest';
import { settle, testBus } from '../../../shared/common/bus.testing';
import { TradeRecordUpdateHub } from './trade-record-updates';

it('tells those who listen to a topic, as long as they do', async () => {
  const bus = testBus();
  const hub = new TradeRecordUpdateHub(bus.place(1).ipc);
  const writer = bus.place(2).ipc.channel('SqliteDataWriteFinish');
  const heard: string[] = [];
  const listening = [hub.on('order', () => heard.push('order')), hub.on('match', () => heard.push('match'))];
  const tell = async (type: string, topic: string) => {
    writer.postMessage({ type, topic });
    await settle();
  };
  await settle();
  for (const topic of ['order', 'asset', 'match']) await tell('dbUpdate', topic);
  await tell('other', 'order');
  for (const one of listening) one.dispose();
  await tell('dbUpdate', 'order');
  hub.on('order', () => heard.push('again'));
  await settle();
  await tell('dbUpdate', 'order');
  expect(heard).toEqual(['order', 'match', 'again']);
});

it('says while the disk takes no records of some topic', async () => {
  const bus = testBus();
  const hub = new TradeRecordUpdateHub(bus.place(1).ipc);
  const writer = bus.place(2).ipc.channel('SqliteDataWriteFinish');
  const heard: boolean[] = [];
  hub.onRefusal((isRefused) => heard.push(isRefused));
  hub.on('order', () => {}).dispose();
  await settle();
  for (const update of ['dbRefused order', 'dbRefused match', 'dbRefused order', 'dbUpdate order', 'dbUpdate asset']) {
    const [type, topic] = update.split(' ');
    writer.postMessage({ type, topic });
  }
  await settle();
  expect(heard).toEqual([true]);
  writer.postMessage({ type: 'dbUpdate', topic: 'match' });
  await settle();
  expect(heard).toEqual([true, false]);
});
