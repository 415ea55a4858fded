/*
 * Lays out the main window: title bar, plugin list, pages and status bar, with the mask, extra
 * layers, preloaded views and lock screen after them. Whether the plugin bar shows is held here
 * and passed to the list and the status bar. Clicks that bubble up to the frame go on to the
 * global event bus as native events.
 */
import { useState } from 'react';
import { globalEventBus } from '../../../host/common/event-bus';
import { ExtraLayers } from './extra-layers';
import { LockScreen } from './lock-screen';
import { PluginList } from './plugin-list';
import { PluginPages } from './plugin-pages';
import { PreloadViews } from './preload-views';
import { useServices } from './services';
import { StatusBar } from './status-bar';
import { TitleBar } from './title-bar';
import { useViewMask } from './use-view-mask';

/** The main window around its plugins. */
export function FramelessApp() {
  const { host } = useServices();
  const [showTab, setShowTab] = useState(true);
  const isMasked = useViewMask(host.views);
  function toggleTab(): void {
    // The host is told the same new value that the state gets, so the two stay in step.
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
      {isMasked && <div className="window-mask" />}
      <ExtraLayers />
      <PreloadViews />
      <LockScreen />
    </div>
  );
}
