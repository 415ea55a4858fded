/*
 * Shows the classes of one list, securities or rating, narrowed by text, kind and organisation,
 * and lets the user refresh, add, change and delete them. The rows come from riskBaseStore, which
 * the observer watches, so a reload there redraws the screen without any state here. The list type
 * and the query live in the component, and the narrowing is done anew on each render. Changing
 * goes through the editor popup, deleting through a question and deleteClass.
 */
import { type MenuPageProps, useShortcuts } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { Button, confirm, Menu, Select, TabStrip, TextField, toast, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import type { ClassRow } from '../../common/risk-base-store';
import { riskBaseStore } from '../../page/op-host';
import { canChange, classifyOptions, isOfList, type ListType, ownKinds } from '../common/class-kinds';
import { findClasses } from '../common/classify-search';
import { deleteClass } from '../common/save-class';
import { classColumns, classGrid } from './classify-grid';
import { orgList, saveHost } from './classify-host';
import { editClass } from './editor-popup';
import './classes.css';

const lists = [
  { id: 'stock', label: '分类列表' },
  { id: 'rating', label: '评级要素' },
] as const;

/**
 * An empty string means that this field doesn't narrow anything; isMeant skips it.
 */
const wholeQuery = { text: '', class_type: '', orgid: '' };

/**
 * deleteClass gives back the text of a refusal, or something falsy when the class is gone. A
 * refusal is shown under the same title, in a dialog without a cancel button, as there is nothing
 * left to decide.
 */
async function remove(row: ClassRow): Promise<void> {
  const title = '删除证券分类';
  const message = `确定删除证券分类“${row.class_name}”？`;
  if (!(await confirm({ title, message }))) return;
  const refusal = await deleteClass(row, saveHost);
  if (refusal) await confirm({ title, message: refusal, cancelText: '' });
  else toast({ type: 'success', content: '删除成功' });
}

/** Named sets of securities, which risk rules take as their scope. */
export default observer(function ClassifyListScreen({ isShown }: MenuPageProps) {
  const [listType, setListType] = useState<ListType>('stock');
  const [queryData, setQueryData] = useState(wholeQuery);
  const [orgs] = useState(orgList);
  // The grid component is made once and kept. Made on each render it would be a new component type
  // for React, which would unmount the old grid and lose its state, such as scrolling.
  const [Grid] = useState(() =>
    classGrid({ orgs, edit: (row) => editClass(row.class_type, row), remove: (row) => void remove(row) }),
  );
  const { stockClassify, isLoading, fault } = riskBaseStore;
  // The rejection is swallowed because no one awaits this call; what went wrong is read from the
  // store's fault, which is shown with a button to try again.
  const refresh = () => void riskBaseStore.getStockClassify(true).catch(() => {});
  // others change them, too: whoever comes back sees them as they are
  useEffect(() => {
    // Runs when the screen is mounted as shown and each time it turns from hidden to shown, not
    // while it stays in view.
    if (isShown) void riskBaseStore.getStockClassify(true).catch(() => {});
  }, [isShown]);
  useShortcuts({ f5: refresh });
  const isMeant = (row: ClassRow) =>
    isOfList(row, listType) &&
    (!queryData.class_type || row.class_type === queryData.class_type) &&
    (!queryData.orgid || row.orgid === queryData.orgid);
  const shown = findClasses(stockClassify.filter(isMeant), queryData.text);
  // Spreads the query of this render, so fields that aren't named in changes keep their values.
  const set = (changes: Partial<typeof wholeQuery>) => setQueryData({ ...queryData, ...changes });
  return (
    <section className="class-list">
      <TabStrip
        label="分类"
        tabs={lists}
        value={listType}
        onChange={(next: ListType) => {
          setListType(next);
          // The kinds on offer depend on the list. One left over from the other list would match
          // no option here and could leave the grid empty.
          set({ class_type: '' });
        }}
      />
      <div className="find">
        <TextField
          aria-label="分类编号 / 名称"
          placeholder="分类编号 / 名称"
          value={queryData.text}
          onChange={({ target }) => set({ text: target.value })}
        />
        <Select
          aria-label="分类类型"
          options={[{ value: '', label: '全部类型' }, ...classifyOptions[listType]]}
          value={queryData.class_type}
          onChange={(class_type) => set({ class_type })}
        />
        <Select aria-label="所属机构" options={orgs} value={queryData.orgid} onChange={(orgid) => set({ orgid })} />
        <span className="tools">
          <Button hotkey="F5" onClick={refresh}>
            刷新
          </Button>
          {listType === 'stock' && (
            <Button
              kind="main"
              aria-haspopup="menu"
              onClick={(event) =>
                Menu.show(
                  event,
                  { options: ownKinds.map(({ value, label: title }) => ({ value, title })) },
                  ({ value }) => editClass(value),
                )
              }
            >
              新增
            </Button>
          )}
        </span>
      </div>
      <Veil
        className="rows"
        loading={isLoading && !stockClassify.length}
        tip="数据加载中..."
        stale={
          fault && (
            <>
              {fault}
              <Button size="s" onClick={refresh}>
                重试
              </Button>
            </>
          )
        }
      >
        <Grid
          name="OpManagerClasses"
          headers={classColumns}
          data={shown.map((row): TradeRow => ({ ...row, kid: row.class_sno }))}
          flatten
          empty="没有证券分类"
          onDblClick={(_view, raw) =>
            canChange(raw as ClassRow) && editClass((raw as ClassRow).class_type, raw as ClassRow)
          }
          {...{ keySupport: true, sortable: true }}
        />
      </Veil>
    </section>
  );
});
