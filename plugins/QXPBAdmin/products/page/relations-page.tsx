/*
 * Shows the relations between products and fund accounts, from either side. The menu that opened
 * the page decides on the fields, the columns and the tree; the query is the same for both. The
 * form's values are kept per menu and asked with at once when the page opens. Picking in the tree
 * only filters rows that are already here, while the form and the refresh button ask the firm
 * again.
 */
import type { MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE, ADMIN_PAGE_LBM, type TradeRow } from '@ob/trade';
import { Button, ResizePanel } from '@ob/ui';
import { useEffect, useEffectEvent, useState } from 'react';
import { getTableColumns, transValueByLbmout } from '../../forms/common/columns';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { LbminField, LbmoutField } from '../../forms/common/definitions';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { EntryTree } from '../../forms/page/entry-tree';
import { PagedGrid } from '../../forms/page/paged-grid';
import { dictionaries, getPDC, updatePDC } from '../../page/admin-host';
import { useRows } from '../../page/use-rows';
import { accountView, productView, relationParams } from '../common/relation-fields';
import { fundAccountTree, isBelow, productTree, relationRows } from '../common/relations';
import { useCaches } from './use-caches';

/** Which accounts products have, and which products use an account. */
export default function RelationsPage({ menuid }: MenuPageProps) {
  // Any menu other than the one for account relations gets the product view. The label and the
  // entries of the tree below test the same menu and have to agree with this choice.
  const view = menuid === ADMIN_PAGE.ACCOUNT_RELATIONS ? accountView : productView;
  const [fields] = useState(() => view.fields.map(styled));
  const [branch, setBranch] = useState('');
  const relations = useRows(ADMIN_PAGE_LBM.QUERY_ASSET_FUND_RELATION);
  const caches = useCaches();
  const shown = relationRows(relations.rows).filter((row) => isBelow(row, branch));

  // The values are kept before the question goes out, so `refresh` repeats the latest question
  // even if that one failed.
  async function ask(params: TradeRow): Promise<void> {
    updatePDC(String(menuid), params);
    await relations.ask(relationParams(view, params));
  }
  /** What it shows of accounts comes from tables that may have changed, too. */
  async function refresh(): Promise<void> {
    await caches.reload();
    await ask(getPDC(String(menuid)) ?? {});
  }
  // An effect event sees the current `menuid` and `ask` without being a dependency, so the effect
  // below runs on mount and not after each drawing.
  const begin = useEffectEvent(() => void ask(getPDC(String(menuid)) ?? {}));
  useEffect(() => begin(), []);

  const viewOf = (row: TradeRow): TradeRow =>
    Object.fromEntries(view.columns.map((column) => [column.fieldname, transValueByLbmout(row, column, dictionaries)]));
  return (
    <div className="universal-query">
      <ResizePanel width={260} minWidth={160} maxWidth={520} className="universal-tree">
        <EntryTree
          label={menuid === ADMIN_PAGE.ACCOUNT_RELATIONS ? '资金账号' : '产品'}
          entries={[menuid === ADMIN_PAGE.ACCOUNT_RELATIONS ? fundAccountTree(caches) : productTree(caches)]}
          value={branch}
          onPick={setBranch}
        />
      </ResizePanel>
      <div className="universal-page">
        <ConfigableFormBox
          className="search-box col-4"
          lbmin={fields}
          actiontype="1"
          initFormData={getPDC(String(menuid))}
          isShowBtn
          isLoading={relations.isLoading}
          onBtnClick={(params) => ask(params)}
          leftBtns={
            <Button disabled={relations.isLoading} onClick={() => void refresh()}>
              刷新
            </Button>
          }
        />
        <PagedGrid
          keyId={`proAndFund${menuid}`}
          headers={getTableColumns(view.columns as LbmoutField[])}
          data={shown}
          currentPageSize={10_000}
          autoHidePagination
          isLoading={relations.isLoading}
          stale={relations.fault || caches.fault}
          gridConfig={{
            dataForRow: viewOf,
            // A group's own line shows the `head` of its first row, translated like any other row.
            // Without a child or a head it is drawn from an empty row.
            dataForGroup: ({ childs }) => viewOf((childs[0]?.['head'] ?? {}) as TradeRow),
          }}
          gridProps={{ flatten: false, group: (row) => ({ id: String(row['group']), group: true }) }}
        />
      </div>
    </div>
  );
}

/**
 * Works on a copy, because the formatting changes the object it is given and the view's fields are
 * shared by all uses of the page.
 */
function styled(field: LbminField): LbminField {
  const own = { ...field };
  formatLbminCtrlStyles(own);
  return own;
}
