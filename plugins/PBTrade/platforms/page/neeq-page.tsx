/*
 * Builds the page for agreed transfers of preferred shares: order forms, the accounts that may
 * take part, the declarations of others, and the day's lists. Forms and account list share one
 * order, so opening an account puts it into the form. Confirming a declaration takes another path:
 * a `PreferredAnswer` is made from the row, `openQuestion` checks and sends it, and the outcome is
 * noted before the list reloads. The same `rules` and `serves` apply on both paths.
 */
import { firmToday, type MenuPageProps, OrderBook, User } from '@ob/renderer';
import {
  accountNameOf,
  BusinessCatalog,
  columnTable,
  DisposableStore,
  PBDicts as F,
  isPreferredStockAssign,
  opTypeConst,
  PB_MENU,
  type SourceTarget,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { FormView, ListPanel, ListTabs, newList, openInForm, tellOutcomes, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo, useState } from 'react';
import { checkCompliance, openQuestion } from '../../confirm-popups/page/declared-question';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { instructionsOfToday } from '../../data/page/use-instructions';
import { createCatalog } from '../../lists/page/filter-host';
import { tradePage } from '../../lists/page/list-host';
import { type DeclaredOrder, declared } from '../../order-entry/common/declared-order';
import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { declaredHost } from '../../order-entry/page/declared-host';
import { followedSource } from '../../order-entry/page/followed-rows';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { doubtOfOnce } from '../../rules/common/answered-once';
import { SentAnswers } from '../../rules/common/sent-answers';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { cancelInstructions } from '../../workflow/page/list-actions';
import { confirmationsAmong, PreferredAnswer, preferredDeclarations } from '../common/preferred-answer';
import { mayTransfer, type PreferredDesk, preferredForms, rulesOf } from '../common/preferred-shares';
import { agreedParts } from './agreed-parts';

// The page of the third board: transfers of preferred shares that two sides agree on.

const serves: PreferredDesk['serves'] = (account) =>
  mayTransfer(account, { isAgency: User.isFreeAccoutUser(), traded: User.PB_CANTRADEPID });

const rules = orderRulesRegistry.neeq.preferredStockAssign;
const forms = preferredForms({ rules, serves });
/**
 * Just the controls are borrowed from the agreed forms; beside these forms stands the order book
 * instead of the bond calculator.
 */
const { controlsOf } = agreedParts;

/**
 * The key gives each business its own `Offered`, so switching the form starts with a new account
 * list and the first tab.
 */
const PreferredPanel = ({ isShown }: { isShown: boolean }) => (
  <DeclaredDesk
    {...{ name: 'preferred_stock_assign', forms, isShown, ...(controlsOf && { controlsOf }) }}
    beside={(order) => <OrderBook source={order} target={order} />}
  >
    {(order) => <Offered key={order.business.name} order={order} />}
  </DeclaredDesk>
);

/** The user's accounts, and what others want of them. */
const Offered = observer(function Offered({ order }: { order: DeclaredOrder }) {
  const [value, setValue] = useState('accounts');
  const accounts = useMemo(() => newList(accountList(order), createCatalog({ tabIndex: 'neeq.accounts' })), [order]);
  // Pairs with the memo above: when the order changes or the panel goes, the list made for the old
  // order is disposed of. Without this its subscriptions to the cache could outlive it.
  useEffect(() => () => accounts.dispose(), [accounts]);
  return (
    <ListTabs
      {...{ label: '账户与申报', value, onChange: setValue }}
      tabs={[
        {
          ...{ id: 'accounts', label: '账户' },
          content: (toolbar) => <ListPanel page={accounts} {...{ toolbar, hasTicks: false }} />,
        },
        {
          ...{ id: 'declared', label: '对手方申报' },
          content: (toolbar) => <ListPanel page={declarations()} {...{ toolbar, hasTicks: false }} />,
        },
      ]}
    />
  );
});

/**
 * Names a column that the account itself lacks; `read` works it out from the holdings of the
 * chosen security.
 */
const AVAILABLE = 'available';
const accountColumns = columnTable([
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', minWidth: 150 },
  { title: F.FN_EX_FUNDACCT, label: '资金账户', width: 96 },
  { title: F.FN_T1INSASSETAVL, label: '可用资金', dataType: 'money', width: 116, sortable: true },
  { title: AVAILABLE, label: '可卖数量', dataType: 'number', width: 84, sortable: true },
]);

/** One that is opened is the one that declares. */
function accountList(order: DeclaredOrder): Parameters<typeof newList>[0] {
  // Takes a fresh picture of the served accounts. Without a chosen security the sellable quantity
  // stays undefined and the cell has no number; with one, an account that holds none of it gets 0.
  // `kid` is the id as text, while `projectid` keeps its own type for the form.
  const read = () => {
    const { stock } = order;
    return tradeCacheStore
      .getAsset()
      .filter(serves)
      .map((account) => ({
        ...{ kid: textOf(account.projectid), projectid: account.projectid },
        [F.FN_FUNDNAME_PROJECTNAME]: accountNameOf(account),
        [F.FN_EX_FUNDACCT]: account['exfundacct'],
        [F.FN_T1INSASSETAVL]: account.detail?.[F.FN_T1INSASSETAVL],
        [AVAILABLE]:
          stock && (tradeCacheStore.holding(account.projectid, stock.market, stock.stkcode)?.[F.FN_T0STKAVL] ?? 0),
      }));
  };
  // money and holdings move without the form
  const follow = ({ rows, accepts }: SourceTarget) => {
    // Collects both subscriptions so that whoever follows the list can end them with one object.
    const watching = new DisposableStore();
    for (const event of [storeEvent.CalcFundProjectCombChange, storeEvent.CalcStkholdChange]) {
      // Either event replaces all rows, as money and quantity stand in the same row and `read` is
      // the single place that puts them together.
      watching.add(tradeCacheStore.on(event, () => rows.replace(read(), accepts)));
    }
    return watching;
  };
  // Sorted with the largest sellable quantity first. Opening a row doesn't open a page: it chooses
  // that account in the order.
  return {
    ...{
      name: 'neeq.accounts',
      source: followedSource(read, follow),
      columns: accountColumns,
      values: {},
      filters: [],
    },
    sort: { sortKey: AVAILABLE, asc: false },
    open: openInForm(({ projectid }) => order.choose({ projectid: projectid as number })),
    empty: '没有可用于优先股转让的账户',
  };
}

/**
 * Lives as long as the module, not the question, so a second attempt at the same declaration still
 * finds what was sent before.
 */
const sent = new SentAnswers(doubtsOfToday('PreferredAnswer'), firmToday);

/**
 * Both the tab and the reload after an answer get their list here, under one name.
 */
const declarations = () =>
  tradePage('neeq.preferredDeclarations', () =>
    preferredDeclarations({
      ...{ ask, clock: systemClock, confirm: (declaration) => void confirmDeclaration(declaration) },
      lacksRow: () => toast({ type: 'warning', content: '请先选中一条申报' }),
    }),
  );

/** What the question says goes out, with the side of who confirms. */
async function confirmDeclaration(declaration: TradeRow): Promise<void> {
  // Looked up in the cache when the answer asks for it; an unknown security goes through `textOf`
  // as undefined.
  const stktype = (market: string, stkcode: string) => textOf(tradeCacheStore.stock(market, stkcode)?.stktype);
  const answer = new PreferredAnswer(declaration, { rules, serves, stktype });
  const name = '优先股协议转让确认';
  const key = textOf(declaration['kid']);
  // Guards against confirming one declaration twice. It looks at the answers noted in `sent` and
  // at today's instructions that confirm this declaration, so one entered elsewhere can count too.
  const doubtAbout = () => {
    const { cameSince, ...doubt } = doubtOfOnce(sent, {
      ...{ key, nameOf: () => '已有确认指令', found: () => confirmationsAmong(instructionsOfToday(), declaration) },
      question: (before) => `已提交过对该申报的确认（${before}），请先核对指令`,
      since: () => '该申报已有确认指令，本次未提交，请核对指令',
    });
    // `doubtOfOnce` speaks of keys, the question of rows. There is one key here, so the result is
    // all or nothing: if a confirmation has turned up for it, all rows are held back, otherwise
    // none.
    return { ...doubt, cameSince: (rows: readonly TradeRow[]) => (cameSince([key]).length ? rows : []) };
  };
  const outcome = await openQuestion({
    ...{ name, label: '确认', business: { ...declared, unit: '股' }, input: () => answer.input },
    ...{ tips: [], doubtAbout },
    details: [
      { title: '对方席号', value: (input) => textOf(input['targetSeat']) },
      { title: '约定编号', value: (input) => textOf(input['contractNo']) },
    ],
    open: { form: <AnswerForm answer={answer} />, fields: answer.fields, terms: answer },
    // Runs two checks in order. If the next step of the workflow isn't allowed, the compliance
    // check is skipped and undefined is returned.
    async ready(input) {
      const [bsflag, market] = [textOf(input['bsFlag']), textOf(input['market'])];
      const mayGo = await declaredHost.vaildNextFlow([input['projectid']], bsflag, market);
      return mayGo ? checkCompliance(input) : undefined;
    },
    send: (input) => rulesOf(rules).send(input),
  });
  // Without an outcome there is nothing to note, and the list stays as it is.
  if (!outcome) return;
  // Noted under the declaration's key, before anything is told or reloaded, so that the next
  // question about it can name this attempt.
  sent.note(key, name, outcome);
  // An unknown outcome is told explicitly, because the instruction may or may not have arrived.
  if (outcome.state === 'unknown') tellOutcomes(name, [outcome]);
  declarations().reload();
}

const AnswerForm = observer(function AnswerForm({ answer }: { answer: PreferredAnswer }) {
  const { form, side } = answer;
  // Runs after the first drawing, when the account field is there to receive the cursor.
  useEffect(() => form.focus('projectid'), [form]);
  return <FormView form={form} side={side === opTypeConst.Sale ? 'sell' : 'buy'} rows={[...answer.fields]} />;
});

/**
 * Narrows the day's lists to the flags of preferred share transfers.
 */
const isMeant = (row: TradeRow) => isPreferredStockAssign(textOf(row[F.FN_BSFLAG]));

const tabs: readonly DayTab[] = [
  ...dayTabsOf('neeq', isMeant, { actions: [cancelInstructions] }),
  { id: 'instrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  ...[monitorTab, messageTab('msgQry')],
];

/**
 * The tab's `forms` is empty because `PreferredPanel` brings its own from the module's constant.
 */
const parts: OrderPageParts = {
  catalog: BusinessCatalog.neeq,
  tabs: [{ type: 'preferred_stock_assign', menuid: PB_MENU.NEEQ_PREFERRED_STOCK_ASSIGN, forms: [] }],
  panels: { preferred_stock_assign: PreferredPanel },
  height: 430,
  formHeight: 368,
  Lists: ({ isShown }) => <DayTabs tabs={tabs} isShown={isShown} />,
};

export default function NeeqPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
