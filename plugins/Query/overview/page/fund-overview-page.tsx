/*
 * Lays out the fund overview and keeps the holdings in step with the product chosen in `info`.
 * While the page is shown it listens for a changed product and for finished loads, and passes the
 * product's id to `holdDetail`, which asks for units and holdings. The panels read those shared
 * stores themselves, so hardly any data is passed down as props.
 */
import { AccountRefreshButton, AssetPanel, AssetTendency, fundOverviewInfo as info, MyProducts } from '@ob/overview';
import { CacheStore, type MenuPageProps, PB_MENU, User } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Button, Loader } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { closeExportQuery, showExportQuery } from '../../exports/page/export-query-popup';
import { FundUnits, HoldDetail } from './hold-detail';
import { holdDetail } from './hold-store';
import './overview-page.css';

/** After so long away, in ms, the figures are asked for anew. */
const OLD = 60_000;

/** What a product owns, how it moved, and a way to take everything out. */
export default observer(function FundOverviewLayout({ isShown }: MenuPageProps) {
  // Listeners live only while the page is shown; hiding or unmounting it runs the cleanup that
  // disposes them.
  useEffect(() => {
    if (!isShown) return;
    // Reads the active product when called, not when the effect ran, so a finished load uses the
    // current one.
    const load = () => void holdDetail.onChangeFundid(info.activeAsset?.fundid);
    const listeners = [
      info.onChangeFundid((fundid) => void holdDetail.onChangeFundid(fundid)),
      info.onLoadFinish(load),
    ];
    // The listeners above are in place before anything is asked, so an early answer isn't missed.
    info.queryFundAuthority();
    info.refreshAfter(OLD);
    // A product that was active before needs no change event to be loaded. Should an event ask for
    // it as well, the store keeps only the answer to the latest call.
    if (info.activeAsset) load();
    return () => {
      for (const listener of listeners) listener.dispose();
    };
  }, [isShown]);
  // The function itself is returned as the cleanup, so the popup closes on unmount and not on
  // mount.
  useEffect(() => closeExportQuery, []);
  const id = textOf(info.activeAsset?.fundid);
  useEffect(() => {
    // another user or organisation: what was there is none of theirs, whether their products come or not
    if (!id) void holdDetail.onChangeFundid(undefined);
  }, [id]);
  // A refresh with products already there keeps them on screen instead of the loader.
  if (info.isLoading && !info.assets.length) return <Loader tip="加载中..." />;
  return (
    <div className="query-overview">
      <div>
        <MyProducts
          refresh={
            <AccountRefreshButton
              assets={CacheStore.getAllAsset().filter(({ fundid }) => textOf(fundid) === id)}
              refresh={() => void info.queryFundInfo()}
            />
          }
        />
        <AssetPanel />
      </div>
      <div>
        <AssetTendency />
        <FundUnits />
      </div>
      <div>
        {User.hasMenu(PB_MENU.DATAQUERY_EXPORTQUERY) && (
          <section className="tm-section">
            <header>
              <span>数据汇总查询 :</span>
              <span className="gap" />
              <Button size="s" onClick={showExportQuery}>
                一键查询导出
              </Button>
            </header>
          </section>
        )}
        <HoldDetail />
      </div>
    </div>
  );
});
