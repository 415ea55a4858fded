/*
 * Builds the tabs below the issue list for shares or for bonds. The preview shows the desk's plan
 * and has it renewed when the trade cache reports changes; subscriptions and their orders are the
 * day's lists combined with the known issues; allotments and unlisted issues are questions to the
 * firm, put again when their tab comes back into view. The page's visibility is passed down to
 * those last two for that reason.
 */
import { User } from '@ob/renderer';
import {
  ApproveResult,
  type BusinessType,
  DisposableStore,
  type ListAction,
  type ListDescription,
  queriedSource,
  storeEvent,
  systemClock,
  type TradeRow,
  throttle,
} from '@ob/trade';
import { ListPanel, newList } from '@ob/ui';
import { useEffect, useMemo } from 'react';
import { newIssues, tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { createCatalog } from '../../lists/page/filter-host';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { followedSource } from '../../order-entry/page/followed-rows';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { dayLists, messageTab } from '../../query-panels/page/query-tabs';
import { answerWithConfirm } from '../../workflow/page/approve-instructions';
import { cancelAs } from '../../workflow/page/list-actions';
import { type IssueKind, issueWords } from '../common/issue-desk';
import { allotmentRows, allotments, inOrder, issuedNotListed, subscriptionPreview } from '../common/issue-lists';
import { type RecordsHost, subscriptionOrders, subscriptions } from '../common/issue-records';
import { issueDesks } from './issue-desks';

// The lists below today's issues: what would go out, what has become of it, and what was won before.

const mayApprove = () => User.posts().isAssessor || User.posts().isOA;

/**
 * Both captions run the same approval with PASS. Only the wording, the log entry and the condition
 * for showing it differ.
 */
const answering = (caption: string, isShown: () => boolean): ListAction => ({
  ...{ id: 'doOrder', action: 'do-order', caption, isShown },
  log: ['[IPOInstrDetail.doOrder]', `[新股指令-申购指令-${caption}]`],
  run: (rows, _source, isAsked) => answerWithConfirm(rows, ApproveResult.PASS, isAsked),
});

/**
 * The first two share an id and their conditions exclude each other: a dealer who may also approve
 * sees 审批 and not 执行. In the third, log stands after the spread so that it replaces any that
 * cancelAs brings along.
 */
const actions: readonly ListAction[] = [
  answering('审批', mayApprove),
  answering('执行', () => User.posts().isDealer && !mayApprove()),
  {
    ...cancelAs('ipoCancelInstr'),
    log: ['[IPOInstrDetail.cancelInstrStock]', '[新股指令-申购指令-撤单]'],
  },
];

/**
 * Functions, so that the lists see the issues as they are when a row is worked out. Before the
 * first load there is an empty list instead of undefined.
 */
const records: RecordsHost = {
  issues: () => newIssues.today ?? [],
  securityOf: (market, stkcode) => tradeCacheStore.stock(market, stkcode),
};

/** A question to the firm as a list. */
const asked = (ask: () => Promise<readonly TradeRow[]>) => queriedSource(ask, systemClock);

const wonIssues = () =>
  allotments({
    ...rowHost,
    source: asked(async () => allotmentRows(await newIssues.loadAllotments())),
  });
/**
 * These rows are keyed by linkstkid, which is copied into kid for the list.
 */
const unlistedIssues = () =>
  issuedNotListed(
    asked(async () =>
      inOrder((await newIssues.getIssusedNotListed()).datas).map((row) => ({ ...row, kid: row['linkstkid'] })),
    ),
  );

interface IpoListsProps {
  isShown: boolean;
  tab: BusinessType | undefined;
}

export function IpoLists({ isShown, tab }: IpoListsProps) {
  // Anything but the bond tab counts as shares, an undefined tab included.
  const kind: IssueKind = tab === 'ipo_bond' ? 'ipo_bond' : 'ipo';
  // The contents made here close over isShown, so it has to be a dependency. Without it the
  // answered tabs would keep the old value and not ask again on return.
  const tabs = useMemo((): readonly DayTab[] => {
    const answered = (
      id: string,
      label: string,
      describe: () => ListDescription<SearchFilterKey>,
      hasTicks = false,
    ): DayTab => ({
      ...{ id, label },
      content: (toolbar) => <Answered {...{ id, describe, toolbar, isShown, hasTicks }} />,
    });
    return [
      {
        ...{ id: 'IPOInstrPre', label: `${issueWords[kind]}预览`, isOpen: true },
        content: (toolbar) => <Preview {...{ kind, toolbar }} />,
      },
      {
        ...{ id: 'IPOInstrDetail', label: '申购指令', isSource: true },
        describe: () => subscriptions(dayLists.instructions(actions), records),
      },
      {
        ...{ id: 'IPOQueryOrder', label: '申购委托' },
        describe: () => subscriptionOrders(dayLists.orders(), records),
      },
      answered('IPOQueryChecked', '中签查询', wonIssues, true),
      answered('IssueToBeListed', '发行待上市', unlistedIssues),
      messageTab('MsgQry'),
    ];
  }, [kind, isShown]);
  return <DayTabs tabs={tabs} isShown={isShown} />;
}

interface AnsweredProps {
  id: string;
  describe(): ListDescription<SearchFilterKey>;
  toolbar: Element | null;
  isShown: boolean;
  hasTicks: boolean;
}

/** Asked anew whenever it is seen again: the page lives on behind its tab. */
function Answered({ id, describe, toolbar, isShown, hasTicks }: AnsweredProps) {
  // The effect below depends on the page, so tradePage has to give the same one for an id at each
  // render; a new one every time would reload every time.
  const page = tradePage(id, describe);
  useEffect(() => {
    if (isShown) page.reload();
  }, [page, isShown]);
  return <ListPanel {...{ page, toolbar, hasTicks }} />;
}

/**
 * The shortest time between two renewals of the plan, so that a burst of pushes doesn't
 * recalculate it for each one.
 */
const FOLLOWS = 500;

function Preview({ kind, toolbar }: { kind: IssueKind; toolbar: Element | null }) {
  const { desk } = issueDesks()[kind];
  const page = useMemo(() => {
    // A plan has a row for each pairing of account and issue, so neither alone is a key. Account
    // 1001 with code 730991 on market 1 becomes 1001_1_730991.
    const read = () =>
      inOrder(desk.plan().rows.map((row) => ({ ...row, kid: `${row.projectid}_${row.market}_${row.stkcode}` })));
    // One throttled function serves all the events, so they share a single interval. The returned
    // store ends the listening when it is disposed of.
    const follow = () => {
      const renew = throttle(desk.renew, systemClock, FOLLOWS);
      const listening = new DisposableStore();
      for (const event of [storeEvent.CalcInstrChange, storeEvent.FundProjectCombChange]) {
        listening.add(tradeCacheStore.on(event, renew));
      }
      listening.add(tradeCacheStore.untold.onDoubt(renew));
      return listening;
    };
    const list = subscriptionPreview(kind, { ...rowHost, source: followedSource(read, follow) });
    return newList(list, createCatalog({ tabIndex: list.name }));
  }, [kind, desk]);
  // Runs when another kind brings a new page as well as on leaving, so the replaced list doesn't
  // go on listening.
  useEffect(() => () => page.dispose(), [page]);
  return <ListPanel key={kind} page={page} toolbar={toolbar} hasTicks={false} />;
}
