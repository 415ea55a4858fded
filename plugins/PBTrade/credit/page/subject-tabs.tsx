/*
 * Shows one tab for each kind in `subjectKinds`, with a list panel and a tool that starts a sync
 * of the securities for one account. The tool takes its accounts from the trade cache and its
 * progress from `subjectSync`, which the tools of all tabs share. The account picked is kept in a
 * config store, and read back when a tool mounts.
 */
import { host } from '@ob/renderer';
import { accountBusiFlag, accountOption, isRecord, textOf } from '@ob/trade';
import { Button, ListPanel, ListTabs, SingleCombobox } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradePage } from '../../lists/page/list-host';
import { running, succeeded } from '../common/subject-sync';
import { type SubjectKind, subjectKinds } from '../common/subjects';
import { describeSubjects, subjectSync } from './subject-lists';
import './subject-tabs.css';

/**
 * `Object.entries` widens the keys to plain strings; the cast brings the kinds back. The tabs
 * stand in the order of these keys.
 */
const kinds = Object.entries(subjectKinds) as [SubjectKind, (typeof subjectKinds)[SubjectKind]][];

/** What credit accounts may buy and sell on credit, and what counts as their collateral. */
export function SubjectTabs({ toolbar }: { toolbar: Element | null }) {
  const [tab, setTab] = useState<string>(kinds[0]![0]);
  return (
    <ListTabs
      {...{ label: '标的证券', toolbar, value: tab, onChange: setTab }}
      tabs={kinds.map(([kind, { label }]) => ({
        ...{ id: kind, label },
        content: (bar) => (
          <ListPanel
            page={tradePage(`${kind}Subject`, describeSubjects(kind))}
            toolbar={bar}
            tools={<SyncSubjectData />}
          />
        ),
      }))}
    />
  );
}

const CHOICE = 'SyncSubjectData';
const store = () => host.configs.getInstance('instr_ConstractSubject', true);

const SyncSubjectData = observer(function SyncSubjectData() {
  const options = tradeCacheStore
    .getAsset()
    .filter((account) => account.isCreditAsset() && account.busiflag !== accountBusiFlag.futures)
    .map(accountOption);
  // Read once, at the first render. Where nothing usable is stored the choice is empty, and the
  // fallback below picks an account.
  const [chosen, setChosen] = useState(() => {
    const stored = store().get(CHOICE);
    return isRecord(stored) ? textOf(stored['value']) : '';
  });
  // A stored account may no longer be among the options. The first one then takes its place,
  // without being written to the store.
  const account = options.find(({ value }) => value === chosen) ?? options[0];
  if (!account) return null;
  const { tip, fundname, caption, isIdle } = subjectSync;
  const kind = tip === running ? 'running' : tip === succeeded ? 'success' : '';
  return (
    <span className="subject-sync" title="同步哪个账户的标的；列表仍显示所有账户">
      {tip && (
        <span className={`tips ${kind}`} title={`${fundname || account.label} ${tip}`}>
          {tip}
        </span>
      )}
      <Button size="s" disabled={!isIdle} onClick={() => void subjectSync.start(account.value)}>
        {caption}
      </Button>
      <SingleCombobox
        {...{ options, 'aria-label': '同步账户', disabled: !isIdle, virtual: true }}
        value={account.value}
        onSelect={(value, { label }) => {
          // A refused choice changes neither the state nor the store, so the box stays on the
          // account before it.
          if (!subjectSync.choose(label)) return;
          setChosen(value);
          store().set(CHOICE, { value, label });
          store().save();
        }}
      />
    </span>
  );
});
