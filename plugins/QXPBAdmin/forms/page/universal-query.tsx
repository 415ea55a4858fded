/*
 * Runs a whole page from a definition: a search form, action buttons, an optional tree that
 * narrows the rows, and a paged grid. The data lives in a store that outlasts the component, so
 * coming back shows the earlier result without asking again unless its parameters have changed.
 * Buttons, shortcuts and double clicks all pass through `start`, which checks the action, picks
 * one of several ways to carry it out and ends with the follow-up the definition names. While an
 * action or a question is running, `isBusy` keeps another from starting.
 */
import { agCacheStore, CacheStore, useShortcuts } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Button, type ButtonProps, ResizePanel, ShowMessageBox, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { cachesOf } from '../../common/dictionaries';
import { askSets, callAction, dictionaries, firmNow, getPDC, updatePDC } from '../../page/admin-host';
import { ownPopups } from '../../page/own-popups';
import { getTableColumns, transValueByLbmout } from '../common/columns';
import type { FormAction } from '../common/definitions';
import type { FormPageConfig } from '../common/form-config';
import { branchesOf, UniversalQueryStore } from '../common/universal-query';
import { type AskedAction, askForAction } from './action-popup';
import { ConfigableFormBox } from './configable-form-box';
import { EntryTree } from './entry-tree';
import { exportWithPreview } from './export-preview';
import { type FocusRow, PagedGrid, type PagedGridHandle } from './paged-grid';
import { UniversalImport } from './universal-import';

/** What a page has found stays while others are looked at. */
const stores = new Map<string, UniversalQueryStore>();

/**
 * Reuses a store only for the very same `config` object. A definition that was loaded anew has the
 * same key but is another object, so it gets a fresh store that replaces the old one.
 */
function storeOf(config: FormPageConfig): UniversalQueryStore {
  const known = stores.get(config.key);
  if (known && known.config === config) return known;
  const store = new UniversalQueryStore(config, {
    clock: { now: firmNow },
    call: (funcid, params, isQuestion) => (isQuestion ? askSets : callAction)(funcid, params),
  });
  stores.set(config.key, store);
  return store;
}

/**
 * Flags within the number `defcreateact`: 8 shows only the export button, 16 only the import
 * button, 24 both, and 0 or nothing neither.
 */
const exportBit = 8;
const importBit = 16;

export interface UniversalQueryProps {
  config: FormPageConfig;
  /** The record of another list that its own belong to: part of all that is asked and sent. */
  about?: TradeRow | undefined;
  /** The record that the user looks at, as it is now; none once it has gone. */
  onFocus?(row: TradeRow | undefined): void;
}

