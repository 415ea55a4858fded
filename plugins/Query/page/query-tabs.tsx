import type { ListDescription, ListPage, SharedFilterKey } from '@ob/trade';
import { ListPanel, ListTabs } from '@ob/ui';
import { type ReactNode, useState } from 'react';
import { takeOver } from '../common/take-over';
import { type QueryHost, queryPage } from './query-host';

export interface QueryTab {
  readonly label: string;
  describe(host: QueryHost): ListDescription<SharedFilterKey>;
  /** Beside its buttons. */
  tools?(page: ListPage): ReactNode;
}

/** Which tab of each screen was last open, for as long as the window lives. */
const remembered = new Map<string, string>();

export interface QueryTabsProps {
  id: string;
  label: string;
  tabs: readonly QueryTab[];
  /** Beside the buttons of each list. */
  tools?: ReactNode;
}

/** Lists that answer one question in several ways. Whoever opens another tab finds what he has asked for. */
export function QueryTabs({ id, label, tabs, tools }: QueryTabsProps) {
  const [value, setValue] = useState(remembered.get(id) ?? '0');
  const pageAt = (index: string) => queryPage(`${id}.${index}`, tabs[Number(index)]!.describe);
  const open = (next: string) => {
    remembered.set(id, next);
    setValue(next);
    takeOver(pageAt(value), pageAt(next));
  };
  return (
    <ListTabs
      {...{ label, value, onChange: open }}
      tabs={tabs.map((tab, index) => ({
        ...{ id: String(index), label: tab.label },
        content: (toolbar: Element | null) => (
          <ListPanel
            page={pageAt(String(index))}
            {...{ toolbar, tools: tab.tools?.(pageAt(String(index))) ?? tools }}
          />
        ),
      }))}
    />
  );
}
