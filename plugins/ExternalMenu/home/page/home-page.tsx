/*
 * Lays out the home page: products and assets on the left, and beside them either the banner,
 * messages, to-dos and favourites or the full list of functions. While the page is shown it binds
 * its menu id and has the figures refreshed; hiding it resets the binding. Favourites and the full
 * list read one store, so a star pressed in either holds in both. Messages and to-dos come from a
 * plugin that is fetched once the browser is idle.
 */
import { AssetPanel, AssetTendency, fundOverviewInfo, MyProducts } from '@ob/overview';
import { host, type MenuPageProps, MsgManager, PB_MENU } from '@ob/renderer';
import { processLog } from '@ob/trade';
import { Button, Empty, Loader } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect, useState } from 'react';
import { FunctionCardPage, MenuFunctionCard } from './function-cards';
import { HomeBanner } from './home-banner';
import { favorites } from './home-host';
import { MonitoredStockRiskCard } from './monitored-stocks';
import './home.css';

/** After so long away, in ms, the figures are asked for anew. */
const OLD = 60_000;

/** Where the day begins: what the products are worth, how they went, what waits, and where to go. */
export default function Homepage({ isShown }: MenuPageProps) {
  // Switching takes the other view off the page, so its parts start over on the way back: the
  // banner and the favourites ask again.
  const [hasAll, setAll] = useState(false);
  useEffect(() => {
    if (!isShown) return;
    MsgManager.bindPBGParams({ g_menuid: PB_MENU.HOMEPAGE });
    // what other pages ask for isn't asked for by this one
    return () => MsgManager.bindPBGParams({ g_menuid: 0 });
  }, [isShown]);
  useEffect(() => {
    if (!isShown) return;
    fundOverviewInfo.queryFundAuthority();
    fundOverviewInfo.refreshAfter(OLD);
  }, [isShown]);
  return (
    <div className="home-page">
      <div className="left">
        <MyProducts />
        <AssetPanel />
      </div>
      {hasAll ? (
        <section className="tm-section home-functions">
          <header>
            <b>全部功能</b>
            <span className="gap" />
            <Button size="s" onClick={() => setAll(false)}>
              返回
            </Button>
          </header>
          <FunctionCardPage />
        </section>
      ) : (
        <>
          <div className="centre">
            <HomeBanner isShown={isShown} />
            <AssetTendency />
            <TradePart name="HomeMessages" title="消息" isShown={isShown} />
          </div>
          <div className="right">
            <TradePart name="HomeTodo" title="待办" isShown={isShown} />
            <MonitoredStockRiskCard />
            <Favorites showAll={() => setAll(true)} />
          </div>
        </>
      )}
    </div>
  );
}

/**
 * Each card here is marked, so its button only unmarks: the card leaves at once and returns if the
 * service refuses.
 */
const Favorites = observer(function Favorites({ showAll }: { showAll(): void }) {
  useEffect(() => {
    void favorites.load();
  }, []);
  // Read while drawing, which is what makes the observer follow all three. The fault may also come
  // from the list of all cards, which load() asks for too.
  const { favoritesDetail: cards, fault, loading } = favorites;
  return (
    <section className="tm-section home-favorites">
      <header>
        <b>我的收藏</b>
        <span>{cards.length || ''}</span>
        <span className="gap" />
        <Button kind="link" onClick={showAll}>
          全部功能
        </Button>
      </header>
      {fault && <p className="fault">加载失败：{fault}</p>}
      <div className="function-cards">
        <div className="cards">
          {cards.map((card) => (
            <MenuFunctionCard
              key={`${card.parentId} ${card.minorId}`}
              data={card}
              isMark
              setFavorites={(...mark) => void favorites.updateFavorites(...mark)}
            />
          ))}
        </div>
        {!cards.length && !loading && !fault && <Empty title="暂无收藏" />}
      </div>
    </section>
  );
});

type Part = ComponentType<{ isShown: boolean }>;
type LoadParts = () => Promise<Readonly<Record<string, Part>>>;

interface TradePartProps {
  name: 'HomeMessages' | 'HomeTodo';
  title: string;
  isShown: boolean;
}

/** What the trading plugin knows. It is loaded for it, if nobody has needed it before. */
function TradePart({ name, title, isShown }: TradePartProps) {
  // Undefined while waiting, { Part } when loaded, {} after a failure. A component is a function,
  // and setLoaded would call a bare one as an updater; the object around it prevents that.
  const [loaded, setLoaded] = useState<{ Part?: Part }>();
  useEffect(() => {
    const load = async () => {
      const { pluginStore } = host;
      await pluginStore.loadPlugin('PBTrade');
      const parts = await (pluginStore.getImpl('PBTrade:HomeParts') as LoadParts)();
      // A name that the plugin lacks gives { Part: undefined }, which is drawn like a failure.
      setLoaded({ Part: parts[name]! });
    };
    // the page is drawn first
    const waiting = requestIdleCallback(() => {
      load().catch((error: unknown) => {
        // The error ends in this section: it shows a failure text, and the rest of the page goes
        // on.
        processLog.error('[Homepage] without the trading plugin:', error);
        setLoaded({});
      });
    });
    // Stops a load that hasn't begun; one under way runs to its end.
    return () => cancelIdleCallback(waiting);
  }, [name]);
  const Part = loaded?.Part;
  return (
    <section className="tm-section">
      {Part ? (
        <Part isShown={isShown} />
      ) : (
        <>
          <header>
            <b>{title}</b>
          </header>
          {loaded ? <Empty title={`${title}加载失败`} hint="请重新启动终端后再试。" /> : <Loader tip="加载中..." />}
        </>
      )}
    </section>
  );
}
