/*
 * Two buttons open popups on the system's caches: one shows the rows of a chosen cache, the other
 * loads the ticked caches anew. Both popups work on one SystemCaches object, by default the store
 * that this window shares. Its init fills the list of caches and has to end before a popup opens,
 * because the view takes the list once and doesn't wait for it. Rows are fetched only when a cache
 * is chosen, whereas an update runs through a CacheUpdate that its popup's content and buttons
 * share.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { api } from '../../../backend/page/backend';
import { systemClock } from '../../../core/common/clock';
import type { TradeRow } from '../../../core/common/trade/row';
import { extendConfig } from '../../../ui/page/grid/extend-config';
import { Button } from '../../../ui/page/kit/button';
import { Checkbox } from '../../../ui/page/kit/checks';
import { Empty } from '../../../ui/page/kit/states';
import { Veil } from '../../../ui/page/kit/veil';
import { HGROUP, View } from '../../../ui/page/layout/groups';
import { MessageApi } from '../../../ui/page/messages/message-api';
import { Popup } from '../../../ui/page/popup/popup';
import {
  type CacheEntry,
  CacheUpdate,
  type CacheUpdateOptions,
  type SystemCaches,
} from '../../common/base-info/cache-update';
import { SystemCacheStore } from '../../common/base-info/system-cache-store';

/** What most changes at the firm are in. */
export const usualCaches = ['@asset', '@assetcomb', '@comb', '@fpcr', '@fundacctlink', '@fundacct', '@fund', '@user'];

/** Of this window. */
export const agCacheStore = new SystemCacheStore((funcid, params) =>
  api.callLBMAsync(funcid, params, { isQuery: true }),
);

/** Lets an administrator look at the system's caches, and load them anew. */
export function SystemCacheTools(props: CacheUpdateOptions & { caches?: SystemCaches }) {
  const { caches = agCacheStore, checked = usualCaches, tipMs } = props;
  // Starts on the list at mount, so that it is usually there by the first click. Nothing waits for
  // the result here; `open` does that.
  useEffect(() => void caches.init(), [caches]);
  /** Who was quicker than the list, or whose list has failed, waits for it here. */
  const open = async (show: () => void) => {
    await caches.init();
    // An empty list is taken for a failed one: the user gets the message instead of an empty
    // popup.
    if (caches.getAgCacheConfig().length) show();
    else MessageApi.show({ type: 'error', content: '未能取得系统缓存列表，请稍后重试' });
  };
  return (
    <span className="system-cache-tools">
      <Button onClick={() => open(() => viewCaches(caches))}>查看系统缓存</Button>
      <Button onClick={() => open(() => updateCaches(caches, { checked, tipMs }))}>更新系统缓存</Button>
    </span>
  );
}

export function viewCaches(caches: SystemCaches): void {
  Popup.show({
    title: '查看系统缓存',
    className: 'cache-manager-popup flush Standard',
    resizable: { defaultSize: { width: 820, height: 520 } },
    content: <CacheView caches={caches} />,
  });
}

export function updateCaches(caches: SystemCaches, options: CacheUpdateOptions = { checked: usualCaches }): void {
  // Made for each opening, so ticks and progress don't carry over to the next. The list below
  // ticks entries on the same object whose updateCache the button calls.
  const update = new CacheUpdate(caches, systemClock, options);
  Popup.show({
    title: '更新系统缓存',
    className: 'cache-manager-popup Standard',
    buttons: ['更新', '关闭'],
    content: <UpdateList update={update} />,
    onBtnClick(press) {
      // Press 1 is 关闭 and answers true at once. Any other press runs the update and answers false
      // only after it has ended.
      if (press === 1) return true;
      return update.updateCache().then(() => false);
    },
  });
}

/**
 * As an observer it renders again when the update's state changes. The controls are disabled
 * during loading, so the choice can't be changed from here under a running update.
 */
const UpdateList = observer(({ update }: { update: CacheUpdate }) => (
  <Veil loading={update.isLoading} tip={update.tipStr}>
    <div className="cache-update">
      <p>
        请选择待更新的系统缓存数据
        <Button size="s" disabled={update.isLoading} onClick={() => update.check(true)}>
          全选
        </Button>
        <Button size="s" disabled={update.isLoading} onClick={() => update.check(false)}>
          全撤
        </Button>
      </p>
      <div className="entries">
        {update.entries.map(({ cachename, cachecaption }) => (
          <Checkbox
            key={cachename}
            checked={update.checked.has(cachename)}
            disabled={update.isLoading}
            onChange={(isChecked) => update.check(isChecked, [cachename])}
          >
            {cachecaption}
          </Checkbox>
        ))}
      </div>
      <output>{update.tipStr}</output>
    </div>
  </Veil>
));

const Grid = extendConfig()({ useRaw: true });
const entryColumns = [
  { title: 'cachecaption', label: '名称', width: 120 },
  { title: 'cachename', label: '缓存', width: 110 },
];

/** The caches, and beside them the rows of the one that is chosen. */
function CacheView({ caches }: { caches: SystemCaches }) {
  const [entries] = useState(() => caches.getAgCacheConfig());
  const [shown, setShown] = useState<CacheEntry>();
  // Undefined means still loading, 'failed' that there is nothing to show, and an array, even an
  // empty one, that the rows have come.
  const [rows, setRows] = useState<readonly TradeRow[] | 'failed'>();
  useEffect(() => {
    if (!shown) return;
    // Belongs to one choice. If A is chosen and then B before A has answered, the cleanup sets A's
    // flag, and A's late rows can't replace those of B.
    let isLeft = false;
    const show = (loaded: readonly TradeRow[] | 'failed') => isLeft || setRows(loaded);
    setRows(undefined);
    // An answer that lacks the chosen name counts as failed, just like a rejected call.
    caches.getCacheConfigData([shown.cachename]).then(
      (loaded) => show(loaded[shown.cachename] ?? 'failed'),
      () => show('failed'),
    );
    return () => {
      isLeft = true;
    };
  }, [caches, shown]);
  // The columns are the keys of the first 50 rows, in the order they first appear: {a, b} and {b,
  // c} give a, b, c. A key that first turns up in row 51 gets no column.
  const columns = Array.isArray(rows) ? [...new Set(rows.slice(0, 50).flatMap(Object.keys))] : [];
  return (
    <HGROUP>
      <View width={250}>
        <Grid
          name="systemCaches"
          headers={entryColumns}
          data={entries.map((entry) => ({ ...entry, kid: entry.cachename }))}
          flatten
          onSelect={(_, row) => setShown(entries.find(({ cachename }) => cachename === row['cachename']))}
        />
      </View>
      {shown ? (
        <Grid
          key={shown.cachename}
          name="systemCacheRows"
          headers={columns.map((title) => ({ title, label: title, width: 100 }))}
          data={Array.isArray(rows) ? rows.map((row, at) => ({ ...row, kid: String(at) })) : []}
          body={rows === undefined ? '加载中' : rows === 'failed' ? `${shown.cachecaption}加载失败` : undefined}
          flatten
        />
      ) : (
        <Empty title="选择左侧的缓存，查看其数据" />
      )}
    </HGROUP>
  );
}
