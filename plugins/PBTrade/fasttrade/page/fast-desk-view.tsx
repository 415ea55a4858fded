import { AppDispatcher, BASE_LAYER, Events, OrderBook, sensorsStat, shortcutUtil, useShortcuts } from '@ob/renderer';
import {
  accountNameOf,
  DisposableStore,
  processLog,
  SensorsCustomEvent,
  SYNC_ACCT_DATAFILTER,
  storeEvent,
  systemClock,
} from '@ob/trade';
import { Button, HGROUP, Switch, toast, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { syncAccounts } from '../../data/page/sync-accounts';
import { tradeCacheStore } from '../../data/page/trade-data';
import { menuCaption, useUser } from '../../data/page/user';
import { STOCK_FIELD, useCodeField } from '../../order-entry/page/code-field';
import type { Side } from '../common/fast-business';
import type { KeyAction } from '../common/settings-fields';
import { AccountChoice } from './account-choice';
import { AccountFigures } from './account-figures';
import { FastCancel } from './fast-cancel';
import { FastForm } from './fast-form';
import { FastDesk, type FastScreen } from './fast-host';
import { FastLists, type FastTab } from './fast-lists';
import { Favourites } from './favourites';
import { isSettingOpen, openFastSettings } from './settings-dialog';
import '../../order-entry/page/order-page.css';
import './fast-trade.css';

interface ViewProps {
  screen: FastScreen;
  isShown: boolean;
}

/** A desk for each user of the window. */
export function FastDeskView(props: ViewProps) {
  const user = useUser();
  return <Desk key={String(user)} {...props} />;
}

/** Milliseconds between two times that a key has the firm look at the account anew. */
const SYNC_EVERY = 30_000;

const Desk = observer(function Desk({ screen, isShown }: ViewProps) {
  const [desk] = useState(() => new FastDesk(screen));
  const [cancels] = useState(() => new FastCancel(desk));
  const [tab, setTab] = useState<FastTab>('instr');
  const synced = useRef(Number.NEGATIVE_INFINITY);
  const root = useRef<HTMLDivElement>(null);
  const { trade, settings } = desk;
  useEffect(() => () => desk.dispose(), [desk]);
  useEffect(() => {
    if (!isShown) return;
    const watching = trade.watch();
    return () => watching.dispose();
  }, [trade, isShown]);
  useEffect(() => {
    const listening = new DisposableStore();
    const look = () => {
      trade.look();
      cancels.look();
    };
    listening.add(tradeCacheStore.on(storeEvent.CalcOrderChange, look));
    // an exchange tells with those that it takes nothing back
    listening.add(tradeCacheStore.on(storeEvent.CalcMatchChange, () => trade.look()));
    listening.add(tradeCacheStore.on(storeEvent.CalcInstrChange, () => cancels.takeLate()));
    return () => listening.dispose();
  }, [trade, cancels]);
  const isAlone = settings.isOn('hidden_other_menu');
  useOtherMenus(isAlone, screen.menu);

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
  const prepare = (side: Side) => {
    trade.prepare(side);
    if (trade.stock) trade.now.focusPrice();
    else trade.now.form.focus('stock');
  };
  const actions: Readonly<Record<KeyAction, () => unknown>> = {
    buy: () => prepare('Buy'),
    sale: () => prepare('Sale'),
    cancle: () => cancels.cancel('one'),
    allCancle: () => cancels.cancel('all'),
    configpanel: () => openFastSettings(desk, () => trade.renew()),
    enter: () => (isInOrders() ? cancels.cancel('one') : trade.enter()),
    refresh: () => trade.toggleAllIn(),
    esc() {
      const now = systemClock.passed();
      if (now - synced.current >= SYNC_EVERY) {
        synced.current = now;
        void syncAccounts({ datafilter: SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH });
      }
      focusOrders(false);
    },
    fund: () => setTab('fund'),
    order: () => setTab('order'),
    tilde: () => focusOrders(true),
    bsflag() {
      trade.nextKinds();
      const { T0TRADE_SHORTCUT_E, FASTTRADE_SHORTCUT_E } = SensorsCustomEvent;
      sensorsStat.customEvent(screen.isForDayTraders ? T0TRADE_SHORTCUT_E : FASTTRADE_SHORTCUT_E, {});
    },
    lock: () => cancels.toggleLocks(),
  };
  const run = (action: KeyAction) => {
    // who chooses his keys there may press one, and means no order
    if (isSettingOpen()) return void toast({ type: 'warning', content: '设置未关闭，按键未执行' });
    processLog.info('[fastTrade] [shortcut]', action);
    actions[action]();
  };
  const { enter: _enter, tilde: _tilde, ...keys } = settings.keys;
  const bound = Object.entries(keys).map(([action, key]) => [key, () => run(action as KeyAction)]);
  useShortcuts(isShown ? Object.fromEntries(bound) : {});
  useTypedKeys(root, isShown, run);
  const codeField = () => root.current?.querySelector<HTMLInputElement>(`.fast-side.active ${STOCK_FIELD}`);
  // Enter orders what stands there
  useCodeField(codeField, isShown, () => trade.stock !== undefined);

  return (
    <div
      ref={root}
      className="fast-page"
      onKeyDownCapture={(event) => {
        // the list would open the order
        if (event.key !== 'Enter' || !(event.target as Element).closest('.open-orders')) return;
        event.preventDefault();
        event.stopPropagation();
        if (!event.repeat) run('enter');
      }}
    >
      <HGROUP id={`${screen.id}Page`} className="order-page">
        <View width={336}>
          <section className="fast-desk" aria-label={screen.isForDayTraders ? 'T0交易' : '快速下单'}>
            {screen.isForDayTraders ? (
              <DayTradeHead desk={desk} />
            ) : (
              <>
                <Favourites desk={desk} isShown={isShown} />
                <AccountChoice desk={desk} />
              </>
            )}
            <FastForm desk={desk} />
            <AccountFigures desk={desk} isShown={isShown} />
            <footer>
              <Button size="s" tabIndex={-1} onClick={() => run('configpanel')}>
                设置(F10)
              </Button>
              <label>
                <Switch
                  label="隐藏非T0菜单"
                  checked={isAlone}
                  onChange={(isOn) => settings.apply({ hidden_other_menu: isOn ? '1' : '0' })}
                />
                隐藏非T0菜单
              </label>
            </footer>
          </section>
        </View>
        <View width={232}>
          <section className="fast-book">
            <OrderBook source={trade.now} target={trade.now} isOnlySupportSetPrice isHideSettings />
          </section>
        </View>
        <FastLists {...{ desk, cancels, tab, onTab: setTab }} />
      </HGROUP>
    </div>
  );
});

/** Day traders keep to one account, which they choose in the settings. */
const DayTradeHead = observer(function DayTradeHead({ desk }: { desk: FastDesk }) {
  const { account } = desk;
  return (
    <header>
      <b>{menuCaption(desk.screen.menu)}</b>
      <span className="account">{account ? accountNameOf(account) : '未选择账户，请按 F10 选择'}</span>
    </header>
  );
});

/** After that the root has drawn the menu's own page. */
const AFTER_MOUNT = 10;

/** While the trader wants it so, this menu is the only one. */
function useOtherMenus(isAlone: boolean, origin: number): void {
  useEffect(() => {
    if (!isAlone) return;
    const show = (checked: boolean) => AppDispatcher.handleViewAction({ type: Events.hideOtherTabT0, checked, origin });
    const hiding = systemClock.after(AFTER_MOUNT, () => show(true));
    return () => {
      hiding.dispose();
      show(false);
    };
  }, [isAlone, origin]);
}

/** Where Enter means an order: anywhere else, as in a list's filter, it means what stands there. */
const HEARD = '.fast-form, .open-orders';

/**
 * Enter and the key above Tab, which fields would take: a button that has the focus keeps its Enter. Boxes and circles
 * have no use for it.
 */
function useTypedKeys(root: RefObject<HTMLElement | null>, isShown: boolean, run: (action: KeyAction) => void): void {
  const press = useEffectEvent(run);
  useEffect(() => {
    if (!isShown) return;
    const bindings = new DisposableStore();
    const panel = () => root.current;
    const accepts = ({ target }: { target?: EventTarget | null }) =>
      target === document.body ||
      (target instanceof Element &&
        Boolean(root.current?.contains(target) && target.closest(HEARD)) &&
        !target.closest('button, a, [role=tab]'));
    for (const key of ['enter', 'tilde'] as const) {
      const binding = shortcutUtil.bind({ key, layer: BASE_LAYER, accepts, panel }, (event) => {
        event.preventDefault();
        press(key);
      });
      if (binding) bindings.add(binding);
    }
    return () => bindings.dispose();
  }, [isShown, root]);
}
