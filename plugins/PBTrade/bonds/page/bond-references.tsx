import { CacheStore, systemDict } from '@ob/renderer';
import { type ListDescription, type SourceTarget, systemClock, type TradeRow, textOf } from '@ob/trade';
import { ListPanel, ListTabs, ShowList } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { tradePage } from '../../lists/page/list-host';
import { bondFields, bondInfo } from '../common/bond-info';
import {
  type ParticipantCondition,
  participantKinds,
  participantList,
  showCondition,
  shownConditions,
} from '../common/participant-lists';

// What bond traders look up: the bonds, and with whom they can trade them.

/** They don't change while somebody reads them. Who opens the list again has them as they are by then. */
const source = {
  open({ rows, accepts }: SourceTarget) {
    let version: number | undefined;
    const fill = () => {
      const { bondInfo } = CacheStore;
      if (bondInfo.version === version) return;
      version = bondInfo.version;
      const all = bondInfo.values() as unknown as readonly TradeRow[];
      rows.replace(
        all.map((bond) => ({
          // they tell their fields by getters alone
          ...Object.fromEntries(bondFields.map((field) => [field, bond[field]])),
          kid: `${textOf(bond['market'])}:${textOf(bond['stkcode'])}`,
        })),
        accepts,
      );
    };
    fill();
    return { see: (isSeen: boolean) => isSeen && fill(), dispose() {} };
  },
};

interface Reference {
  readonly id: string;
  readonly label: string;
  describe(): ListDescription<SearchFilterKey>;
  readonly tools?: ReactNode;
}

const investorTypes = () =>
  systemDict.bond_investor_type.raws.map(({ subitem: value, subitemname: label }) => ({ value, label }));

/** Chooses what a list can be asked for. */
const Conditions = observer(({ kind }: { kind: (typeof participantKinds)[number] }) => (
  <ShowList
    items={shownConditions(kind)}
    onChange={(key, isShown) => showCondition(key as ParticipantCondition, isShown)}
  />
));

const lists: readonly Reference[] = [
  {
    ...{ id: 'BondInfo', label: '债券信息' },
    describe: () =>
      bondInfo({
        source,
        dict: (name, code) => systemDict.nameOf(name as never, code),
        subTypeOf: (market, code) =>
          textOf((tradeCacheStore.stock(market, code) as TradeRow | undefined)?.['substktype']),
      }),
  },
  ...participantKinds.map((kind) => ({
    ...{ id: kind.id, label: kind.label },
    describe: () => participantList(kind, { ask, clock: systemClock, investorTypes }),
    tools: <Conditions kind={kind} />,
  })),
];

export function BondReferences({ toolbar }: { toolbar: Element | null }) {
  const [tab, setTab] = useState(lists[0]!.id);
  return (
    <ListTabs
      {...{ label: '债券资料', toolbar, value: tab, onChange: setTab }}
      tabs={lists.map(({ id, label, describe, tools }) => ({
        ...{ id, label },
        content: (bar: Element | null) => (
          <ListPanel page={tradePage(`bond.${id}`, describe)} toolbar={bar} tools={tools} />
        ),
      }))}
    />
  );
}
