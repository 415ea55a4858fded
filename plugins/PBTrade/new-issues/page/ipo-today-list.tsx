/*
 * Shows the issues of the day for one kind, lets the user tick them and change quantities, and
 * starts the subscription by button or Enter. Ticks and quantities live in the desk, which
 * outlasts this component; only the state of the button and its messages is local. A press passes
 * the desk's own check, then the check for ticks, and then goes to subscribe. While the page is
 * shown the issues are renewed regularly, and a failed load is reported with a way to retry.
 */
import { useShortcuts, WorkflowButton } from '@ob/renderer';
import {
  bsFlagConst,
  captionText,
  Dict,
  formatQty,
  LangUtil,
  numberOf,
  systemClock,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import {
  Button,
  classes,
  Empty,
  focusRows,
  GridEditCell,
  ListPanel,
  Loader,
  NumberField,
  newList,
  Popup,
  ShowMessageBox,
  startOperation,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { newIssues } from '../../data/page/trade-data';
import { createCatalog } from '../../lists/page/filter-host';
import { CODE_KEY } from '../../order-entry/page/code-field';
import { followedSource } from '../../order-entry/page/followed-rows';
import { type IssueDesk, type IssueKind, isNewBond, issueWords } from '../common/issue-desk';
import { inOrder, issueDecimals, todaysIssues } from '../common/issue-lists';
import { issueDesks } from './issue-desks';
import { subscribe } from './subscribe';
import './new-issues.css';

/** Milliseconds. Who leaves the page open overnight is told what the firm knows in the morning, and not at midnight. */
const RENEWED = 600_000;

export interface IpoTodayListProps {
  tabIndex: IssueKind;
  isShown: boolean;
}

/** What can be subscribed to today, how much of it the user wants, and the button that subscribes. */
export const IpoTodayList = observer(function IpoTodayList({ tabIndex, isShown }: IpoTodayListProps) {
  const open = issueDesks()[tabIndex];
  const { desk, accounts, ticks } = open;
  const { rows, word } = desk;
  // The desk's tip is held back until the user has tried to subscribe, so nobody is told off while
  // still typing.
  const [hasSubmitted, setSubmitted] = useState(false);
  const [isMissing, setMissing] = useState(false);
  const [isRunning, setRunning] = useState(false);
  // The rows are no dependency, because the source reads them from the desk itself. A new list is
  // only made for another tab or desk.
  const list = useMemo(
    () =>
      newList(
        todaysIssues(tabIndex, {
          source: followedSource(() => inOrder(desk.rows ?? [])),
          // The cell is given the desk and the key instead of the quantity, so a change redraws
          // the field and needs no new list.
          quantity: ({ kid, stkname }) => <Quantity key={textOf(kid)} {...{ desk, kid }} name={textOf(stkname)} />,
          open: showDetails,
        }),
        createCatalog({ tabIndex }),
      ),
    [tabIndex, desk],
  );
  useEffect(() => () => list.dispose(), [list]);
  // Renews at once when the page comes into view and then every 600,000 ms, that is ten minutes.
  // Hiding the page ends the timer.
  useEffect(() => {
    if (!isShown) return;
    void newIssues.renew();
    const renewing = systemClock.every(RENEWED, () => void newIssues.renew());
    return () => renewing.dispose();
  }, [isShown]);
  const grid = useRef<HTMLDivElement>(null);
  // False both while the rows are unknown and when there are none; Nothing tells the two apart.
  const isListed = Boolean(rows?.length);
  const goToRows = useEffectEvent(() => grid.current?.querySelector<HTMLElement>('.TbodyWrap')?.focus());
  // The hook has to run at every render, so the key is withdrawn by passing an empty map.
  // Otherwise a hidden page would still answer to it.
  useShortcuts(isShown && isListed ? { [CODE_KEY]: () => focusRows(grid.current) } : {});
  // Fires when the page is shown and also when its rows arrive later. With the focus in the rows,
  // Enter reaches the handler there.
  useEffect(() => {
    // who goes along the tabs by keys is still on his way
    if (isShown && isListed && !document.activeElement?.matches(':focus-visible')) goToRows();
  }, [isShown, isListed]);
  const hasTicks = desk.ticked.size > 0;
  useEffect(() => {
    if (hasTicks) setMissing(false);
  }, [hasTicks]);

  async function press(): Promise<void> {
    // A running subscription is checked for first, so a second press is not even logged as an
    // operation.
    if (isRunning || !startOperation('[IpoTodayList.doOrder]', `[${word}申购]`)) return;
    // Set before the tip is looked at, since the footer shows the tip only then. It stays set
    // after a failed press, so the message follows the user's corrections.
    setSubmitted(true);
    if (desk.tip) return;
    if (!desk.ipoInstrInput.length) {
      setMissing(true);
      return ShowMessageBox(LangUtil.Lang('Hint'), `请勾选需进行申购的${word}!`);
    }
    setSubmitted(false);
    setRunning(true);
    // The button is released even if subscribing fails; otherwise it would stay disabled.
    await subscribe(open).finally(() => setRunning(false));
  }
  /** From the rows and their quantities, as from any order form. */
  function hear(event: KeyboardEvent): void {
    // An Enter that only ends the composition of an input method belongs to the text and is no
    // press.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    // A held key is swallowed above like the first stroke, but only the first one subscribes.
    if (!event.repeat) void press();
  }
  // Each market once, joined by commas: issues on markets 1, 0 and 1 give "1,0".
  const markets = [...new Set(desk.ipoInstrInput.map(({ market }) => textOf(market)))].join();
  return (
    <section className="new-issues tm-section" aria-label={`今日${word}`}>
      <header>
        <b>今日{word}</b>
        <small className="hotkey">{CODE_KEY}</small>
        {rows && newIssues.fault && (
          <em role="status">
            {newIssues.fault}，以下可能不是最新 <Retry />
          </em>
        )}
      </header>
      <div
        ref={grid}
        className={classes('rows', isMissing && 'missing')}
        onKeyDownCapture={isListed ? hear : undefined}
      >
        {isListed ? <ListPanel page={list} toolbar={null} ticks={ticks} hasTicks /> : <Nothing desk={desk} />}
      </div>
      <footer>
        <p className="fault" role="alert">
          {hasSubmitted && desk.tip}
        </p>
        <WorkflowButton
          tradeType="ipo"
          isShowTips
          getAssets={() => accounts.accounts.map(({ asset: { projectid } }) => ({ projectid }))}
          getBsflags={() => bsFlagConst.XGSG}
          getMarkets={() => markets}
        />
        <Button kind="buy" disabled={isRunning || !isListed} onClick={() => void press()}>
          {isRunning ? '申购处理中…' : '申购'} {!isRunning && <small>Enter</small>}
        </Button>
      </footer>
    </section>
  );
});

/** What isn't there, and what isn't known yet, are told apart. */
const Nothing = observer(function Nothing({ desk: { rows, word } }: { desk: IssueDesk }) {
  // Rows that are there but empty mean that nothing is on offer today. Only without rows does it
  // matter whether a fault is known: if not, loading is still under way.
  if (rows) return <Empty title={`今天没有${word}可以申购哦！`} />;
  if (!newIssues.fault) return <Loader tip="新股信息正在加载中，请稍候..." />;
  return (
    <Empty title={newIssues.fault}>
      <Retry />
    </Empty>
  );
});

const Retry = () => (
  <Button size="s" kind="link" onClick={() => void newIssues.load()}>
    重试
  </Button>
);

/**
 * The field has no state of its own: it shows what the desk holds and hands each input back as
 * text, so parsing and checking are left to the desk.
 */
const Quantity = observer(function Quantity({ desk, kid, name }: { desk: IssueDesk; kid: unknown; name: string }) {
  return (
    <GridEditCell>
      <NumberField
        aria-label={`${name} 申购数量`}
        value={desk.qtyOf(kid)}
        decimals={0}
        onChange={(text) => desk.changeQty(kid, text)}
        onFocus={({ target }) => target.select()}
      />
    </GridEditCell>
  );
});

function showDetails(issue: TradeRow): void {
  const isBond = isNewBond(issue);
  const word = issueWords[isBond ? 'ipo_bond' : 'ipo'];
  const unit = isBond ? '张' : '股';
  // The labels also serve as React keys below, so they must differ from one another. The
  // subscription code is the first six characters of linkstkid.
  const facts = [
    ['证券名称', issue['stkname']],
    ['申购代码', textOf(issue['linkstkid']).slice(0, 6)],
    ['证券代码', issue['stkcode']],
    ['交易市场', captionText(Dict.MarketCn, issue['market'])],
    ['发行价', `${toFixed(numberOf(issue['lowerprice']), issueDecimals(isBond))} 元`],
    ['申购上限', `${formatQty(issue['applyqtymax'])} ${unit}`],
  ] as const;
  Popup.show({
    ...{ title: `${word}申购详情`, className: 'issue-details', modal: true, buttons: ['关闭'], onBtnClick: () => true },
    content: (
      <dl>
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{textOf(value)}</dd>
          </div>
        ))}
      </dl>
    ),
  });
}
