/*
 * Lays out the page where a trader turns an intention into instructions: the form, an optional
 * order book beside it, the inbox, a contract picker and the day's tabs below. The observable
 * order from getInstance() ties them together. When its selectSno changes, a reaction sets the
 * advice number for the list filters and then updates the instruction, order and match lists that
 * follow it. Refusals raised while an inbox row is taken arrive as toasts.
 */
import { api, host, type MenuPageProps, OrderBook, PB_MENU, useShortcuts } from '@ob/renderer';
import type { ListDescription } from '@ob/trade';
import { Button, focusRows, HGROUP, ListPanel, toast, VGROUP, View } from '@ob/ui';
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useUser } from '../../data/page/user';
import type { SearchFilterKey } from '../../lists/common/filters';
import { setAdviceNumber } from '../../lists/page/filter-host';
import { tradePage } from '../../lists/page/list-host';
import { areChosen, contractsOf } from '../../order-entry/common/contract-orders';
import { ACCOUNTS_KEY } from '../../order-entry/page/code-field';
import { ContractPicker } from '../../order-entry/page/contract-picker';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayLists, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseInstructions, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { getInstance, inbox, onRefused } from './intention-desk';
import { IntentionExecPanel } from './intention-panel';
import '../../order-entry/page/order-page.css';
import './intentions.css';

/** What belongs to the intention in the form, unless the user wants to see all. */
const following = (list: ListDescription<SearchFilterKey>): ListDescription<SearchFilterKey> => ({
  ...list,
  filters: ['connectIntention', ...list.filters],
});

const actions = [cancelAs('intentionCancelOrder'), chaseInstructions, stopChases, makeUpInstructions];
/**
 * The tabs and the reaction in the layout share these entries, so the id and description handed to
 * tradePage there are the ones given here. A list added here is updated with the intention too.
 */
const followers = [
  {
    ...{ id: 'IntentioStockQry', label: '今日指令', isSource: true },
    describe: () => following(dayLists.instructions(actions)),
  },
  { id: 'IntentionOrderQry', label: '委托', describe: () => following(dayLists.orders()) },
  { id: 'IntentionMatchQry', label: '成交', describe: () => following(dayLists.matches()) },
];
const tabs: readonly DayTab[] = [
  ...followers,
  { id: 'IntentionHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  monitorTab,
  messageTab('MsgQry'),
];

/** Managers say what they want done; here a trader makes instructions of it. */
export default observer(function IntentionLayout({ isShown }: MenuPageProps) {
  useUser();
  // Looked up at each render, as the form depends on the current user; the reaction below has it
  // as its dependency and is set up again when another form comes.
  const order = getInstance();
  useEffect(() => {
    if (isShown) api.setCurrentMenuID(PB_MENU.TRADE_INTENTION);
  }, [isShown]);
  // The reaction's disposer is returned as the effect's cleanup, so a former form no longer moves
  // the lists. fireImmediately covers an intention that was in the form before the page was
  // mounted.
  useEffect(
    () =>
      reaction(
        () => order.selectSno,
        (advicesno) => {
          // The number goes first, since the lists updated next are filtered by the connected
          // intention.
          setAdviceNumber(advicesno);
          for (const { id, describe } of followers) tradePage(id, describe).catalog.pageUpdate();
        },
        { fireImmediately: true },
      ),
    [order],
  );
  useEffect(() => {
    const listening = onRefused((content) => toast({ type: 'error', content }));
    return () => listening.dispose();
  }, []);
  // Undefined until an intention is in the form and areChosen accepts the order, which leaves the
  // picker out altogether. Once there, it is 32 high while its showFlag is off.
  const contracts = order.selectedInstr && areChosen(order) ? contractsOf(order) : undefined;
  return (
    <VGROUP id="intentionPage" className="order-page">
      <HGROUP id="intentionPage:order" height={464} minHeight={432}>
        <View width={330}>
          <IntentionExecPanel order={order} isShown={isShown} />
        </View>
        {order.showFlag && (
          <View className="beside-form" width={232}>
            <OrderBook source={order} target={order} />
          </View>
        )}
        <VGROUP>
          <View>
            <IntentionInbox isShown={isShown} />
          </View>
          {contracts && <ContractPicker store={contracts} height={contracts.showFlag ? undefined : 32} />}
        </VGROUP>
      </HGROUP>
      <DayTabs tabs={tabs} isShown={isShown} />
    </VGROUP>
  );
});

const HINT = 'intentionConfig';

function IntentionInbox({ isShown }: Pick<MenuPageProps, 'isShown'>) {
  const root = useRef<HTMLElement>(null);
  const goToRows = useEffectEvent(() => root.current?.querySelector<HTMLElement>('.TbodyWrap')?.focus());
  useShortcuts({ [ACCOUNTS_KEY]: () => focusRows(root.current) });
  // An effect event, so it sees current values without becoming a dependency: the effect below
  // runs when isShown changes, not at every render. Focus moves to the rows only while the form
  // holds no intention and the focused element doesn't show a keyboard focus.
  const begin = useEffectEvent(() => {
    // who goes along the tabs by keys is still on his way
    if (!getInstance().selectedInstr && !document.activeElement?.matches(':focus-visible')) goToRows();
  });
  useEffect(() => {
    if (isShown) begin();
  }, [isShown]);
  const settings = host.configs.getInstance(HINT, true);
  // The stored setting gives just the first value; a click has to write the setting for later
  // mounts and the state for this one.
  const [isKnown, setKnown] = useState(Boolean(settings.get('hintRead')));
  // State rather than a ref: the span exists only after the first render, and setting it renders
  // again so that ListPanel receives the element.
  const [toolbar, setToolbar] = useState<HTMLElement | null>(null);
  return (
    <section ref={root} className="tm-section intention-inbox" aria-label="交易意向INBOX">
      <header>
        <b>交易意向INBOX</b>
        <small className="hotkey">{ACCOUNTS_KEY}</small>
        <span ref={setToolbar} className="list-toolbar" />
      </header>
      {!isKnown && (
        <p role="note">
          通过双击意向单，将交易意向信息代入指令界面进行指令下达
          <Button
            kind="link"
            size="s"
            onClick={() => {
              settings.set('hintRead', true, true);
              setKnown(true);
            }}
          >
            知道了
          </Button>
        </p>
      )}
      <ListPanel page={inbox()} toolbar={toolbar} hasTicks={false} hasCurrent />
    </section>
  );
}
