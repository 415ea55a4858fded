/*
 * Lists the running contracts of one business in tabs and offers the operations on them. Rows come
 * from the cached contracts; `recordsOf` adds the marks of operated contracts as a second cause
 * for redrawing. `hostOf` gives each list its actions, and an action checks the contract, opens
 * the operation and marks the contract once the outcome is done. `contracts` and `counts` belong
 * to the module, so they are shared by the tabs and outlive a single mount.
 */
import { CacheStore, User } from '@ob/renderer';
import {
  inTheEnd,
  type ListAction,
  type LiveRecords,
  liveSource,
  SYNC_ACCT_DATAFILTER,
  SYS_PARAMS,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { ListPanel, ListTabs, openInForm, pledgeCell, ShowMessageBox } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { byDay } from '../../lists/common/by-day';
import { cacheRecords, rowHost, tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { type AgreementBusiness, agreementBusinesses } from '../common/businesses';
import { type ContractListHost, contractList, PLEDGE } from '../common/contract-list';
import {
  type AgreementType,
  type BusinessDays,
  type ContractKind,
  contractKinds,
  isContractOf,
} from '../common/contracts';
import { MatureCount } from '../common/mature-count';
import { markOf } from '../common/operated';
import { type ContractOperation, refusalOf } from '../common/operation';
import { goToTradeOrder } from './declaring';
import { operatedContracts } from './operated';
import { operate } from './operation-popup';
import { partnersTabsOf } from './partners-tabs';
import { repoCalc, today } from './repo-calc';
import './contract-tabs.css';

const days: BusinessDays = { today, settledOn: (day) => repoCalc.getSettleDate(day) };
const contracts = byDay(
  cacheRecords(() => tradeCacheStore.getBuybackContract(), storeEvent.BuybackContractChange),
  { clock: systemClock, today },
);

/** What was operated looks different at once, in every window. */
const recordsOf = (type: AgreementType): LiveRecords => ({
  ...contracts,
  onChange(listener) {
    // A mark is not part of the contract row, so marking changes nothing in the cache. The rows of
    // the business are therefore reported as changed too, to have them drawn again.
    const changes = [
      contracts.onChange(listener),
      operatedContracts.onChange((changed) => {
        if (changed === type) listener([...contracts.all()].filter((row) => isContractOf(type, row)));
      }),
    ];
    // Both subscriptions end together; leaving one would keep calling a listener that is gone.
    return toDisposable(() => {
      for (const change of changes) change.dispose();
    });
  },
});

const actionOf = (business: AgreementBusiness, operation: ContractOperation): ListAction => ({
  ...{ id: `${business.type}.${operation.name}`, action: operation.name, caption: operation.caption },
  ...{ takesCurrent: true, log: ['[contractOpButtonBar]', `[${business.name}-${operation.caption}]`] },
  async run(rows) {
    const refuse = (text: string) => {
      ShowMessageBox('提示', text);
      return [];
    };
    if (rows.length > 1) return refuse('一次只能操作一笔合约，请只选中一笔');
    // Looked up again by `kid`, so the operation works on the contract as it is now and not on the
    // values of the displayed row.
    const contract = tradeCacheStore.getBuybackContract().get(textOf(rows[0]?.['kid']));
    // Also asked when the contract is no longer in the cache; the text that comes back is then
    // what the user reads.
    const refusal = refusalOf(operation, contract, days);
    if (refusal || !contract) return refuse(refusal);
    const outcome = await operate(business, operation, contract);
    const mark = () => operatedContracts.markOperatedAgreement(business.type, markOf(contract));
    if (outcome?.state === 'done') {
      // The mark is awaited before the action reports its rows as done.
      await mark();
      return rows;
    }
    // it may have gone well all the same
    if (outcome) {
      // Waits in the background for an outcome that was not done yet, and marks the contract if it
      // ends well after all. The action itself returns no rows meanwhile.
      void inTheEnd(outcome).then(({ state }) => {
        if (state === 'done') void mark();
      });
    }
    return [];
  },
});

/**
 * A kind with a `due` of its own offers the operations with the same `due`; a kind without one
 * offers all operations of the business.
 */
const hostOf = (business: AgreementBusiness, { due }: ContractKind): ContractListHost => ({
  ...{ ...rowHost, days, source: liveSource(recordsOf(business.type)), drawings: { [PLEDGE]: pledgeCell } },
  actions: business.operations.filter((one) => !due || one.due === due).map((one) => actionOf(business, one)),
  open: openInForm(({ kid }) => {
    // rows show some values otherwise than the contract has them
    const contract = tradeCacheStore.getBuybackContract().get(textOf(kid));
    // A contract that has left the cache since the row was drawn opens nothing.
    if (contract) void goToTradeOrder(business.type, contract);
  }),
  isOperated: (row) => operatedContracts.has(business.type, row),
  stktype: (row: TradeRow) => tradeCacheStore.stock(textOf(row['market']), textOf(row['stkcode']))?.stktype ?? '',
  hasAgreedNumbers: () => CacheStore.isOn(SYS_PARAMS.SZ_REPURCHASE_CBPCONFER_ID_SWITCH),
});

/**
 * Kept outside the component, so a count survives the panel being closed and opened again.
 */
const counts = new Map<string, MatureCount>();

/** One for as long as the user trades in this window. */
function matureCount(type: AgreementType): MatureCount {
  // The user is part of the key: whoever logs in next in the same window starts with a count of
  // his own.
  const key = `${textOf(User.PB_USERINFO.uid)}:${type}`;
  const known = counts.get(key) ?? new MatureCount(type, contracts, days, systemClock);
  counts.set(key, known);
  return known;
}

/** The contracts of a business that run, by when they fall due, and what can be done with them; and what others want. */
export const ContractTabs = observer(function ContractTabs({ type }: { type: AgreementType }) {
  const [kind, setKind] = useState<string>('all');
  const business = agreementBusinesses[type];
  const due = matureCount(type);
  return (
    <ListTabs
      label="未结算协议"
      value={kind}
      onChange={(id) => {
        setKind(id);
        // Opening the matured contracts counts as having seen them, so the number on the tab is
        // cleared.
        if (id === 'mature') due.clearAgreementNum();
      }}
      tabs={[
        ...contractKinds.map((one) => ({
          ...{ id: one.id, label: one.label, count: one.id === 'mature' ? due.count : 0 },
          // The page is keyed by business and kind, and each kind builds its list with a host that
          // carries its own actions.
          content: (toolbar: Element | null) => (
            <ListPanel
              page={tradePage(`${type}.${one.id}`, () => contractList(type, one, hostOf(business, one)))}
              toolbar={toolbar}
              tools={
                <SyncButton
                  datafilter={SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH_AND_CONTRACT}
                  refreshSource="repurchaseContracts"
                />
              }
            />
          ),
        })),
        ...partnersTabsOf(type),
      ]}
    />
  );
});
