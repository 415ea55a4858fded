/*
 * Keeps one form store per user id and draws the whole page from it. The form writes into that
 * store, the order book reads the chosen stock back out of it, and the query tabs get the same
 * store, so the parts agree without handing values to each other. An order leaves through the
 * store's order callback, where the questions about repeats and the signed contract come before
 * doOrder.
 */
import { type MenuPageProps, OrderBook, PB_MENU, User } from '@ob/renderer';
import { BusinessType } from '@ob/trade';
import { FormView, HGROUP, SubmitButton, toast, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { conditionDesk, conditionQuestions } from '../../conditions/page/condition-desk';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useUser } from '../../data/page/user';
import { AccountsBeside } from '../../order-entry/page/accounts/accounts-beside';
import { searchSecurities } from '../../order-entry/page/order-host';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { useQuote } from '../../workflow/page/instr-detail';
import { hasLimit, LimitUpTradeStore } from '../common/limit-up-form';
import { checkNewContractSigned } from './condition-agreement';
import { LimitUpTradeQueryTabs } from './limit-up-lists';
import '../../order-entry/page/order-form.css';

// Strategies that buy at the upper limit: their form, the book of their share and the accounts, and below how they get on.

const stores = new Map<unknown, LimitUpTradeStore>();

/** What a user has typed is there as long as the window is. */
function limitUpStore(): LimitUpTradeStore {
  // The user id is read anew on each call, so a render after a change of user picks that user's
  // store.
  const { uid } = User.PB_USERINFO;
  const known = stores.get(uid);
  if (known) return known;
  const { cache, isAllowed, nextOperator, manageConditionOrder } = conditionDesk;
  const store = new LimitUpTradeStore({
    ...{ cache, isAllowed, nextOperator, manageConditionOrder },
    // The search offers only securities for which hasLimit holds against the same cache that the
    // store gets.
    search: (text) => searchSecurities(text, { admits: (security) => hasLimit(cache, security) }),
    async order(one) {
      // whether the first one stands may be heard while he signs, too
      const isSigned = async () => {
        // Turns the callback style of checkNewContractSigned into a yes or no. Its doOrder places
        // nothing here, it only notes the consent; if it is not called before the promise
        // resolves, the answer stays false.
        let isAgreed = false;
        await checkNewContractSigned({
          validate: () => one.validate(),
          showError: (errorMsg) => one.showError(errorMsg),
          async doOrder() {
            isAgreed = true;
          },
        });
        return isAgreed;
      };
      // Both waits end before the order goes out, and a falsy answer from mayRepeat drops it.
      if (await conditionQuestions.mayRepeat([one.order], isSigned)) await one.doOrder();
    },
    done: () => toast({ type: 'success', content: '打板策略已提交，进度见今日监控' }),
  });
  stores.set(uid, store);
  return store;
}

const Desk = observer(function Desk() {
  const { formData } = limitUpStore();
  return (
    <HGROUP id="limitUpPage:order">
      <View width={380} className="order-form declared">
        <FormView form={formData} name="limitUpTrade" side="buy">
          <SubmitButton form={formData} kind="buy" size="l">
            买入 <small>Enter</small>
          </SubmitButton>
        </FormView>
      </View>
      <View width={260}>
        <Book />
      </View>
      <View className="beside-form">
        <AccountsBeside name={BusinessType.limitUpTrade} />
      </View>
    </HGROUP>
  );
});

const Book = observer(function Book() {
  // Without a stock, market and code become empty strings, so useQuote still runs on each render
  // as a hook must; the security is not looked up then and prices show two decimals.
  const stock = limitUpStore().formData.$('stock').value || undefined;
  const { market = '', stkcode = '' } = stock ?? {};
  const { quote, fault } = useQuote(market, stkcode);
  const security = stkcode ? tradeCacheStore.stock(market, stkcode) : undefined;
  return (
    <OrderBook
      source={{ stock, quote, quoteFault: fault, decimals: security?.precision ?? 2, security }}
      isHideSettings
    />
  );
});

const parts: OrderPageParts = {
  catalog: 'limitUpTrade',
  tabs: [{ type: 'limitUpTrade', menuid: PB_MENU.LIMIT_UP_TRADE, forms: [] }],
  panels: { limitUpTrade: Desk },
  noAlgorithms: true,
  ...{ height: 400, formHeight: 340 },
  Lists: ({ isShown }) => <LimitUpTradeQueryTabs form={limitUpStore()} isShown={isShown} />,
};

export default function LimitUpPage({ isShown }: MenuPageProps) {
  const user = useUser();
  // A new user changes the key, so React mounts the page afresh and drops its component state. The
  // form stores live outside React and survive this.
  return <OrderPage key={String(user)} parts={parts} isShown={isShown} />;
}