/** A page that the firm describes: its search, its actions and its rows. Nobody has programmed it. */
export const UniversalQuery = observer(function UniversalQuery({ config, about, onFocus }: UniversalQueryProps) {
  const [store] = useState(() => storeOf(config));
  const [branch, setBranch] = useState('');
  const [isActing, setActing] = useState(false);
  const grid = useRef<PagedGridHandle>(null);
  const { formpage } = config;
  const caption = textOf(formpage['caption']);
  const { search, searchAction } = store;
  const isBusy = store.isLoading || isActing;

  // An effect event, so it sees the newest values without being a reason for the effect to run.
  // The parameters remembered for this page go before the action's own defaults.
  const begin = useEffectEvent(() => {
    for (const one of store.defaults) void run(one, getPDC(config.key) ?? one.defaultParams);
  });
  // Kept as text because a caller may pass a new `about` object on each render; the effect then
  // runs again only when its content differs.
  const owner = JSON.stringify(about ?? {});
  useEffect(() => {
    // Comes before the check below, so that the check is made on a store that already knows the
    // record it belongs to.
    if (JSON.stringify(store.about) !== owner) store.belongTo(JSON.parse(owner) as TradeRow);
    if (!store.rows.length || store.checkIsParamsChanged()) void ready(config).then(begin);
  }, [store, config, owner]);

  async function run(one: FormAction, params: TradeRow): Promise<void> {
    // Only a search is remembered; the parameters of other actions would otherwise come back as
    // the search form's first values.
    if (one.actiontype === '1') updatePDC(config.key, params);
    await store.doFormAction(one, params);
  }

  // A ref, since a change of the looked-at record needs no new render of this page.
  const looked = useRef<TradeRow>(undefined);
  function look(row: TradeRow | undefined): void {
    looked.current = row;
    onFocus?.(row);
  }
  // After the rows have changed, finds the looked-at record again by its `kid` and passes on its
  // new content. If it isn't there, `look` gets undefined, which also clears the ref, so later
  // changes of the rows report nothing until the user picks again.
  const lookAgain = useEffectEvent((rows: readonly TradeRow[]) => {
    const kid = looked.current?.['kid'];
    if (kid !== undefined) look(rows.find((row) => row['kid'] === kid));
  });
  useEffect(() => lookAgain(store.rows), [store.rows]);

  const again = () => store.again();

  /** Nothing else begins meanwhile, however long the firm takes for it. */
  async function acting(run: () => Promise<void>): Promise<void> {
    setActing(true);
    try {
      await run();
    } finally {
      // Runs after a failure too; otherwise the buttons would stay disabled.
      setActing(false);
    }
  }

  /** From a button, a key or a double click. */
  async function start(one: FormAction): Promise<void> {
    // The buttons are disabled while busy, but shortcuts and double clicks aren't, so they are
    // stopped here.
    if (isBusy) return;
    const focus = grid.current?.getFocusRow();
    // The order from here on matters: a refusal ends it first, a search runs at once, then come
    // the action's own `open` and a popup registered under its `popup` name, and only what is left
    // gets the general form below.
    const asked = store.getFormactionReParams(one, focus?.row);
    if ('refusal' in asked) return void ShowMessageBox(textOf(one['describe']) || one.actionnameShow, asked.refusal);
    if (one.actiontype === '1') return run(one, asked.params);
    if (one.open) return one.open(focus?.row, again);
    const own = ownPopups[textOf(one['popup'])];
    if (own) return acting(async () => (await own())(one, focus?.row, again));
    await acting(async () => {
      let hasFailed = false;
      // Set only for a change of the record with the focus; this decides further down whether the
      // answer goes out as a change from a known record or as a plain action.
      const changed = one.actiontype === '4' ? focus : undefined;
      const isAboutRow = changed || Number(one['mustparamvalue']);
      // he says yes to the record as it is now, not as it stood in a list that may be hours old
      const latest = focus && isAboutRow ? await store.latest(focus.row) : { row: focus?.row };
      // Only an action about a record asks the firm for its latest content. Others go on with the
      // row from the list, which may be undefined.
      if ('refusal' in latest) return void ShowMessageBox(one.actionnameShow, latest.refusal);
      const { row } = latest;
      // A change goes out together with the record it started from, and `addTo` is handed over
      // only if the store says that this action adds to the record. Everything else goes through
      // `doFormAction`.
      const send: AskedAction['send'] = async (params, add) => {
        const addTo = (funcid: number, sent: TradeRow) => callAction(funcid, sent, add);
        const answer = await (changed && row
          ? store.changeFrom(row, one, params, store.addsTo(row, one) ? addTo : undefined)
          : store.doFormAction(one, params, true, addTo));
        // Holds the last answer only: a failed try followed by a successful one leaves it false.
        hasFailed = answer.errcode !== 0;
        return answer;
      };
      // The parameters are worked out a second time from `row` and spread after `asked`, so values
      // of the latest record win over those of the list.
      const done = await askForAction({
        ...{ action: one, fields: store.configOf(one).lbmin, row },
        ...{ ...asked, ...store.getFormactionReParams(one, row) },
        subject: row && Number(one['mustparamvalue']) ? subjectOf(row) : '',
        send,
      });
      // nobody knows what became of it, or others have changed the record meanwhile: the list tells
      if (!done) return void (hasFailed && (await again()));
      toast({ type: 'success', content: `${one.actionnameShow}成功` });
      // Awaited before the follow-up, so that whatever the action does at its end is finished when
      // the list is asked again.
      await one.done?.();
      await follow(one, focus, done);
    });
  }

  /** What its first columns say. */
  const subjectOf = (row: TradeRow) =>
    store.columns
      .filter(({ visible }) => textOf(visible) !== '0')
      .slice(0, 4)
      .map((one) => textOf(transValueByLbmout(row, one, dictionaries)))
      .filter(Boolean)
      .join(' ');

  /** What the firm wants done afterwards. A record that was changed is shown so in its place. */
  async function follow(one: FormAction, focus: FocusRow | undefined, sent: TradeRow): Promise<void> {
    // `afterexecactid` names the next action; without a match nothing follows and the list stays
    // as it is.
    const next = store.actionOf(one['afterexecactid']);
    if (!next) return;
    // After a change, a search as the follow-up isn't run: the sent values are put into the row
    // with the same `kid`, which keeps page and focus. An action that adds to the record is the
    // exception, as the sent values aren't the resulting ones.
    if (next.actiontype === '1' && one.actiontype === '4' && focus) {
      // what an amount has made of the record only the firm knows
      if (store.addsTo(focus.row, one)) return void (await store.doFormAction(next, {}, false));
      return store.updateData(focus.kid, sent);
    }
    // what was asked for stays what is asked for
    await store.doFormAction(next, next.actiontype === '1' ? store.queryData : {}, next.actiontype !== '4');
  }

  const keys = Object.fromEntries(
    config.formaction.flatMap((one) => {
      const key = textOf(one['shortcut']).toLowerCase().replace(/^@/, '');
      return key ? [[key, () => void start(one)]] : [];
    }),
  );
  useShortcuts(keys);
  const opened = config.formaction.find((one) => textOf(one['shortcut']).startsWith('@'));

  const tree = search?.linkctrl?.['j']?.attrs;
  // 'a;b' gives two key fields; a missing setting gives an empty list.
  const keyfields = (tree?.['keyfield'] ?? '').split(';').filter(Boolean);
  // The column whose words name the branches: `displayfield` where given, otherwise the key field
  // if there is exactly one. Without such a column the tree has no branches.
  const titleField = store.columns.find(
    ({ fieldname }) => fieldname === (tree?.['displayfield'] ?? (keyfields.length === 1 ? keyfields[0] : '')),
  );
  const branches = titleField
    ? branchesOf(store.rows, keyfields, (row) => textOf(transValueByLbmout(row, titleField, dictionaries)))
    : [];
  // its last record may have gone, or stand on another page
  const isBranch = branches.some(({ key }) => key === branch);
  // Joins the key fields in the same way as a branch key: the values 600 and 1 make '600;1'. A
  // chosen branch that no longer exists shows all rows instead of none.
  const rows = isBranch
    ? store.rows.filter((row) => keyfields.map((name) => textOf(row[name])).join(';') === branch)
    : store.rows;
  const columns = getTableColumns(store.columns);
  // Holds only the fields of the store's columns, turned into words. Grid and export share it, so
  // the file says what the screen says.
  const viewOf = (row: TradeRow): TradeRow =>
    Object.fromEntries(store.columns.map((one) => [one.fieldname, transValueByLbmout(row, one, dictionaries)]));
  const buttons = Number(formpage['defcreateact'] || 0);
  // With 50 rows shown of 120 found, the export notes both numbers; with all of them shown the
  // text is empty and no note appears. A chosen branch lowers the first number too.
  const part = rows.length < store.total ? `只含列表当前显示的${rows.length}条，查询结果共${store.total}条` : '';

  const actions = store.buttons.map((one) => (
    <Button key={textOf(one.actionid)} {...lookOf(one)} disabled={isBusy} onClick={() => void start(one)}>
      {one.actionname.replace('&', '')}
    </Button>
  ));
  const defaults = (
    <>
      {Boolean(buttons & importBit) && (
        <Button
          kind="main"
          disabled={isBusy}
          onClick={() => void acting(() => UniversalImport.getInstance().show(config, again))}
        >
          导入
        </Button>
      )}
      {Boolean(buttons & exportBit) && (
        <Button
          disabled={isBusy}
          onClick={() =>
            exportWithPreview({
              ...{ title: caption, keyId: config.key, headers: columns, data: rows, viewOf },
              ...{ note: part, stale: store.fault },
            })
          }
        >
          导出
        </Button>
      )}
    </>
  );
  return (
    <div className="universal-query">
      {tree && (
        <ResizePanel width={200} minWidth={120} maxWidth={480} className="universal-tree">
          <EntryTree
            label={tree['displaytopname'] ?? caption}
            entries={[{ key: '', title: tree['displaytopname'] || '全部', children: branches }]}
            value={isBranch ? branch : ''}
            onPick={setBranch}
          />
        </ResizePanel>
      )}
      <div className="universal-page">
        {searchAction && search ? (
          <ConfigableFormBox
            className="search-box col-4"
            lbmin={search.lbmin}
            actiontype="1"
            isShowBtn
            btnText={searchAction.actionnameShow || '查询'}
            isLoading={isBusy}
            initFormData={{ ...searchAction.defaultParams, ...getPDC(config.key) }}
            defaults={() => searchAction.defaultParams}
            onBtnClick={(params) => {
              // Goes back to the top of the tree, so that the new result is seen whole and not cut
              // down to the branch chosen before.
              setBranch('');
              return run(searchAction, params);
            }}
            leftBtns={actions}
            defaultBtns={defaults}
          />
        ) : (
          actions.length > 0 && <div className="universal-actions">{actions}</div>
        )}
        <PagedGrid
          ref={grid}
          keyId={config.key}
          headers={columns}
          data={rows}
          isDataPaged={!store.isFrontPage}
          question={store.isFrontPage ? JSON.stringify([store.queryData, branch]) : undefined}
          total={store.isFrontPage ? undefined : store.total}
          currentPage={store.isFrontPage ? undefined : Number(store.queryData['current_page'])}
          currentPageSize={Number(store.queryData['page_size'])}
          isLoading={store.isLoading}
          stale={
            store.fault && (
              <>
                {store.fault}
                {searchAction && (
                  <Button size="s" onClick={() => void again()}>
                    重试
                  </Button>
                )}
              </>
            )
          }
          gridConfig={{ dataForRow: viewOf }}
          gridProps={{
            ...(opened && { onDblClick: () => void start(opened) }),
            ...(onFocus && { onSelect: (_at, row) => look(row) }),
          }}
          onPageChange={(current_page, page_size) => {
            // The new page has to be in the query before it is asked again. The grid calls this
            // only for rows that the firm pages; otherwise it turns the pages itself.
            store.updataQueryData({ current_page, page_size });
            void again();
          }}
        />
      </div>
    </div>
  );
});

