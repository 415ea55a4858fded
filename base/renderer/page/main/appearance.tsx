/*
 * Lets the user pick the skin and the interface size. Neither value is kept here: a choice goes
 * out as a dispatcher action, and the components read appSettings again when it reports a change.
 * Picking a skin closes its panel through onPick, while the size panel stays open for further
 * steps.
 */
import { useState } from 'react';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { Button } from '../../../ui/page/kit/button';
import { Icon } from '../../../ui/page/kit/icons';
import { TextField } from '../../../ui/page/kit/text-field';
import { basicZoomFor, formatScale, parseScale, stepScale } from '../../common/main/interface-scale';
import { PanelButton } from './panel-button';
import { useEvents, useServices } from './services';

/**
 * Each name serves three times: as the skin sent with the action, as the value compared with the
 * current skin, and as the theme of the preview. It has to match what the settings and the styles
 * use.
 */
const skins = [
  { name: 'dark', title: '黑色主题', hint: '深色' },
  { name: 'light', title: '浅色主题', hint: '浅色' },
];

/** How the terminal looks: its skin and its size. */
export function Appearance({ onScale }: { onScale(): void }) {
  return (
    <>
      <PanelButton icon="scale" title="界面大小" onOpen={onScale}>
        {() => <LayoutScaleSetting />}
      </PanelButton>
      <PanelButton icon="skin" title="皮肤">
        {(close) => <SkinSetting onPick={close} />}
      </PanelButton>
    </>
  );
}

/** Each skin as a small picture of the window in it. */
export function SkinSetting({ onPick }: { onPick?(): void }) {
  const { appSettings } = useServices().host;
  useEvents(appSettings.onChange);
  // With no skin set, dark is marked as the current one.
  const current = appSettings.getSkin() || 'dark';
  return (
    <div className="skin-setting">
      {skins.map(({ name, title, hint }) => (
        <button
          key={name}
          type="button"
          className="bare"
          title={hint}
          aria-pressed={name === current}
          onClick={() => {
            AppDispatcher.handleViewAction({ type: Events.SetSkin, skin: name });
            onPick?.();
          }}
        >
          <span className="preview" data-theme={name} aria-hidden="true">
            <i />
            <i />
            <i />
          </span>
          {title}
          {name === current && <Icon name="check" size={14} />}
        </button>
      ))}
    </div>
  );
}

export function LayoutScaleSetting() {
  const { host, window: own } = useServices();
  const { appSettings } = host;
  useEvents(appSettings.onChange);
  const ratio = appSettings.getLayoutRatio();
  // Undefined while nothing is being typed, and then the field follows the setting. Any string
  // wins over the setting, even an empty one, so the field can be cleared.
  const [typed, setTyped] = useState<string>();

  // Leaves the basic zoom as it is unless the caller gives another. Dropping the typed text lets
  // the field show the setting again.
  function apply(zoom: number, basicZoom = appSettings.getBasicZoom()): void {
    AppDispatcher.handleViewAction({ type: Events.SetZoom, zoom, basicZoom });
    setTyped(undefined);
  }
  async function fitScreen(): Promise<void> {
    // Without a display or a work area, the window's own inner width is used below.
    const display = Object(await own.getFocusDisplay()) as { workAreaSize?: { width: number } };
    // Fitting puts the user's zoom back to 1 and leaves the adaptation to the basic zoom alone.
    apply(1, basicZoomFor(display.workAreaSize?.width ?? innerWidth));
  }
  // Runs for the button and for Enter, except an Enter that belongs to an input method's
  // composition. An untouched field applies the current ratio; text that parseScale gives no
  // usable number for fits the screen instead.
  const confirm = () => {
    const zoom = parseScale(typed ?? formatScale(ratio));
    if (zoom) apply(zoom);
    else void fitScreen();
  };
  return (
    <div className="scale-setting">
      <Button size="s" aria-label="缩小" onClick={() => apply(stepScale(ratio, -1))}>
        −
      </Button>
      <TextField
        aria-label="界面大小"
        value={typed ?? formatScale(ratio)}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && confirm()}
      />
      <Button size="s" aria-label="放大" onClick={() => apply(stepScale(ratio, 1))}>
        +
      </Button>
      <Button size="s" onClick={() => apply(1)}>
        100%
      </Button>
      <Button size="s" onClick={() => void fitScreen()}>
        适配
      </Button>
      <Button size="s" kind="main" onClick={confirm}>
        确定
      </Button>
    </div>
  );
}
