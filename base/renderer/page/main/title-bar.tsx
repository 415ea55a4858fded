import { useEffect, useState } from 'react';
import { hasFrame } from '../../../core/page/window-frame';
import { DownloadCenter } from '../../../exports/page/download-center';
import { Icon } from '../../../ui/page/kit/icons';
import { Appearance } from './appearance';
import { HelpMenu } from './help-menu';
import { ReminderStrip } from './reminder-strip';
import { useEvents, useServices } from './services';
import { SystemSettings } from './system-settings';

/** The window's top strip. Plugins put their own tools into the slots. */
export function TitleBar() {
  const { host, window: own, user, quit } = useServices();
  useEvents(host.loginInfo.onTradeLoginChange);
  const [isMaximised, setMaximised] = useState(false);
  const [isFramed, setFramed] = useState(hasFrame);
  useEffect(() => {
    const ask = async () => {
      setFramed(hasFrame());
      setMaximised(Boolean(await own.getWindowIsMaximized()));
    };
    void ask();
    addEventListener('resize', ask);
    return () => removeEventListener('resize', ask);
  }, [own]);
  const toggle = () => {
    own.bwAction(isMaximised ? 'restore' : 'maximize');
    setMaximised(!isMaximised);
  };
  // the user's session ends with the page, and the login window opens
  const logOut = () => void host.wayOut.leave({ closeSystem: false }, () => location.reload());
  const { icon_url: grade } = user.PB_USERINFO;
  return (
    <header className="title-bar" onDoubleClick={(event) => event.target === event.currentTarget && toggle()}>
      <b>Ombrel</b>
      <div id="toolbar-login" />
      {grade && <img className="grade" src={grade} alt="" />}
      <ReminderStrip />
      <div id="toolbar" />
      {host.loginInfo.getTradeLoginId() && <DownloadCenter />}
      <Appearance />
      <SystemSettings />
      <HelpMenu />
      {host.loginInfo.getTradeLoginId() && (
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
