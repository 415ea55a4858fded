import { BASE_LAYER, MsgManager, shortcutUtil, User, useShortcuts } from '@ob/renderer';
import {
  DisposableStore,
  formatMoneyDefault,
  PBDicts,
  processLog,
  SYNC_ACCT_DATAFILTER,
  storeEvent,
  systemClock,
} from '@ob/trade';
import { AssetSelect, Button, HGROUP, Switch, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { syncAccounts } from '../../data/page/sync-accounts';
import { tradeCacheStore } from '../../data/page/trade-data';
import { OrderBook } from '../../order-entry/page/book/order-book';
import type { MenuPageProps } from '../../screens/page/menu-pages';
import type { KeyAction } from '../common/settings-fields';
import { FastCancel } from './fast-cancel';
import { FastForm } from './fast-form';
import { FastDesk, type FastScreen, screens } from './fast-host';
import { FastLists, type FastTab } from './fast-lists';
import './fast-trade.css';

/** One account, traded by keys alone. */
export default function FastPage({ isShown }: MenuPageProps) {
  return <UserDesk screen={screens.fast} isShown={isShown} />;
}

export function UserDesk(props: { screen: FastScreen; isShown: boolean }) {
  const [user, setUser] = useState<unknown>(User.PB_USERINFO.uid);
  useEffect(() => {
    const listening = MsgManager.on(MsgManager.event.loginFinish, () => setUser(User.PB_USERINFO.uid));
    return () => listening.dispose();
  }, []);
  return <Desk key={String(user)} {...props} />;
}

/** Milliseconds between two times that a key has the firm look at the account anew. */
const SYNC_EVERY = 30_000;

const Desk = observer(function Desk({ screen, isShown }: { screen: FastScreen; isShown: boolean }) {
  const [desk] = useState(() => new FastDesk(screen));
  const [cancels] = useState(() => new FastCancel(desk));
  const [tab, setTab] = useState<FastTab>('instr');
  const synced = useRef(Number.NEGATIVE_INFINITY);
  const root = useRef<HTMLDivElement>(null);
  const { trade, settings } = desk;
  useEffect(() => {
    if (!isShown) return;
    const watching = trade.watch();
    return () => watching.dispose();
  }, [trade, isShown]);
  useEffect(() => {
    const listening = tradeCacheStore.on(storeEvent.CalcOrderChange, () => trade.reorder.look());
    return () => listening.dispose();
  }, [trade]);

  const focusOrders = (isFirst: boolean) => {
    setTab('instr');
    // when the list is drawn
    systemClock.after(0, () => {
      root.current?.querySelector<HTMLElement>('.open-orders .TbodyWrap')?.focus();
      const { ticks } = cancels;
      const [first] = ticks.sortIndex.index;
      if (first && (isFirst || ticks.foucsIndex < 0)) ticks.setFocus(first);
    });
  };
  const isInOrders = () => Boolean(document.activeElement?.closest('.open-orders'));
  const actions: Readonly<Record<KeyAction, () => unknown>> = {
    buy: () => prepare('Buy'),
    sale: () => prepare('Sale'),
    cancle: () => cancels.cancel('one'),
    allCancle: () => cancels.cancel('all'),
    configpanel: () => {},
    enter: () => (isInOrders() ? cancels.cancel('one') : trade.enter()),
    refresh: () => {},
    esc() {
      const now = systemClock.now();
      if (now - synced.current >= SYNC_EVERY) {
        synced.current = now;
        syncAccounts({ datafilter: SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH });
      }
      focusOrders(false);
    },
    fund: () => setTab('fund'),
    order: () => setTab('order'),
    tilde: () => focusOrders(true),
    bsflag: () => {},
    lock: () => cancels.toggleLocks(),
  };
  const prepare = (side: 'Buy' | 'Sale') => {
    trade.prepare(side);
    trade.now.focusPrice();
  };
  const run = (action: KeyAction) => {
    processLog.info('[fastTrade] [shortcut]', action);
    actions[action]();
  };
  const { enter: _enter, tilde: _tilde, ...keys } = settings.keys;
  const bound = Object.entries(keys).map(([action, key]) => [key, () => run(action as KeyAction)]);
  useShortcuts(isShown ? Object.fromEntries(bound) : {});
  useTypedKeys(root, isShown, run);

  const detail = desk.account?.detail;
  return (
    <HGROUP id={`${screen.id}Page`} className="order-page fast-page">
      <View width={330}>
        <section ref={root} className="fast-desk" aria-label={screen.id}>
          <AssetSelect
            trade
            aria-label="交易账户"
            value={desk.account?.projectid as number | undefined}
            onSelect={(id: string | number) => void desk.accounts.choose(id)}
          />
          <FastForm desk={desk} />
          <dl>
            <dt>可用资金</dt>
            <dd>{formatMoneyDefault(detail?.[PBDicts.FN_T1INSASSETAVL])}</dd>
          </dl>
          <footer>
            <Button size="s" onClick={() => run('configpanel')}>
              设置(F10)
            </Button>
            <Switch label="隐藏非T0菜单" checked={settings.isOn('hidden_other_menu')} onChange={() => {}} />
          </footer>
        </section>
      </View>
      <View width={232}>
        <OrderBook source={trade.now} target={trade.now} isOnlySupportSetPrice isHideSettings />
      </View>
      <VGROUP>
        <FastLists {...{ desk, cancels, tab, onTab: setTab }} />
      </VGROUP>
    </HGROUP>
  );
});

/** Enter and the key above Tab, which fields would take: a button that has the focus keeps its Enter. */
function useTypedKeys(
  root: React.RefObject<HTMLElement | null>,
  isShown: boolean,
  run: (action: KeyAction) => void,
): void {
  const press = useEffectEvent(run);
  useEffect(() => {
    if (!isShown) return;
    const bindings = new DisposableStore();
    for (const key of ['enter', 'tilde'] as const) {
      const accepts = ({ target }: { target?: EventTarget | null }) =>
        target === document.body ||
        (target instanceof Element &&
          Boolean(root.current?.closest('.fast-page')?.contains(target)) &&
          !target.closest('button, a, [role=tab], [role=radio], [type=radio], [type=checkbox]'));
      const panel = () => root.current;
      const binding = shortcutUtil.bind({ key, layer: BASE_LAYER, accepts, panel }, () => press(key));
      if (binding) bindings.add(binding);
    }
    return () => bindings.dispose();
  }, [isShown, root]);
}
