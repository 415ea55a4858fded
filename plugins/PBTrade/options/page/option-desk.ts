/*
 * Keeps one desk for each user id, with the split settings and the recent and followed contracts,
 * and hands out that of the current user. The runner of split orders is shared by all desks. Its
 * count of pieces is mirrored in an observable box, so that observers can follow it.
 */
import { host, User } from '@ob/renderer';
import { Exchange, marketType, systemClock } from '@ob/trade';
import { observable, runInAction } from 'mobx';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { type FocusItem, FocusItems, followedItems } from '../common/focus-list';
import { SplitOrderRunner, StockOptionSplitOrderSettings } from '../common/split-orders';

// What the user has set for his orders in options, and the pieces of large ones that are still to go out.

export interface OptionDesk {
  readonly split: StockOptionSplitOrderSettings;
  readonly recent: FocusItems;
  readonly followed: FocusItems;
}

const FOCUS = 'focusList';
const desks = new Map<unknown, OptionDesk>();

/** Of whoever is logged in. */
export function optionDesk(): OptionDesk {
  // Read at each call, so callers should ask again rather than hold on to a desk, which would stay
  // with the earlier user.
  const { uid } = User.PB_USERINFO;
  const known = desks.get(uid);
  if (known) return known;
  const recent = host.configs.getInstance(`stock_option_focus_list_${uid}`);
  const desk: OptionDesk = {
    split: new StockOptionSplitOrderSettings(host.configs.getInstance(`stock_option_split_order_${uid}`)),
    recent: new FocusItems({ get: () => recent.get(FOCUS), set: (items) => recent.set(FOCUS, items, true) }),
    followed: followedItems({ clock: systemClock, ask, userId: () => uid, settings: tradeCacheStore }),
  };
  desks.set(uid, desk);
  return desk;
}

const waiting = observable.box(0);
/**
 * The callback names splitRunner itself, so it can run only after the constructor has returned.
 */
export const splitRunner = new SplitOrderRunner(systemClock, () =>
  runInAction(() => waiting.set(splitRunner.taskSize)),
);
/** Pieces that are still to go out. */
export const waitingPieces = () => waiting.get();

/**
 * The reverse of contractOf: Shenzhen gives SZEOPT, and whatever else comes in gives SSEOPT.
 */
export function focusItemOf({ market, stkcode, name }: ChosenSecurity): FocusItem {
  return { name, code: stkcode, exchange: market === marketType.sz ? Exchange.SZEOPT : Exchange.SSEOPT };
}
