import { useEffect, useState } from 'react';
import { globalEventBus } from '../../../host/common/event-bus';
import { baseTopics } from '../../../host/common/view-messages';
import { ExtraLayers } from './extra-layers';
import { Notices } from './notices';
import { PluginList } from './plugin-list';
import { PluginPages } from './plugin-pages';
import { PreloadViews } from './preload-views';
import { useServices } from './services';
import { StatusBar } from './status-bar';
import { TitleBar } from './title-bar';

/** The main window around its plugins. */
export function FramelessApp() {
  const { host } = useServices();
  const [showTab, setShowTab] = useState(true);
  // a dialog inside a view darkens the view, and this the rest of the window
  const [masks, setMasks] = useState(0);
  useEffect(() => {
    const shown = host.views.answer(baseTopics.maskShow, () => setMasks((count) => count + 1));
    const hidden = host.views.answer(baseTopics.maskHide, () => setMasks((count) => Math.max(0, count - 1)));
    return () => {
      shown.dispose();
      hidden.dispose();
    };
  }, [host]);
  function toggleTab(): void {
    host.showPluginBar(!showTab);
    setShowTab(!showTab);
  }
  return (
    <div
      className="main-window"
      data-bar={showTab}
      onClick={(event) => globalEventBus.emit('click', event.nativeEvent)}
    >
      <TitleBar />
      <PluginList isShown={showTab} />
      <main>
        <PluginPages />
      </main>
      <StatusBar showTab={showTab} toggleTab={toggleTab} />
      {masks > 0 && <div className="window-mask" />}
      <ExtraLayers />
      <Notices />
      <PreloadViews />
    </div>
  );
}
