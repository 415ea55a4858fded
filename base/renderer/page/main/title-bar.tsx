/*
 * Draws the top strip of the window and decides which tools stand in it, by login, by the
 * single-screen mode and by whether there is a home page. What the window itself does is asked of
 * and sent to the window service, while local state mirrors it for the icons. That mirror is set
 * at once on a click and asked for again after a resize. One guide is shared by the tips and by
 * the controls that settle them, so using a control can end its tip.
 */
import { useEffect, useState } from 'react';
import type { BridgeGlobals } from '../../../../shared/page/bridge';
import { CalendarNotifier } from '../../../calendar/page/notifier';
import { getMiniMode } from '../../../core/common/user-modes';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { PB_MENU } from '../../../core/common/vocabulary/menus';
import { useActions } from '../../../core/page/use-actions';
import { hasFrame } from '../../../core/page/window-frame';
import { DownloadCenter } from '../../../exports/page/download-center';
import { Switch } from '../../../ui/page/kit/checks';
import { Icon } from '../../../ui/page/kit/icons';
import { ToolTip } from '../../../ui/page/kit/tooltip';
import { isFinancial } from '../../common/login/content';
import { CacheStore } from '../market';
import { Appearance } from './appearance';
import { FeedbackButton } from './feedback';
import { type Guide, GuideTip, useGuide } from './guide-tip';
import { HelpMenu } from './help-menu';
import { homePage } from './home-page';
import { ReminderStrip } from './reminder-strip';
import { useEvents, useServices } from './services';
import { ShoppingCart } from './shopping-cart';
import { SystemSettings } from './system-settings';

/**
 * Read once when the module loads, so `OB.env` has to be in place before this is imported.
 */
const isBank = isFinancial((window as unknown as BridgeGlobals).OB.env['APP_CATEGORY']);

