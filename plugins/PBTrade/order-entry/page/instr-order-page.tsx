import { User } from '@ob/renderer';
import { Emitter } from '@ob/trade';
import { Checkbox } from '@ob/ui';
import { useReducer, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { outcomeOf } from '../../rules/common/answers';
import type { SelectedAccount } from '../../rules/common/order-form';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { AccountSelection, SendOrder } from '../common/contracts';
import { tabRequests } from '../common/order-request';
import { InstrOrderTabStore } from '../common/order-tabs';
import { createOrderHost } from './order-host';
import { OrderPanels } from './order-panels';
import { TodayInstructions } from './today-instructions';
import './instr-order-page.css';

/** The page for single securities: form, book and accounts. */
export default function InstrOrderPage({ isShown = true }: { isShown?: boolean }) {
  const [accounts] = useState(() => new PlainSelection());
  const [tabs] = useState(
    () =>
      new InstrOrderTabStore(
        ({ type }) => createOrderHost(accounts, sendAtOnce, type),
        (menuid) => menuid in User.PB_USERMENU,
      ),
  );
  return (
    <>
      <div className="instr-order-page">
        <OrderPanels tabs={tabs} isShown={isShown} />
        <PlainAccounts selection={accounts} />
      </div>
      <TodayInstructions />
    </>
  );
}

const sendAtOnce: SendOrder = async ({ datas = [] }) => {
  const rows = datas.filter(({ qty }) => Number(qty) > 0);
  const { common } = orderRulesRegistry.instr;
  const answers = await Promise.all(tabRequests(rows).map((request) => common.instrOrderMulti(request)));
  return answers.map(([answer], index) => ({
    row: rows[index]!,
    state: outcomeOf(answer!),
    reason: answer!.errmsg ?? '',
  }));
};

class PlainSelection implements AccountSelection {
  accounts: readonly SelectedAccount[] = [];
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;

  tick(projectids: readonly unknown[]): void {
    this.accounts = projectids.flatMap((id) => tradeCacheStore.asset(id) ?? []).map((asset) => ({ asset }));
    this.changes.fire();
  }

  untick(projectids: readonly unknown[]): void {
    this.tick(this.accounts.map(({ asset }) => asset.projectid).filter((id) => !projectids.includes(id)));
  }
}

function PlainAccounts({ selection }: { selection: PlainSelection }) {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const ticked = new Set(selection.accounts.map(({ asset }) => asset.projectid));
  const all = tradeCacheStore.getAsset();
  const tick = (ids: readonly unknown[]) => {
    selection.tick(ids);
    draw();
  };
  return (
    <section className="plain-accounts" aria-label="交易账户">
      <Checkbox checked={ticked.size === all.length} onChange={(on) => tick(on ? all.map((one) => one.projectid) : [])}>
        交易账户 已选 {ticked.size} / {all.length}
      </Checkbox>
      {all.map(({ projectid, projectname }) => (
        <Checkbox
          key={String(projectid)}
          checked={ticked.has(projectid)}
          onChange={(on) => tick(on ? [...ticked, projectid] : [...ticked].filter((id) => id !== projectid))}
        >
          {String(projectname)}
        </Checkbox>
      ))}
    </section>
  );
}
