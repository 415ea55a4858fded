/*
 * Lays out the page with its three tabs: password service, votes and common businesses. `parts`
 * gives `OrderPage` a panel for each tab and the lists that go with them. A panel takes its store
 * and accounts from `universalDesks`, so these are shared with whatever else reads the desks of
 * this user, while the choice between two forms is kept in the panel itself.
 */
import { type MenuPageProps, OrderBook, PB_MENU } from '@ob/renderer';
import { HGROUP, RadioGroup, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useUser } from '../../data/page/user';
import { AccountsPanel } from '../../order-entry/page/accounts/accounts-panel';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { type UniversalType, universalDesks } from './universal-desks';
import { UniversalTradeForm } from './universal-form';
import { UniversalTradePanels } from './universal-lists';
import '../../order-entry/page/order-panel.css';

interface DeskProps {
  isShown: boolean;
}

/**
 * `menu` picks the accounts and names the layout, so it has to be a key of the desks' `accounts`.
 * `forms` must not be empty, because its first entry is the one shown at the start.
 */
interface UniversalDeskProps extends DeskProps {
  menu: 'composite_trade_common' | 'composite_trade_universal';
  forms: readonly { readonly value: UniversalType; readonly label: string }[];
}

/** The forms of a tab, with the book and the accounts that they are for. */
const UniversalDesk = observer(function UniversalDesk({ menu, forms, isShown }: UniversalDeskProps) {
  // The form is keyed by this type, so a switch mounts a new one; what was typed before stays in
  // its store.
  const [type, setType] = useState(forms[0]!.value);
  // The chosen type is itself the key of the store. Its `showFlag` also decides who bears
  // `beside-form`: the book when it is shown, otherwise the accounts. Just one element has the
  // class at a time, and the form looks for it by that name.
  const { [type]: store, accounts } = universalDesks();
  return (
    <HGROUP id={`${menu}:order`}>
      <View width={330}>
        <section className="order-panel" aria-label="下单">
          <header className="transfer">
            {forms.length > 1 ? (
              <RadioGroup joined label="业务类型" options={forms} value={type} onChange={setType} />
            ) : (
              <b>{forms[0]!.label}</b>
            )}
            <button
              type="button"
              className="show-book"
              tabIndex={-1}
              aria-pressed={store.showFlag}
              onClick={() => store.toggleShow()}
            >
              盘口
            </button>
          </header>
          <UniversalTradeForm key={type} {...{ type, store, isShown }} />
        </section>
      </View>
      {store.showFlag && (
        <View className="beside-form" width={232}>
          <OrderBook source={store} target={store.chosen && store} isOnlySupportSetPrice isHideSettings />
        </View>
      )}
      <View className={store.showFlag ? undefined : 'beside-form'}>
        <AccountsPanel accounts={accounts[menu]} order={undefined} />
      </View>
    </HGROUP>
  );
});

/** Nothing is traded here, so there is no book. */
function PasswordService({ isShown }: DeskProps) {
  // This store is no source for a book, so the accounts bear `beside-form` at all times.
  const { passwordService, accounts } = universalDesks();
  const type = 'composite_trade_password_service';
  return (
    <HGROUP id={`${type}:order`}>
      <View width={330}>
        <section className="order-panel" aria-label="下单">
          <header className="transfer">
            <b>深交所服务密码</b>
          </header>
          <UniversalTradeForm {...{ type, isShown }} store={passwordService} />
        </section>
      </View>
      <View className="beside-form">
        <AccountsPanel accounts={accounts[type]} order={undefined} />
      </View>
    </HGROUP>
  );
}

/**
 * Two forms, so the header offers a choice between them. Both work on the accounts of this one
 * menu.
 */
const Common = (props: DeskProps) => (
  <UniversalDesk
    menu="composite_trade_common"
    forms={[
      { value: 'universal_trade', label: '交易业务' },
      { value: 'universal_behavior', label: '非交易业务' },
    ]}
    {...props}
  />
);
/**
 * With a single form the header shows its label in place of the choice.
 */
const Votes = (props: DeskProps) => (
  <UniversalDesk menu="composite_trade_universal" forms={[{ value: 'universal_vote', label: '投票' }]} {...props} />
);

/**
 * Made once outside the component, so the panels keep their identity from render to render and are
 * not mounted anew. It reads `Common` and `Votes` as the module loads, so they have to stand above
 * it. Each `type` in `tabs` has its panel under the same name.
 */
const parts: OrderPageParts = {
  catalog: 'universal',
  tabs: [
    { type: 'composite_trade_password_service', menuid: PB_MENU.COMPOSITE_TRADE_PASSWORD_SERVICE, forms: [] },
    { type: 'composite_trade_universal', menuid: PB_MENU.COMPOSITE_TRADE_UNIVERSAL, forms: [] },
    { type: 'composite_trade_common', menuid: PB_MENU.COMPOSITE_TRADE_COMMON, forms: [] },
  ],
  panels: {
    composite_trade_password_service: PasswordService,
    composite_trade_universal: Votes,
    composite_trade_common: Common,
  },
  noAlgorithms: true,
  Lists: UniversalTradePanels,
};

/** Businesses of the exchanges that have no screen of their own: the firm describes their forms. */
export default function UniversalPage({ isShown }: MenuPageProps) {
  // Used as the key of the page: another user gets a page mounted from scratch, without the
  // choices of the one before.
  const user = useUser();
  return <OrderPage key={String(user)} parts={parts} isShown={isShown} />;
}
