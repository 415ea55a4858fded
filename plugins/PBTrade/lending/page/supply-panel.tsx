import { useShortcuts } from '@ob/renderer';
import type { ListPage } from '@ob/trade';
import { Button, Empty, focusRows, Icon, ListPanel, ListTabs, showGuidingCard } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useReducer, useRef } from 'react';
import { ACCOUNTS_KEY } from '../../order-entry/page/code-field';
import type { LendingSecurity } from '../common/lending-hub';
import { firstDay } from '../common/lending-rules';
import { NO_SOURCE, type SupplyTab, supplyTabs } from '../common/supply';
import { LendingAccountSelect } from './apply-fields';
import { handleSourceApply } from './apply-form';
import { days, hub } from './lending-desk';
import { guide, sources, supplyPage, unfold } from './supply-desk';

/** What the lender has, today and tomorrow. It folds to a strip, for whom the lists beside it matter more. */
export const SourceDemandPanel = observer(function SourceDemandPanel() {
  useEffect(() => void sources().initIndtData(), []);
  const root = useRef<HTMLElement>(null);
  useShortcuts({
    [ACCOUNTS_KEY]() {
      unfold();
      focusRows(root.current);
    },
  });
  return (
    <section ref={root} className="lending-supply" aria-label="券源需求行情">
      <header className="list-bar">
        <b>券源需求行情</b>
        <small className="hotkey">{ACCOUNTS_KEY}</small>
        <LendingAccountSelect value={sources().clientId} onChange={(clientId) => sources().choose(clientId)} />
        <button
          type="button"
          className="tm-icon-button"
          aria-label="收起"
          title="收起"
          onClick={() => sources().toggleShow()}
        >
          <Icon name="bar" />
        </button>
      </header>
      <ListTabs
        label="券源供给"
        value={sources().tabIndex}
        onChange={(id) => sources().open(id as SupplyTab['id'])}
        tabs={supplyTabs.map((tab) => ({
          ...{ id: tab.id, label: tab.label, tip: tab.tip },
          content: (toolbar) => <Supply {...{ tab, toolbar }} />,
        }))}
      />
    </section>
  );
});

/** The strip that is left of it. */
export const FoldedSupply = () => (
  <button type="button" className="lending-strip" title="展开券源需求行情" onClick={() => sources().toggleShow()}>
    <Icon name="more" />
    券源需求行情
  </button>
);

function Supply({ tab, toolbar }: { tab: SupplyTab; toolbar: Element | null }) {
  const page = supplyPage(tab);
  const hasRows = useHasRows(page);
  useGuide(toolbar !== null && hasRows);
  return (
    <div className="lending-sources">
      <ListPanel {...{ page, toolbar }} />
      {!hasRows && <NoSource {...{ page, tab }} />}
    </div>
  );
}

/** Where nothing is offered, or nothing like what was looked for. */
const NoSource = observer(function NoSource({ page, tab }: { page: ListPage; tab: SupplyTab }) {
  // while it is asked for, and after it has failed, the list says so itself
  if (page.note || page.progress?.reading || !page.progress) return null;
  const apply = () => {
    const stock = page.catalog.search['lendingStock'] as LendingSecurity | undefined;
    const day = firstDay(tab.id, days);
    const wanted = stock?.stkcode && { stock, beginDate: day, lastBeginDate: day };
    handleSourceApply(tab.id, { clientId: sources().clientId, ...(wanted || {}) });
  };
  return (
    <Empty title={NO_SOURCE}>
      <Button kind="main" onClick={apply}>
        券源申请
      </Button>
    </Empty>
  );
});

/** Whether the filters leave something. */
function useHasRows(page: ListPage): boolean {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const listening = [page.rows.onUpdate(redraw), page.search.event.on('update', redraw)];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [page]);
  return page.rows.some((row) => page.search.onFilter(row));
}

/** The card stands above it: the first rows, which it is about, stay in reach. */
const FORM = '.lending-form';

/** Tells whoever sees sources what a double click does, until he knows. */
function useGuide(isShown: boolean): void {
  useEffect(() => {
    if (!isShown) return;
    let hide = () => {};
    let isGone = false;
    void guide()
      .isWanted()
      .then((isWanted) => {
        if (!isWanted || isGone) return;
        hide = showGuidingCard({
          ...{ title: '快捷操作小技巧', anchor: FORM, confirmText: '我知道了', onClose: () => guide().settle() },
          content: (
            <>
              <em>双击列表</em>即可将列表数据带入到【券源申请】进行申请, 快双击试试吧~
            </>
          ),
        });
      });
    const using = hub.lendingStockCode.event(() => {
      guide().settle();
      hide();
    });
    return () => {
      isGone = true;
      hide();
      using.dispose();
    };
  }, [isShown]);
}
