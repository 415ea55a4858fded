import { useActions } from '@ob/renderer';
import { ActionTypes, type ListDescription, type ListPage, systemClock, textOf } from '@ob/trade';
import { ListPanel, ListTabs } from '@ob/ui';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { useUser } from '../../data/page/user';
import type { SearchFilterKey } from '../../lists/common/filters';
import { LISTS_KEY, tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { RelatedBox, RelatedInstruction } from './related-records';

// The tabs below an order form: lists of today's records, and whatever else its business has there.

export interface DayTab {
  readonly id: string;
  readonly label: string;
  /** A list of records. `page` keeps what its user has chosen, where the id alone isn't the only one of the window. */
  readonly page?: string;
  describe?(): ListDescription<SearchFilterKey>;
  /** The instructions themselves: the other lists may keep to the one that is looked at. */
  readonly isSource?: boolean;
  /** Open when the page is. Without one that is the first list. */
  readonly isOpen?: boolean;
  /** Instead of a list. */
  content?(toolbar: Element | null): ReactNode;
}

/** Milliseconds in which the tab that the user has just opened stays, whatever his last order would show him. */
const KEPT = 2000;

export interface DayTabsProps {
  tabs: readonly DayTab[];
  /** What others ask to be shown is shown where the user is. */
  isShown?: boolean | undefined;
}

export function DayTabs({ tabs, isShown = true }: DayTabsProps) {
  const lists = tabs.filter(({ describe }) => describe);
  const first = (tabs.find(({ isOpen }) => isOpen) ?? lists[0] ?? tabs[0]!).id;
  const [tab, setTab] = useState<string>(first);
  const openedAt = useRef(Number.NEGATIVE_INFINITY);
  const user = useUser();
  const shownAt = useRef(0);
  useEffect(() => {
    if (isShown) shownAt.current = systemClock.passed();
  }, [isShown]);
  const [related] = useState(() => new RelatedInstruction());
  useActions((action) => {
    if (action.type !== ActionTypes.INSTR_SKIP_TAB_POSITION || !isShown) return;
    const { orderedAt } = action;
    // the user has ordered on another page, and gone on to this one
    if (Number(orderedAt) < shownAt.current) return;
    if (orderedAt !== undefined && systemClock.passed() - openedAt.current < KEPT) return;
    // by its name, or by its place among the lists, from 1 on
    const wanted = textOf(action['tab']);
    const next = tabs.find(({ id }) => id === wanted) ?? lists[Number(wanted) - 1];
    if (next) setTab(next.id);
  });
  return (
    <ListTabs
      key={String(user)}
      label="今日记录"
      hotkey={LISTS_KEY}
      // some are there for a part of the page's forms only
      value={tabs.some(({ id }) => id === tab) ? tab : first}
      onChange={(id) => {
        openedAt.current = systemClock.passed();
        setTab(id);
      }}
      tabs={tabs.map(({ id, label, page = id, describe, isSource = false, content }) => ({
        ...{ id, label },
        content: (toolbar: Element | null) =>
          describe ? (
            <TodayList {...{ page: tradePage(page, describe), toolbar, related, isSource }} />
          ) : (
            content?.(toolbar)
          ),
      }))}
    />
  );
}

interface TodayListProps {
  page: ListPage;
  toolbar: Element | null;
  related: RelatedInstruction;
  isSource: boolean;
}

function TodayList({ page, toolbar, related, isSource }: TodayListProps) {
  const search = useMemo(() => (isSource ? undefined : related.narrowed(page.search)), [isSource, related, page]);
  const tools = (
    <>
      {search && <RelatedBox search={search} />}
      <SyncButton />
    </>
  );
  return <ListPanel {...{ page, toolbar, tools, search }} {...(isSource && { onFocus: (row) => related.look(row) })} />;
}
