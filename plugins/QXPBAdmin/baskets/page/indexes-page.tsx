/*
 * Puts two tabs side by side: the management of baskets, and the indices with the constituents of
 * the focused one. The indices work like the baskets, with a map of pages outside the component
 * and the focused row as state.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { Empty, ResizePanel, Tabs } from '@ob/ui';
import { useState } from 'react';
import type { FormPageConfig } from '../../forms/common/form-config';
import { UniversalQuery } from '../../forms/page/universal-query';
import { indexConstituentPage, indexPage } from '../common/basket-pages';
import BasketManagement from './basket-management';

/** The baskets that orders are made of, and the indices that they follow. */
export default function IndexesPage() {
  return (
    <Tabs noPersist className="admin-tabs">
      <div className="universal-tab" data-id="baskets" data-label="篮子管理">
        <BasketManagement />
      </div>
      <div className="universal-tab" data-id="indexes" data-label="指数信息">
        <Indexes />
      </div>
    </Tabs>
  );
}

/**
 * Kept outside the component, so a page survives when the tab is unmounted.
 */
const pages = new Map<string, FormPageConfig>();
/** One of each, so that what was found stays. */
function constituentsOf(index: TradeRow): FormPageConfig {
  // The indexid is enough here, unlike for baskets, because indexConstituentPage gives every index
  // the same righttype.
  const key = textOf(index['indexid']);
  const page = pages.get(key) ?? indexConstituentPage(index);
  pages.set(key, page);
  return page;
}

function Indexes() {
  const [index, setIndex] = useState<TradeRow>();
  // Also the key of the lower query: another index mounts a fresh one, while a new row of the same
  // index keeps it.
  const indexid = textOf(index?.['indexid']);
  return (
    <>
      <ResizePanel width="55%" minWidth={320}>
        <UniversalQuery config={indexPage} onFocus={setIndex} />
      </ResizePanel>
      {index ? (
        <UniversalQuery key={indexid} config={constituentsOf(index)} about={{ indexid }} />
      ) : (
        <Empty title="选择左侧的指数，查看其成分" />
      )}
    </>
  );
}
