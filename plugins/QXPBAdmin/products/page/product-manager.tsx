/*
 * Lets the user search products, narrow them by a tree, and work on the asset units below them.
 * Nothing derived is stored: each drawing filters the cached tables by the search, then by the
 * picked branch, and looks up the marked unit among what is left. That unit feeds the account
 * details and the combination table. Combination edits that aren't saved yet live here in one Map,
 * so they outlast a change of unit and can hold up leaving the page.
 */
import { type MenuPageProps, User } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Button, Empty, ResizePanel, Tabs } from '@ob/ui';
import { useState } from 'react';
import { getTableColumns, transValueByLbmout } from '../../forms/common/columns';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { LbmoutField } from '../../forms/common/definitions';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { EntryTree } from '../../forms/page/entry-tree';
import { PagedGrid } from '../../forms/page/paged-grid';
import { dictionaries, getPDC, updatePDC } from '../../page/admin-host';
import { useUnsaved } from '../../page/use-unsaved';
import { productPage } from '../../securities/common/fund-pages';
import { firstSearch, productLevels, productsFound, searchFields } from '../common/product-search';
import { isBelow } from '../common/relations';
import { AccountDetail } from './account-detail';
import { type CombinationDrafts, CombinationTable } from './combination-table';
import { useCaches } from './use-caches';
import './products.css';

const KEY = 'ProdManager';

const unitColumns: LbmoutField[] = [
  { fieldname: 'projectid', displayname: '资产单元' },
  { fieldname: 'projectname', displayname: '资产单元名称', displaywidth: 16 },
  { fieldname: 'fundid', displayname: '产品编号' },
  { fieldname: 'fundacct', displayname: '资金账号', displaywidth: 16 },
  { fieldname: 'flowtype', displayname: '流程类型', dictitem: 'flowtype', displaywidth: 16 },
];

/**
 * Takes the columns first and the row second, so that one call yields the function a grid wants
 * for its rows. The result has just the fields that the columns name, translated for display.
 */
const viewBy = (columns: readonly LbmoutField[]) => (row: TradeRow) =>
  Object.fromEntries(columns.map((column) => [column.fieldname, transValueByLbmout(row, column, dictionaries)]));

