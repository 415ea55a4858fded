/*
 * Shows a tab for each kind of featured products, with the list the platform holds, a button to
 * upload a new sheet and one to see earlier uploads. A tab's list is read when it mounts, and
 * again after an upload or on a press of 重试. All of these go through the one `load`, which keeps
 * rows, loading flag and fault in a single state object so that they change together.
 */
import type { TradeRow } from '@ob/trade';
import { Button, Tabs } from '@ob/ui';
import { useCallback, useEffect, useRef, useState } from 'react';
import { PagedGrid } from '../../forms/page/paged-grid';
import { type FeaturedKind, featuredKinds, listRows } from '../common/featured-products';
import { askPlatform } from './platform';
import { showHistory } from './upload-history';
import { showUpload } from './upload-popup';

/** Products that the service platform recommends to clients. */
export default function FeaturedProductsPage() {
  return (
    <Tabs noPersist className="admin-tabs">
      {featuredKinds.map((kind) => (
        <div key={kind.id} className="universal-tab" data-id={kind.id} data-label={kind.title}>
          <FeaturedProducts kind={kind} />
        </div>
      ))}
    </Tabs>
  );
}

function FeaturedProducts({ kind }: { kind: FeaturedKind }) {
  const [state, setState] = useState({ rows: [] as readonly TradeRow[], isLoading: true, fault: '' });
  const asked = useRef(0);
  const load = useCallback(async () => {
    // Each call takes the next number, and only the latest may write its answer. If a second read
    // starts while the first is under way, answer 1 finds 1 !== 2 and is dropped, so an older list
    // can't replace a newer one.
    const turn = ++asked.current;
    setState((before) => ({ ...before, isLoading: true }));
    const { data, fault } = await askPlatform(kind.list);
    if (turn !== asked.current) return;
    // On a fault the former rows stay, and the grid says they are from the last query.
    setState(({ rows }) => ({ rows: fault ? rows : listRows(kind, data), isLoading: false, fault }));
  }, [kind]);
  useEffect(() => void load(), [load]);
  const { rows, isLoading, fault } = state;
  return (
    <div className="universal-query">
      <div className="universal-page">
        <div className="universal-actions">
          <Button kind="main" onClick={() => showUpload(kind, () => void load())}>
            文件上传
          </Button>
          <Button onClick={() => showHistory(kind)}>历史上传记录</Button>
        </div>
        <PagedGrid
          keyId={kind.grid}
          headers={Object.entries(kind.columns).map(([title, label]) => ({ title, label }))}
          data={rows}
          isLoading={isLoading}
          stale={
            fault && (
              <>
                {`查询失败：${fault}${rows.length ? '，为上次查询的结果' : ''}`}
                <Button size="s" onClick={() => void load()}>
                  重试
                </Button>
              </>
            )
          }
          gridProps={{ sortable: false }}
        />
      </div>
    </div>
  );
}
