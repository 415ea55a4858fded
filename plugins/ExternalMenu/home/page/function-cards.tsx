/*
 * Draws the cards: a page with the liked ones above the categories, and the single card that the
 * home page uses as well. Cards come from the shared store, and a press on the star goes back to
 * it; the store's change then redraws the sections, which are observers. A card itself isn't one
 * and learns its mark from a prop. Where a card leads is settled by targetOf only when it is
 * pressed.
 */
import { host, isWebAddress, SysSettingsModal } from '@ob/renderer';
import { Button, Empty, Floating, Icon, Loader, Popup, ShowMessageBox } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type FunctionCard, targetOf } from '../common/function-cards';
import { favorites as store } from './home-host';

/**
 * In pixels: the height at which a folded section is cut, and also what its content is measured
 * against. With two different values the button to unfold could show for nothing or be missing.
 */
const HIGHEST = 472;
const MOST = 8;
/** The guide stays for the way to it, in ms. */
const WAY = 200;

/**
 * Reads the store, so it has to be called while an observer draws; else a changed mark wouldn't
 * redraw the star.
 */
const isMarked = ({ parentId, minorId }: FunctionCard) =>
  store.favoritesDetail.some((card) => card.parentId === parentId && card.minorId === minorId);

/** Everything that the terminal can do, what the user likes first. */
export const FunctionCardPage = observer(function FunctionCardPage() {
  useEffect(() => {
    void store.load();
  }, []);
  // Both checks ask for an empty list, so a reload leaves the old cards on screen. Loading is
  // looked at first because a retry keeps the old fault until it ends.
  if (store.loading && !store.totalData.length) return <Loader tip="加载中..." />;
  if (store.fault && !store.totalData.length) {
    return (
      <Empty title="功能列表加载失败" hint={store.fault}>
        <Button onClick={() => void store.load()}>重新加载</Button>
      </Empty>
    );
  }
  return (
    <div className="function-cards">
      {store.fault && <p className="fault">加载失败：{store.fault}</p>}
      <FunctionCardSection data={store.favoritesDetail} isFav />
      {store.totalData.map(({ majorName, subCategoryList }) => (
        <FunctionCardSection key={majorName} data={subCategoryList} majorName={majorName} />
      ))}
    </div>
  );
});

interface SectionProps {
  data: readonly FunctionCard[];
  majorName?: string;
  /**
   * Set for the liked cards: each counts as marked without a lookup. When the store has a fault,
   * an empty list isn't called empty, as there may be marks that didn't come.
   */
  isFav?: boolean;
}

export const FunctionCardSection = observer(function FunctionCardSection({ data, majorName, isFav }: SectionProps) {
  const list = useRef<HTMLDivElement>(null);
  const [isExpanded, setExpanded] = useState(false);
  const [isLong, setLong] = useState(false);
  const count = data.length;
  useLayoutEffect(() => {
    // scrollHeight counts what is cut off too, so a folded section can be measured as it stands.
    // Nine cards are long at any height; eight are when they measure 500, as 500 > 472.
    const measure = () => setLong(count > MOST || (list.current?.scrollHeight ?? 0) > HIGHEST);
    const frame = requestAnimationFrame(measure);
    addEventListener('resize', measure);
    return () => {
      cancelAnimationFrame(frame);
      removeEventListener('resize', measure);
    };
  }, [count]);
  return (
    <section>
      <h3>{majorName || '我的收藏'}</h3>
      <div ref={list} className="cards" style={isExpanded ? undefined : { maxHeight: HIGHEST }}>
        {data.map((card) => (
          <MenuFunctionCard
            key={`${card.parentId} ${card.minorId}`}
            data={card}
            isMark={isFav || isMarked(card)}
            setFavorites={(...mark) => void store.updateFavorites(...mark)}
          />
        ))}
      </div>
      {!count && !(isFav && store.fault) && <Empty title={isFav ? '暂无收藏' : '暂无数据'} />}
      {isLong && (
        <Button kind="link" onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? '收起' : '展开'}
        </Button>
      )}
    </section>
  );
});

interface CardProps {
  data: FunctionCard;
  isMark: boolean;
  setFavorites(parentId: string, minorId: string, mark: boolean): void;
}

export function MenuFunctionCard({ data, isMark, setFavorites }: CardProps) {
  const { parentId, minorId, minorName, minorIcon, businessScenario, functionDesc, op_desc_url: guide } = data;
  const [anchor, setAnchor] = useState<Element>();
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(leaving.current), []);
  // Any pending close is dropped first. Called with the card's element it opens the guide, if
  // there is an address for it; called from the guide itself, without one, it only keeps it open.
  // Whoever leaves the card and reaches the guide after 150 ms still finds it; after 200 ms it
  // closes.
  const stay = (element?: Element) => {
    clearTimeout(leaving.current);
    if (element && isWebAddress(guide)) setAnchor(element);
  };
  const leave = () => {
    leaving.current = setTimeout(() => setAnchor(undefined), WAY);
  };
  return (
    <article onPointerEnter={({ currentTarget }) => stay(currentTarget)} onPointerLeave={leave}>
      <button type="button" className="bare open" title={minorName} onClick={() => open(data)}>
        {isWebAddress(minorIcon) ? <img src={minorIcon} alt="" /> : <Icon name="page" size={16} />}
        <b>{minorName}</b>
      </button>
      <button
        type="button"
        className="bare mark"
        aria-pressed={isMark}
        onClick={() => setFavorites(parentId, minorId, !isMark)}
      >
        <i aria-hidden>{isMark ? '★' : '☆'}</i>
        {isMark ? '取消收藏' : '收藏'}
      </button>
      <span className="labels">
        {[...businessScenario, ...functionDesc].map((text) => (
          <u key={text} title={text}>
            {text}
          </u>
        ))}
      </span>
      <Button kind="link" size="s" onClick={() => openManual(data)}>
        操作手册
      </Button>
      {anchor && (
        <Floating anchor={anchor} className="function-guide" onPointerEnter={() => stay()}>
          <p>点击下方图片，查看引导。</p>
          <button
            type="button"
            className="bare"
            onClick={() => {
              setAnchor(undefined);
              Popup.show({
                ...{ title: minorName, className: 'function-guide-preview', buttons: ['关闭'], onBtnClick: () => true },
                content: <img src={guide} alt="引导图片" />,
              });
            }}
          >
            <img src={guide} alt="引导图片" width={160} height={80} />
          </button>
        </Floating>
      )}
    </article>
  );
}

function open({ menuId }: FunctionCard): void {
  const target = targetOf(menuId);
  if (!target) return ShowMessageBox('提示', '菜单ID不存在，请联系技术人员。');
  if ('settings' in target) return void SysSettingsModal.open({ menuId: target.settings });
  const { menuid, targetUrl } = target;
  void host.router.navigateTo(menuid, targetUrl ? { params: { menuid: String(menuid), targetUrl } } : {});
}

/** In the system's browser, and only what a browser shows. */
function openManual({ operationDesc }: FunctionCard): void {
  if (!isWebAddress(operationDesc)) return ShowMessageBox('提示', '链接不存在，请联系技术人员。');
  // Written with window because a bare open here is the function above. noopener gives the opened
  // page no handle on this window.
  window.open(operationDesc, '_blank', 'noopener,noreferrer');
}