/** Products, their asset units, and below these the combinations and accounts that they have. */
export default function ProdManager({ isShown }: MenuPageProps) {
  const [fields] = useState(() =>
    searchFields.map((field) => {
      // `formatLbminCtrlStyles` is called for what it does to its argument, so each field is
      // copied first. Without the copy the shared `searchFields` would be changed.
      const own = { ...field };
      formatLbminCtrlStyles(own);
      return own;
    }),
  );
  // The search kept under `KEY` wins; the default for the user's organisation is built only when
  // nothing was kept.
  const [search, setSearch] = useState<TradeRow>(() => getPDC(KEY) ?? firstSearch(User.PB_USERINFO['orgid']));
  const [branch, setBranch] = useState('');
  const [isLoading, setLoading] = useState(false);
  const [unit, setUnit] = useState<TradeRow>();
  const { funds, assets, fault, reload } = useCaches();
  const [drafts, setDrafts] = useState<CombinationDrafts>(() => new Map());
  useUnsaved({
    isShown,
    title: '组合关系修改询问',
    message: '组合关系已修改，暂未保存，是否离开？',
    // The size is read when the question comes up, so entries put into this same Map count even
    // without a new drawing.
    isChanged: () => drafts.size > 0,
    // A new Map instead of clearing the old one: React sees another value and draws the table
    // again without the drafts.
    discard: () => setDrafts(new Map()),
  });
  const found = productsFound(funds, search);
  // Built from all products found, not from those below the branch. Otherwise picking a branch
  // would remove its siblings from the tree.
  const tree = productLevels({
    ...{ funds: found, assets },
    nameOfType: (type) => dictionaries.getDictSubItemName('20005', type),
  });
  const products = productsBelow(found, branch, assets);
  // Ids are compared as numbers here and below, so that '12' in one table matches 12 in the other.
  const shownIds = new Set(products.map(({ fundid }) => Number(fundid)));
  // known by their numbers: the one that is marked is the one whose account and combinations stand beside it
  const units = assets
    .filter((one) => shownIds.has(Number(one['fundid'])) && isBelow(one, branch))
    .map((one): TradeRow => ({ ...one, kid: textOf(one['projectid']) }));
  // Looked up anew at each drawing, so a reload shows the fresh row and not the one that was
  // clicked. When the search or the branch leaves the unit out, this is undefined and the panes
  // beside the grid have no unit.
  const current = units.find((one) => one['projectid'] === unit?.['projectid']);
  // A text, so that it stays equal between drawings and differs as soon as the search or the
  // branch does.
  const question = JSON.stringify([search, branch]);
  const productColumns = productPage.lbmout['1'] ?? [];

  // Keeps the search for the next visit and drops the branch, which the tree of the new result may
  // not have.
  function look(next: TradeRow): void {
    updatePDC(KEY, next);
    setSearch(next);
    setBranch('');
  }
  /** What others have changed since comes with it. */
  async function refresh(): Promise<void> {
    setLoading(true);
    await reload();
    setLoading(false);
  }

  return (
    <div className="product-manager">
      <ResizePanel width={300} minWidth={220} maxWidth={560} className="universal-tree with-actions product-tree">
        <ConfigableFormBox
          className="search-box col-2"
          lbmin={fields}
          actiontype="1"
          initFormData={search}
          isShowBtn
          isLoading={isLoading}
          onFormChange={(_changed, all) => look(all)}
          onBtnClick={() => refresh()}
        />
        <EntryTree label="产品" entries={tree} value={branch} onPick={setBranch} />
      </ResizePanel>
      <div className="product-panes">
        <ResizePanel position="bottom" height="40%" minHeight={120}>
          <PagedGrid
            keyId="ProdManagerProducts"
            question={question}
            headers={getTableColumns(productColumns)}
            data={products}
            isLoading={isLoading}
            emptyTip="没有符合条件的产品"
            stale={
              fault && (
                <>
                  {fault}
                  <Button size="s" onClick={() => void refresh()}>
                    重试
                  </Button>
                </>
              )
            }
            gridConfig={{ dataForRow: viewBy(productColumns) }}
          />
        </ResizePanel>
        <div className="product-units">
          <ResizePanel width="58%" minWidth={320}>
            <PagedGrid
              keyId="ProdManagerUnits"
              question={question}
              headers={getTableColumns(unitColumns)}
              data={units}
              emptyTip="没有资产单元"
              gridConfig={{ dataForRow: viewBy(unitColumns) }}
              gridProps={{ onSelect: (_at, row) => setUnit(row) }}
            />
          </ResizePanel>
          <Tabs noPersist className="admin-tabs">
            <div className="universal-tab" data-id="account" data-label="账号详情">
              <AccountDetail asset={current} />
            </div>
            <div className="universal-tab" data-id="combinations" data-label="组合关系">
              {current ? (
                <CombinationTable key={textOf(current['projectid'])} node={current} drafts={drafts} />
              ) : (
                <Empty title="选择资产单元，设置其组合" />
              )}
            </div>
          </Tabs>
        </div>
      </div>
    </div>
  );
}

/** A branch of an asset unit is about its product, too. */
function productsBelow(funds: readonly TradeRow[], branch: string, assets: readonly TradeRow[]): readonly TradeRow[] {
  // Three sorts of branch. With 'kind-3' the products whose `fundtype` is 3 remain; a branch that
  // begins with neither 'kind-' nor 'asset-' is left to `isBelow`.
  if (branch.startsWith('kind-')) return funds.filter((fund) => `kind-${textOf(fund['fundtype'])}` === branch);
  if (!branch.startsWith('asset-')) return funds.filter((fund) => isBelow(fund, branch));
  // A branch of a unit leads to its product by way of the first unit below it. If no unit matches,
  // the id becomes NaN, which equals nothing, and the list is empty.
  const asset = assets.find((one) => isBelow(one, branch));
  return funds.filter((fund) => Number(asset?.['fundid']) === Number(fund['fundid']));
}
