/*
 * Pins down how a card's menu string is read, how an answer of the home service is judged, and how
 * the store marks cards before the service agrees. The first two are plain functions on values.
 * The store gets a fake service that answers by the shape of the body it is sent, so loading and
 * marking run without a network, and its refusals are switched on half way.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { FavoritesStore, homeAnswer, targetOf } from './function-cards';

test.each([
  ['99000002', { menuid: 99000002 }],
  ['99005740|/premium/list?kind=a|b', { menuid: 99005740, targetUrl: '/premium/list?kind=a|b' }],
  ['setting|PBTradeSettingsIcon|reminders', { settings: 'PBTradeSettingsIcon.reminders' }],
  ['', undefined],
  ['javascript:alert(1)', undefined],
])('a card with %s leads to %o', (menuId, target) => {
  expect(targetOf(menuId)).toEqual(target);
});

test('what is no list is no empty list', () => {
  expect(homeAnswer({ errorCode: '0', data: [{ id: 1 }, 7] })).toEqual({ data: [{ id: 1 }], fault: '' });
  const faults = [
    { errorCode: '-1', errorMsg: '服务忙', data: [] },
    { errcode: -109999, errmsg: '超时' },
    { errorCode: '0' },
    undefined,
  ];
  expect(faults.map((answer) => homeAnswer(answer).fault)).toEqual(['服务忙', '超时', '应答有误[0]', '应答有误[0]']);
});

test('a mark is seen at once, and taken back when the firm refuses it', async () => {
  const card = (minorId: string) => ({
    parentId: '1',
    minorId,
    minorName: `功能${minorId}`,
    businessScenario: ['股票', ''],
  });
  // 'gone' is marked but missing from the list of all cards, so it must drop out of
  // favoritesDetail without disturbing 101 and 102.
  const marks = [card('101'), card('gone'), card('102')].map(({ parentId, minorId }) => ({ parentId, minorId }));
  const asked: TradeRow[] = [];
  const told: string[] = [];
  let isRefused = false;
  const store = new FavoritesStore(
    async (_interface, body) => {
      if ('mark' in body) {
        asked.push(body);
        return isRefused ? { errorCode: '-1', errorMsg: '收藏已满' } : { errorCode: '0', data: [] };
      }
      const all = [{ majorName: '交易', subCategoryList: ['101', '102', '103'].map(card) }];
      return { errorCode: '0', data: body['querytype'] === '1' ? marks : all };
    },
    (fault) => told.push(fault),
  );
  await store.load();
  const names = () => store.favoritesDetail.map(({ minorId }) => minorId).join();
  expect([names(), store.favoritesDetail[0]?.businessScenario]).toEqual(['101,102', ['股票']]);
  const marking = store.updateFavorites('1', '103', true);
  // pressed again while the firm is asked
  void store.updateFavorites('1', '103', false);
  expect(names()).toBe('101,102,103');
  await marking;
  isRefused = true;
  // 101 stood first, so the refusal must bring it back first and not at the end. Just two
  // questions arrived, 103 on and 101 off: the second press on 103 was swallowed.
  await store.updateFavorites('1', '101', false);
  expect([names(), asked.length, told]).toEqual(['101,102,103', 2, ['取消收藏失败：收藏已满']]);
});
