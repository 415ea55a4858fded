/*
 * Shows the page for funds sold over the counter: an order form beside the facts of the product,
 * with tabs for the day's lists below. One store per user feeds both form and facts, and it is
 * handed order() to carry out. An order goes through a check, then signing if it is a purchase,
 * then a question that sends it through fundManage. Redeeming from the holdings tab goes to the
 * same store, and dayLists makes it renew what it knows about the product.
 */
import { CacheStore, checkCWStockInfo, type MenuPageProps, User } from '@ob/renderer';
import {
  accountBusiFlag,
  answerRows,
  bsFlagConst,
  canTrade,
  PBDicts as F,
  formatMoneyDefault,
  formatMoneyToNumber,
  formatQty,
  marketType,
  PB_MENU,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  type FormLine,
  FormView,
  HGROUP,
  ListPanel,
  Loader,
  openInForm,
  SubmitButton,
  tellOutcomes,
  VGROUP,
  View,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { checkCompliance, openQuestion } from '../../confirm-popups/page/declared-question';
import { dayLists } from '../../data/page/day-lists';
import { seenBooks } from '../../data/page/seen-accounts';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { useLoaded } from '../../data/page/use-loaded';
import { perUser, useUser } from '../../data/page/user';
import { approveExecConfirm } from '../../disclosures/page/fund-signing';
import { listHost, rowHost, tradePage } from '../../lists/page/list-host';
import { declaredHost } from '../../order-entry/page/declared-host';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { dayTabsOf, messageTab, orders } from '../../query-panels/page/query-tabs';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { cancelAs, orderActions } from '../../workflow/page/list-actions';
import { fundHoldings } from '../common/fund-holdings';
import { fundInstructions, fundOrders } from '../common/fund-orders';
import { categoryNames, limitsOf, phaseOf } from '../common/fund-product';
import { bonusWays, PublicFundSubscription, ways } from '../common/public-fund-subscription';
import '../../order-entry/page/order-page.css';
import '../../order-entry/page/order-form.css';
import './public-fund.css';

// Products over the counter: bought for an amount, given back in shares.

const NAME = '场外基金';
const { fundManage } = orderRulesRegistry;

/**
 * The callbacks name serves and order, which stand further down. That works because they are
 * looked up when the store is made or used, after the module has run.
 */
const storeOf = perUser(() => {
  const store = new PublicFundSubscription({
    ...{ ...seenBooks, ask, order },
    // who signs for a client whose password the firm doesn't have has signed in vain
    serves: (account) => serves(account) && (!User.isFreeAccoutUser() || canTrade(account, { isAgency: true })),
    // Results are limited to 50 and to the over-the-counter market, so a search here doesn't offer
    // shares.
    search: (text) => CacheStore.searchStocks(text, { limit: 50, filter: ({ market }) => market === marketType.CW }),
  });
  // what a product takes from each client, and whether it does, may be another today
  dayLists.add(() => store.renew());
  return store;
});

/** Signed for first, where somebody has to; then asked about. */
async function order(store: PublicFundSubscription): Promise<void> {
  // These are taken before the first await. What is checked, signed and sent below therefore stays
  // one and the same order, even if the form changes meanwhile.
  const { value, isPurchase, form } = store;
  // whatever is chosen while something is checked or signed
  const bonus = isPurchase && bonusWays.find((way) => way.value === form.values.bonusWay);
  const [projectid, bsflag] = [value['projectid'], textOf(value['bsflag'])];
  // Comes before signing, so nobody is asked to sign for an order that is stopped here.
  if (!(await declaredHost.vaildNextFlow([projectid], bsflag, marketType.CW))) return;
  // A redemption needs no signature and gets an empty record, which is truthy and lets the order
  // go on. A purchase left unsigned gives undefined and ends it without a message.
  const signed = isPurchase ? await sign(value) : {};
  if (!signed) return;
  // What signing returns is spread last and wins over a field of the same name in the order.
  const row = { ...value, ...signed };
  const amount = isPurchase
    ? { title: '申购金额', value: ({ instramt }: TradeRow) => `${formatMoneyDefault(instramt)} 元` }
    : { title: '赎回份额', value: ({ instrqty }: TradeRow) => `${formatQty(instrqty)} 份` };
  const name = `${NAME}${isPurchase ? '申购' : '赎回'}`;
  const outcome = await openQuestion({
    ...{ name, hasNoRemark: true },
    business: {
      sides: ways.map((way, index) => ({ ...way, theme: index ? 'sell' : 'buy' })),
      subject: [{ title: '产品', value: ({ stkcode, stkname }) => `${textOf(stkcode)} ${textOf(stkname)}` }, amount],
    },
    details: [
      { title: '分红方式', value: () => (bonus ? bonus.label : '') },
      { title: '推荐人', value: ({ recommender }) => textOf(recommender) },
    ],
    tips: store.errorFund ? [CONTRADICTION] : [],
    // A purchase has instramt and a redemption instrqty, so num is the amount for one and the
    // number of shares for the other. The direction is repeated as bsFlag, spelled differently
    // from the bsflag already in the row.
    input: () => ({ ...row, bsFlag: bsflag, num: row.instramt ?? row.instrqty }),
    ready: checkCompliance,
    send: (input) => fundManage.instrOrder([input], Boolean(input['risk_precalc'])),
  });
  // Without an outcome, or with one that was kept, the form stays as it was typed.
  if (!outcome || outcome.state === 'kept') return;
  // After success the number alone is emptied, so product and account remain for another order.
  // Other outcomes are reported and leave the number in place.
  if (outcome.state === 'done') form.set({ num: '' });
  else tellOutcomes(NAME, [outcome]);
}

const CONTRADICTION = '该产品的限额信息存在矛盾（下限高于上限），请以委托结果为准';

/** What the order carries of it; nothing when something was left unsigned. */
async function sign({ projectid, bsflag, stkcode, market }: TradeRow): Promise<TradeRow | undefined> {
  // The result of signing is a map by this key. As one row is signed at a time, a constant is
  // enough, provided the row and the lookup below use the same one.
  const kid = 'public-fund';
  const row = {
    ...{ [F.FN_KID]: kid, [F.FN_PROJECTID]: projectid, [F.FN_BSFLAG]: bsflag },
    ...{ [F.FN_STKCODE]: stkcode, [F.FN_MARKET]: market },
  };
  return (await approveExecConfirm([row], PB_MENU.FUND_MANAGEMENT)).get(kid);
}

const PublicFundForm = observer(function PublicFundForm({
  store,
  isShown,
}: {
  store: PublicFundSubscription;
  isShown: boolean;
}) {
  const { form, isPurchase, available } = store;
  // Runs again when the page is shown after being hidden, so the cursor is back in the product
  // field.
  useEffect(() => {
    if (isShown) form.focus('stock');
  }, [form, isShown]);
  // Undefined means not known and leaves the note empty, while an available 0 is still told as a
  // number.
  const told =
    available === undefined
      ? ''
      : isPurchase
        ? `可用 ${formatMoneyDefault(available)} 元`
        : `可赎回 ${formatQty(available)} 份`;
  const rows: FormLine<typeof form.values>[] = [
    ...(['opType', 'stock', 'projectid'] as const),
    { fields: ['num'], note: () => told },
    ...(['bonusWay', 'recommender'] as const),
  ];
  return (
    <section className="order-form declared" aria-label={NAME}>
      <FormView form={form} rows={rows} side={isPurchase ? 'buy' : 'sell'} steps={steps}>
        <SubmitButton form={form} kind={isPurchase ? 'buy' : 'sell'} size="l">
          {isPurchase ? '申购' : '赎回'} <small>Enter</small>
        </SubmitButton>
      </FormView>
    </section>
  );
});

/**
 * Read when the form renders, by which time the module has run, so it may stand below the
 * component that uses it.
 */
const steps = ['stock', 'projectid', 'num'];

/** What is to be known before an order. */
const ProductFacts = observer(function ProductFacts({ store }: { store: PublicFundSubscription }) {
  const { quetoInfo, customFundType, stock, fault } = store;
  // Before the product has been told, these are undefined, and the lines that depend on them show
  // '--'.
  const { product, limits, isPerson } = quetoInfo ?? {};
  const phase = product ? phaseOf(product) : '';
  // An investor whose kind isn't known is treated as an organisation, both in the limits taken
  // here and in the labels below.
  const told = product && limitsOf(limits, phase, isPerson ?? false);
  const kind = isPerson ? '个人' : '机构';
  const way = phase === bsFlagConst.JJRG ? '认购' : '申购';
  // The wording falls back to 申购 when there is no phase. The phase line therefore tests phase
  // itself, or it would name a stage nobody has told.
  const lines = [
    ['产品类别', customFundType && categoryNames[customFundType]],
    ['基金规模', store.endFundAssetNav],
    ['业绩基准', store.perfBen],
    ['交易阶段', phase && way],
    [`${kind}首次${way}下限`, told?.firstLeast],
    [`${kind}单笔${way}下限`, told?.singleLeast],
    [`${kind}单笔${way}上限`, told && mostText(told.singleMost)],
    [`${kind}单日${way}上限`, told && mostText(told.dayMost)],
  ] as const;
  return (
    <section className="tm-section public-fund-facts">
      <header>
        <b>{stock ? `${stock.name} ${stock.stkcode}` : '产品信息'}</b>
      </header>
      {fault && <p className="fault">产品信息加载失败：{fault}</p>}
      {store.errorFund && <p className="fault">{CONTRADICTION}</p>}
      <dl>
        {lines.map(([title, value]) => (
          <div key={title}>
            <dt>{title}</dt>
            <dd>{value || '--'}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
});

/**
 * A ceiling of 0 means that there is none: '0.00' reads 不限, while '500.00' is shown as it is.
 */
const mostText = (text: string) => (formatMoneyToNumber(text) === 0 ? '不限' : text);

const isMeant = (row: TradeRow) => textOf(row[F.FN_MARKET]) === marketType.CW;
/**
 * Used both for the accounts the order form serves and for those whose fund holdings are asked
 * for, so a change here affects both.
 */
const serves = ({ busiflag }: { busiflag?: unknown }) =>
  busiflag === accountBusiFlag.otcfund || busiflag === accountBusiFlag.stock;

/**
 * The lists want plain rows, so the answer is unpacked here. The store is given the bare ask,
 * because it looks at the whole answer.
 */
const asked = {
  ask: async (funcid: number, params: TradeRow) => answerRows(await ask(funcid, params)),
  fundAccounts: () => tradeCacheStore.getAsset().filter(serves),
};
const orderList = () =>
  fundOrders({
    ...{ ...listHost(orders, orderActions), ...asked },
    // A fund that the cache doesn't know gets an empty name rather than an error.
    fundName: (stkcode) => (stkcode ? textOf(CacheStore.stock(marketType.CW, stkcode)?.name) : ''),
  });

/**
 * The store is looked up at the time of the click, so the holding goes to the form of the current
 * user.
 */
const redeem = (holding: TradeRow) => void storeOf().redeem(holding);

/**
 * The order tab is found by its id and gets the fund list in place of its own; other tabs pass
 * unchanged. If that id were renamed, the replacement would silently stop.
 */
const tabs: readonly DayTab[] = [
  ...dayTabsOf('fundManage', isMeant, {
    actions: [cancelAs('otcfundCancelOrder')],
    change: fundInstructions,
  }).map((tab) => (tab.id === 'instrOrderQry' ? { ...tab, describe: orderList } : tab)),
  {
    ...{ id: 'instrHoldQry', label: '持仓' },
    content: (toolbar) => (
      <ListPanel
        page={tradePage('fundManage.holdings', () => fundHoldings({ ...rowHost, ...asked, open: openInForm(redeem) }))}
        toolbar={toolbar}
        hasTicks={false}
      />
    ),
  },
  messageTab('msgQry'),
];

export default function PublicFundPage({ isShown }: MenuPageProps) {
  const user = useUser();
  const isReady = useLoaded(checkCWStockInfo);
  // Both hooks stand above this return, since React needs them called in the same order on each
  // render.
  if (!isReady) return <Loader tip="基金信息加载中" />;
  const store = storeOf();
  // A change of user changes the key, so React builds the page anew and no component state is
  // carried over.
  return (
    <VGROUP key={String(user)} id="fundManagePage" className="order-page">
      <View height={360}>
        <HGROUP id="fundManagePage:order">
          <View width={360}>
            <PublicFundForm {...{ store, isShown }} />
          </View>
          <View>
            <ProductFacts store={store} />
          </View>
        </HGROUP>
      </View>
      <DayTabs tabs={tabs} isShown={isShown} />
    </VGROUP>
  );
}
