/*
 * Shows the list of news beside the content of the active item, and lets the user rate each item
 * once. Opening the page resets the unread count, takes the reminder away and loads afresh; the
 * observer then draws again whenever the store's list, active item or fault changes. Clicks on a
 * row go to the store as a selection, clicks on its buttons as a rating, and the reloaded list
 * brings the rating back into the row.
 */
import { ExternalPage, isWebAddress, type MenuPageProps, reminderStrip } from '@ob/renderer';
import { formatTimeOfDay, textOf } from '@ob/trade';
import { Button, classes, Empty, Loader, Menu } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { type Evaluation, isPositive, ratingOf, type SmartInfo } from '../common/smart-info';
import { CARD, smartInfoStore as store } from './smart-info-store';
import './smart-info.css';

/** News, and the page of the one that is read. */
export default observer(function SmartInfoPanel({ isShown }: MenuPageProps) {
  useEffect(() => {
    // Told before the load and also when the page is hidden: the store announces nothing while it
    // is open, and must know when to begin again.
    store.toggleAppBarShowSmartInfoNum(isShown);
    if (!isShown) return;
    reminderStrip.close(CARD);
    void store.load();
  }, [isShown]);
  const { SmartInfoList: list, active, fault } = store;
  // No list yet means loading or a failed first load. When a later load fails the old list stays,
  // and the fault stands above it.
  if (!list) return fault ? <Empty title={fault} hint="重新打开本页面后再试" /> : <Loader tip="加载中..." />;
  // The store falls back to the first item, so there is no active one just when the list is empty.
  if (!active) {
    return <Empty title="暂时没有资讯推送，先去别的页面看看吧" />;
  }
  // Anything that isn't a web address is left unopened, and the item's summary is shown in its
  // place.
  const url = textOf(active['url']);
  return (
    <div className="smart-info">
      <div className="SmartInfoListContainer">
        {fault && <p className="fault">{fault}</p>}
        {list.map((info) => (
          <SmartInfoRow key={info.infoid} info={info} isActive={info === active} />
        ))}
      </div>
      <div className="SmartInfoContent">
        {isWebAddress(url) ? <ExternalPage key={url} url={url} /> : <p className="text">{textOf(active['roundup'])}</p>}
      </div>
    </div>
  );
});

const denied: readonly (readonly [Evaluation, string])[] = [
  ['mismsg', '消息不准'],
  ['misobject', '标的不准'],
];

/**
 * A click on the row selects it; the box with the buttons stops its clicks, so that rating an item
 * doesn't also open it.
 */
function SmartInfoRow({ info, isActive }: { info: SmartInfo; isActive: boolean }) {
  const { infoid, title, roundup, publish_time, effectStks } = info;
  const rating = ratingOf(info);
  // Once rated, neither button sends anything. With T the first has the tick and the second is
  // disabled; with mismsg the first is disabled and the second reads 消息不准 with a tick.
  const isOpen = !rating;
  const choose = (value: Evaluation, text: string) => void store.onEvaluate(value, infoid, text);
  return (
    <section className={classes(isActive && 'active')} onClick={() => store.selectedInfo(info)}>
      <h4>
        <time>{formatTimeOfDay(textOf(publish_time).padStart(6, '0'))}</time>
        <span>{textOf(title)}</span>
        <b className={isPositive(info) ? 'up' : 'down'}>{isPositive(info) ? '正面' : '负面'}</b>
      </h4>
      <p>{textOf(roundup)}</p>
      <p className="weak">影响股票：{textOf(effectStks)}</p>
      <div className={classes('evaluate', isOpen && 'notSelected')} onClick={(event) => event.stopPropagation()}>
        <Button
          size="s"
          kind="quiet"
          disabled={!isOpen && rating !== 'T'}
          onClick={() => isOpen && choose('T', '有用')}
        >
          有用{rating === 'T' && ' ✓'}
        </Button>
        <Button
          size="s"
          kind="quiet"
          disabled={rating === 'T'}
          onClick={(event) => {
            // The button stays enabled after a negative rating to show it, so the click itself has
            // to check that none was given.
            if (isOpen)
              Menu.show(event, { options: denied.map(([value, title]) => ({ value, title })) }, ({ value, title }) =>
                choose(value, title),
              );
          }}
        >
          {denied.find(([value]) => value === rating)?.[1] ?? '没用'}
          {!isOpen && rating !== 'T' && ' ✓'}
        </Button>
      </div>
    </section>
  );
}