/** Red is the one to think about, green adds, the others are blue, unless the firm says otherwise. */
function lookOf({ actiontype, statusctrl }: FormAction): Pick<ButtonProps, 'kind' | 'className'> {
  // 'backcolor=green' gives 'green' and in the end the class 'bg-green'; letters or digits between
  // 'backcolor' and '=' are allowed. Without a match `colour` is undefined and the action's type
  // decides.
  const [, colour] = /backcolor\w*=(\w+)/i.exec(textOf(statusctrl)) ?? [];
  const usual: Readonly<Record<string, string>> = { '2': 'red', '3': 'green' };
  const name = colour ?? usual[actiontype] ?? 'blue';
  return { kind: 'quiet', className: `bg-${name}` };
}

/** Tables that its rows name have to be there before they can be read, and the names of securities. */
async function ready(config: FormPageConfig): Promise<void> {
  // Gathers the output fields of all the form's actions, not just those of the search, so rows
  // from any of them find their tables.
  const fields = Object.values(config.lbmout).flat();
  await agCacheStore.getCacheConfigData(cachesOf(fields.map(({ dictitem }) => dictitem)));
  // Waits for the securities only if some field refers to them; other pages are spared that wait.
  if (fields.some(({ dictitem }) => textOf(dictitem).startsWith('@stock'))) await CacheStore.getdebounceFreeze();
}
