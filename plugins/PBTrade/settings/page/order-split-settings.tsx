/*
 * Lets the user edit the rules for splitting orders in a table and saves them together with a
 * button. The component makes a store, gives it the calls to the server and loads the form when it
 * appears; the rows write their changes into that store. Saving may outlast the page, so messages
 * go to a toast once the page is gone. After a success the splitOrders cache is loaded again.
 */
import { api, CacheStore, User } from '@ob/renderer';
import { ANSWER_LIMIT, SplitMode, type SplitRule, systemClock, toldOf } from '@ob/trade';
import { Button, NumberField, Select, Switch, toast, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { OrderSplitSettingsStore } from '../common/order-split-settings';

const modes = [
  { value: SplitMode.fixed, label: '固定数量' },
  { value: SplitMode.random, label: '区间随机' },
];

/**
 * Shown when the page is left with changes that were never sent.
 */
const NOT_SAVED = '拆单参数的修改没有保存，仍按原来的设置拆单';

/** How large orders are split, a row for each board. */
export const OrderSplitSettings = observer(function OrderSplitSettings() {
  // Made in the initialiser of a state, so the store and its edits last as long as the page,
  // through all its drawings.
  const [store] = useState(
    () =>
      new OrderSplitSettingsStore({
        clock: systemClock,
        ask: async (funcid, params) => toldOf(await api.callLBMAsync(funcid, params, { isQuery: true })),
        // Unlike the question above, a save isn't marked as a query and carries a limit for giving
        // up.
        save: async (funcid, params) => toldOf(await api.callLBMAsync(funcid, params, { givesUpAfter: ANSWER_LIMIT })),
        userId: () => User.PB_USERINFO.uid,
      }),
  );
  // A ref and not a state: save still runs after the page has gone and has to see the present
  // value, not the one of its drawing.
  const hasLeft = useRef(false);
  useEffect(() => {
    // React may run an effect again after its cleanup, as strict mode does, so the mark of the
    // cleanup is taken back.
    hasLeft.current = false;
    void store.initFormData();
    return () => {
      // Set first, for a save that is still under way. The warning below is left out while the
      // store is loading; if that save fails, save() itself tells of it.
      hasLeft.current = true;
      // all other settings hold as soon as they are changed
      if (store.isChanged && !store.isLoading) toast({ type: 'warning', content: NOT_SAVED });
    };
  }, [store]);
  const { form, submitMsg, isLoading } = store;
  async function save(): Promise<void> {
    await store.submit();
    // Read from the store again, since submitMsg of the drawing is the message from before the
    // save.
    const { type, msg } = store.submitMsg;
    // On the open page the footer shows the message; after leaving, a failure would otherwise go
    // unseen.
    if (hasLeft.current && type === 'error') toast({ type, content: `拆单参数：${msg}` });
    // what else in the window goes by it
    if (store.submitMsg.type === 'success') await CacheStore.splitOrders.initFormData();
  }
  return (
    <Veil loading={isLoading}>
      <table className="popup-settings split-rules">
        <thead>
          <tr>
            {['板块', '拆单', '基量', '模式', '每笔数量'].map((caption) => (
              <th key={caption}>{caption}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {form.map((rule) => (
            <RuleRow key={rule.subfuncname} rule={rule} store={store} />
          ))}
        </tbody>
      </table>
      <footer className="split-save">
        <Button kind="main" busy={isLoading} disabled={!form.length} onClick={() => void save()}>
          保存
        </Button>
        <span role="status" className={submitMsg.type}>
          {submitMsg.msg}
        </span>
      </footer>
    </Veil>
  );
});

/**
 * One board. As an observer of its own it follows what it reads of the rule and of errorMap.
 */
const RuleRow = observer(function RuleRow({ rule, store }: { rule: SplitRule; store: OrderSplitSettingsStore }) {
  const { subfuncname, title, isopen, splitmode } = rule;
  const faults = store.errorMap[subfuncname];
  // A field for one quantity of the rule. The name picks the value, its fault and the part that is
  // changed: for 'baseqty' an edit sends { baseqty: value }. While splitting is off the fields are
  // locked but still show their numbers.
  const quantity = (name: 'baseqty' | 'fixqty' | 'minqty' | 'maxqty', caption: string) => (
    <NumberField
      aria-label={`${title}${caption}`}
      decimals={0}
      disabled={!isopen}
      invalid={Boolean(faults?.[name])}
      value={rule[name]}
      onChange={(value) => store.change(subfuncname, { [name]: value })}
    />
  );
  // The random mode shows a lower and an upper quantity; with any other mode the single fixed
  // quantity is shown.
  return (
    <tr>
      <th scope="row">{title}</th>
      <td>
        <Switch
          label={`${title}拆单`}
          checked={isopen}
          onChange={(isOn) => store.change(subfuncname, { isopen: isOn })}
        />
      </td>
      <td>{quantity('baseqty', '基量')}</td>
      <td>
        <Select
          aria-label={`${title}模式`}
          options={modes}
          disabled={!isopen}
          value={splitmode}
          onChange={(mode) => store.change(subfuncname, { splitmode: mode })}
        />
      </td>
      <td>
        {splitmode === SplitMode.random ? (
          <span className="range">
            {quantity('minqty', '最小数量')}至{quantity('maxqty', '最大数量')}
          </span>
        ) : (
          quantity('fixqty', '固定数量')
        )}
      </td>
    </tr>
  );
});
