/*
 * Runs TradeAccounts against mocked settings, accounts and events, to pin down which ticks survive
 * when shareholder cards come and go, and how spendable money is summed and named. The tests share
 * two maps: one stands for the saved settings, the other holds the emitter behind each store
 * event. A test fills the settings before it constructs TradeAccounts, since the constructor reads
 * them, then swaps its cards and fires the event to make the accounts reload.
 */
import { Emitter, storeEvent } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { type AccountCard, TradeAccounts } from './trade-accounts';

/**
 * Vitest moves the mock factories above the imports, so what they close over has to be hoisted
 * too.
 */
const { stored, changes } = vi.hoisted(() => ({
  stored: new Map<string, unknown>(),
  changes: new Map<string, { fire(rows: unknown[]): void }>(),
}));

vi.mock('@ob/ui', async () => ({
  ...(await import('../../../../../base/ui/common/form/account-choices')),
  ...(await import('../../../../../base/ui/common/grid/row-store')),
  ...(await import('../../../../../base/ui/common/grid/selected')),
}));
vi.mock('@ob/renderer', () => ({
  host: {
    configs: {
      getInstance: () => ({
        get: (key: string) => stored.get(key),
        set: (key: string, value: unknown) => void stored.set(key, value),
      }),
    },
  },
  User: { PB_CANTRADEPID: [1], isFreeAccoutUser: () => false },
}));
vi.mock('../../../data/page/trade-data', () => ({
  tradeCacheStore: {
    getAsset: () => [{ projectid: 1, busiflag: '0', pathtype: 'a', isCreditAsset: () => false }],
    // Each new TradeAccounts puts its own emitter under the name, so a test fires at the one it
    // made last.
    on(name: string, listener: (rows: unknown[]) => void) {
      const change = new Emitter<unknown[]>();
      changes.set(name, change);
      return change.event(listener);
    },
  },
}));
vi.mock('../../../confirm-popups/page/compliance-popups', () => ({ tellOfCompliance() {} }));
vi.mock('../../../confirm-popups/page/fund-active-popup', () => ({ FundActivePopup: {} }));
vi.mock('./notice', () => ({ showNotice() {} }));

test('cards that come after the page are ticked as their user has left them', () => {
  const ticked = ['1_A1', '1_A2'];
  stored.set('TradeFundSelectedAccount', ticked);
  let cards: readonly AccountCard[] = [];
  // No card is listed yet, so the stored ticks are read at the first event that brings some.
  const accounts = new TradeAccounts('funds', { serving: ['0'], cardsOf: () => cards });
  cards = ['A1', 'A2', 'A3'].map((secuid) => ({ market: '1', secuid }) as AccountCard);
  changes.get(storeEvent.StkholderChange)!.fire([]);
  expect(ticked.map((key) => accounts.isSelected(key))).toEqual([true, true]);
  // his own choice holds when they are told again
  accounts.untick(['1_A1']);
  changes.get(storeEvent.StkholderChange)!.fire([]);
  // Reloading publishes but doesn't save. The store keeps 1_A2 through the loss below, yet it
  // isn't read again, so nothing comes back ticked.
  expect([accounts.accounts.length, stored.get('TradeFundSelectedAccount')]).toEqual([1, ['1_A2']]);
  // who has lost them all ticks them himself when they are his again
  for (const told of [[], cards]) {
    cards = told;
    changes.get(storeEvent.StkholderChange)!.fire([]);
  }
  expect(accounts.accounts).toEqual([]);
});

test('the one account of a page is chosen again when its user has it back', () => {
  stored.set('TradeFundSelectedAccount', ['1_A1']);
  const own = [{ market: '1', secuid: 'A1' } as AccountCard];
  let cards = own;
  // With isForOne a reload leaves the tick of a vanished key in place, so the count goes from 0
  // back to 1.
  const accounts = new TradeAccounts('one', { serving: ['0'], cardsOf: () => cards, isForOne: true });
  const counts = [[], own].map((told) => {
    cards = told;
    changes.get(storeEvent.StkholderChange)!.fire([]);
    return accounts.accounts.length;
  });
  expect(counts).toEqual([0, 1]);
});

const balances = { t1insassetavl: '9', t2insassetavl: '5', assure_enbuy_balance: '3' };
const [cash, credit] = [false, true].map((isCredit) => ({ detail: balances, isCreditAsset: () => isCredit }));
// With both kinds the cash account gives 9 and the credit one 3, which makes 12. Two different
// fields were added, so the caption falls back to the general one.
test.each([
  ['of a share', [credit], '1', '可买担保品资金', 3],
  ['of a share from Hong Kong', [cash], '8', '港股通可用资金', 5],
  ['of a share for accounts of both kinds', [cash, credit], '1', '可用', 12],
  ['of a basket or a new issue', [credit], undefined, '可用', 9],
])('what can be spent on a purchase %s is told by its name', (_what, assets, market, caption, sum) => {
  const chosen = assets.map((asset) => ({ asset, rate: 0 })) as never;
  expect(new TradeAccounts('money').moneyOf(chosen, market)).toEqual({ caption, sum });
});
