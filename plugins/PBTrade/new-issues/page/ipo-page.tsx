/*
 * Configures the common order page for new issues: a tab for shares and one for bonds, each with
 * the issues on the left and the accounts on the right, and the lists below. The panels pass no
 * state to each other; they take it from the desk of their kind, where ticked issues and ticked
 * accounts meet.
 */
import { type MenuPageProps, PB_MENU } from '@ob/renderer';
import { HGROUP, View } from '@ob/ui';
import { useUser } from '../../data/page/user';
import { AccountsPanel } from '../../order-entry/page/accounts/accounts-panel';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import type { IssueKind } from '../common/issue-desk';
import { IpoLists } from './ipo-lists';
import { IpoTodayList } from './ipo-today-list';
import { issueDesks } from './issue-desks';

interface DeskProps {
  isShown: boolean;
}

/** Today's issues beside the accounts that subscribe to them. */
function Desk({ kind, isShown }: DeskProps & { kind: IssueKind }) {
  return (
    <HGROUP id={`${kind}Page:order`}>
      <View width={560}>
        <IpoTodayList tabIndex={kind} isShown={isShown} />
      </View>
      <View className="beside-form">
        <AccountsPanel accounts={issueDesks()[kind].accounts} order={undefined} />
      </View>
    </HGROUP>
  );
}

/**
 * Defined once outside any render: a component created while rendering would be a new type each
 * time, and React would mount the panel afresh.
 */
const Shares = (props: DeskProps) => <Desk kind="ipo" {...props} />;
const Bonds = (props: DeskProps) => <Desk kind="ipo_bond" {...props} />;

const parts: OrderPageParts = {
  catalog: 'ipo',
  tabs: [
    { type: 'ipo', menuid: PB_MENU.IPO_PURCHASE, forms: [] },
    { type: 'ipo_bond', menuid: PB_MENU.IPO_BONDPURCHASE, forms: [] },
  ],
  panels: { ipo: Shares, ipo_bond: Bonds },
  noAlgorithms: true,
  ...{ height: 380, formHeight: 300, Lists: IpoLists },
};

/** New shares and new bonds: many accounts subscribe in one go. */
export default function IpoPage({ isShown }: MenuPageProps) {
  // Another user means another key, so the page is built anew and no component state of the former
  // user remains.
  const user = useUser();
  return <OrderPage key={String(user)} parts={parts} isShown={isShown} />;
}