/** The window's top strip. Plugins put their own tools into the slots. */
export function TitleBar() {
  const { host, window: own, user, quit } = useServices();
  // Login id, user record and current route are read while rendering and not kept in state; these
  // events bring the redraw.
  useEvents(host.loginInfo.onTradeLoginChange, host.router.onChange);
  const [isMaximised, setMaximised] = useState(false);
  // Passed uncalled, so it runs only for the first render; `ask` keeps the value up to date
  // afterwards.
  const [isFramed, setFramed] = useState(hasFrame);
  const [isFull, setFull] = useState(false);
  /** Somebody trades on one screen alone: what leads elsewhere is gone. What he is told, and the window's buttons, stay. */
  const [isAlone, setAlone] = useState(false);
  useActions(({ type, checked }) => {
    // An action without `checked` counts as false and brings the hidden tools back.
    if (type === Events.hideOtherTabT0) setAlone(Boolean(checked));
  });
  useEffect(() => {
    // The window can also change by other means than these buttons, so its state is asked for on
    // mount and after each resize.
    const ask = async () => {
      setFramed(hasFrame());
      setMaximised(Boolean(await own.getWindowIsMaximized()));
      setFull(Boolean(await own.isFullScreen()));
    };
    void ask();
    addEventListener('resize', ask);
    return () => removeEventListener('resize', ask);
  }, [own]);
  const toggle = () => {
    // The command depends on the state as last known. The icon then turns without waiting for the
    // window, and the next resize replaces the assumption with the real answer.
    own.bwAction(isMaximised ? 'restore' : 'maximize');
    setMaximised(!isMaximised);
  };
  async function toggleFull(): Promise<void> {
    // Asks the window instead of relying on `isFull`, because the command only toggles: the new
    // state is the opposite of whatever held just before it.
    const wasFull = Boolean(await own.isFullScreen());
    own.bwAction('toggleFullScreen');
    setFull(!wasFull);
  }
  const isLoggedIn = Boolean(host.loginInfo.getTradeLoginId());
  // Wrapped in a function so that `getItem` is still called on its storage when `getMiniMode` uses
  // it.
  const readPrivate = (key: string) => host.privateStorage.getItem(key);
  const isFast = getMiniMode(user.PB_USERINFO.uid, CacheStore.getIsSpeedModeAuth(), readPrivate) === 1;
  // The button needs a login, a home page, and a user who isn't confined to one screen.
  const hasHome = isLoggedIn && !isAlone && homePage.isThere;
  // Without a login the first argument is `false` and not an id. The filter drops the home page's
  // tip when there is no such page, as the button that carries the tip is missing then too.
  const guide = useGuide(isLoggedIn && user.PB_USERINFO.uid, (tip) => tip !== 'homepage' || homePage.isThere);
  // the user's session ends with the page, and the login window opens
  const logOut = () => void host.wayOut.leave({ closeSystem: false }, () => location.reload());
  // May be empty, in which case no image is drawn.
  const { icon_url: grade } = user.PB_USERINFO;
  return (
    <header className="title-bar" onDoubleClick={(event) => event.target === event.currentTarget && toggle()}>
      <b className={isBank ? 'bank-logo' : 'normal-logo'}>Ombrel</b>
      <span className="edition">{isBank ? '金融机构版' : '专业投资版'}</span>
      <div id="toolbar-login" />
      {grade && <img className="grade" src={grade} alt="" />}
      {hasHome && <HomeButton guide={guide} />}
      {isLoggedIn && !isAlone && <FeedbackButton />}
      {isLoggedIn && isFast && (
        <span className="speed-mode">
          <Icon name="fast" size={13} />
          极速模式
        </span>
      )}
      <ReminderStrip />
      <div id="toolbar" />
      {isLoggedIn && <CalendarNotifier />}
      {isLoggedIn && !isAlone && <ShoppingCart />}
      {isLoggedIn && <DownloadCenter />}
      <GuideTip guide={guide} tip="scaleSetting" />
      <Appearance onScale={() => guide.settle('scaleSetting')} />
      <GuideTip guide={guide} tip="tradeSetting" />
      <SystemSettings guide={guide} />
      <HelpMenu />
      <span className="panel-button">
        <button
          type="button"
          className="bare"
          title={isFull ? '退出全屏' : '全屏'}
          aria-label={isFull ? '退出全屏' : '全屏'}
          aria-pressed={isFull}
          onClick={() => void toggleFull()}
        >
          <Icon name="full" size={16} />
        </button>
      </span>
      {isLoggedIn && (
        <span className="panel-button">
          <button type="button" className="bare" title="退出登录" aria-label="退出登录" onClick={logOut}>
            <Icon name="leave" size={16} />
          </button>
        </span>
      )}
      <nav className="window-buttons" hidden={isFramed}>
        <button type="button" className="bare window-button" title="最小化" onClick={() => own.bwAction('minimize')}>
          <Icon name="minimise" size={16} />
        </button>
        <button type="button" className="bare window-button" title={isMaximised ? '还原' : '最大化'} onClick={toggle}>
          <Icon name={isMaximised ? 'restore' : 'maximise'} size={16} />
        </button>
        <button type="button" title="关闭" className="bare window-button close" onClick={quit}>
          <Icon name="close" size={16} />
        </button>
      </nav>
    </header>
  );
}

/** The page on which the day begins, and whether it does. */
function HomeButton({ guide }: { guide: Guide }) {
  const { router } = useServices().host;
  // `homePage` holds the setting; this copy is there so that the switch redraws.
  const [isFirst, setFirst] = useState(homePage.isFirst);
  return (
    <span className="home-button">
      <button
        type="button"
        className="bare"
        aria-current={router.current.menuid === PB_MENU.HOMEPAGE ? 'page' : undefined}
        onClick={() => void homePage.open()}
      >
        <Icon name="home" size={14} />
        首页
      </button>
      <ToolTip placement="bottom" title={isFirst ? '默认打开首页' : '默认不打开首页'}>
        <Switch
          label="登录后打开首页"
          checked={isFirst}
          onChange={(isOn) => {
            // Both have to be written: the property changes the setting itself, the state only
            // what the switch shows.
            homePage.isFirst = isOn;
            setFirst(isOn);
            // Whoever has used the switch needs no tip about it any more.
            guide.settle('homepage');
          }}
        />
      </ToolTip>
      <GuideTip guide={guide} tip="homepage" />
    </span>
  );
}
