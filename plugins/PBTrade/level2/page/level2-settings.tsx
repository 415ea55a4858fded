/*
 * Shows the settings of one screen of books: the login with its accounts, and a form for the
 * panels. LoginArea follows the login through onChange and offers to log in or out. PanelForm
 * checks what is typed, saves a valid value under its own name in the screen's preference, reads
 * all settings back and then dispatches the action that the BookWall of that screen listens for.
 * Preview draws the saved number of panels to scale, so it doesn't follow a faulty entry.
 */
import { AppDispatcher, host } from '@ob/renderer';
import { ActionTypes } from '@ob/trade';
import './books.css';
import type { Level2Account, Level2Login } from '@ob/trade';
import { Button, classes, FormRow, NumberField, Select, Switch, TextField } from '@ob/ui';
import { type ReactNode, useEffect, useReducer, useState } from 'react';
import {
  type BookScreen,
  columnsFor,
  LEVELS,
  type PanelSettings,
  panelFaults,
  panelSettings,
} from '../common/panel-settings';

// What users set for a screen of books, and whether they are logged in to where these come from.

export function Level2Settings({ screen, login }: { screen: BookScreen; login: Level2Login }) {
  return (
    <div className="setting-rows level2-settings">
      <LoginArea screen={screen} login={login} />
      <PanelForm screen={screen} />
    </div>
  );
}

function LoginArea({ screen: { isPlus }, login }: { screen: BookScreen; login: Level2Login }) {
  const [, look] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const listening = login.onChange(look);
    return () => listening.dispose();
  }, [login]);
  const { status, loginInfo, hasLogin, isLoading, errmsg } = login;
  // On the Plus screen hasLogin alone isn't enough: while status.useMds is set, the button still
  // offers to log in, not out.
  const isIn = hasLogin && !(isPlus && status.useMds);
  return (
    <section className="login">
      {isPlus && status.usePlus && (
        <Account title="云行情" account={loginInfo.plus} isIn={status.hasLoginPlus} lengths={[undefined, undefined]} />
      )}
      {status.useAma && <Account title="AMA" account={loginInfo.ama} isIn={status.hasLoginAma} lengths={[20, 32]} />}
      <FormRow label="" group>
        <Button kind="main" busy={isLoading} onClick={() => void (isIn ? login.logout() : login.login(1))}>
          {isLoading ? '处理中' : isIn ? '退出登录' : '登录'}
        </Button>
        <span role="status" className={classes('tip', isIn ? 'in' : 'out')}>
          {isIn ? '账户已登录' : errmsg}
        </span>
        {isIn && errmsg && <span className="tip out">{errmsg}</span>}
      </FormRow>
    </section>
  );
}

interface AccountProps {
  title: string;
  account: Level2Account;
  isIn: boolean;
  /**
   * The longest account and password, in this order; undefined sets no limit.
   */
  lengths: readonly [number | undefined, number | undefined];
}

/** Both come from the firm, and are never shown. */
function Account({ title, account: { userId, password }, isIn, lengths }: AccountProps) {
  return (
    <fieldset disabled={isIn}>
      <legend>{title}</legend>
      <FormRow label="账户">
        <TextField type="password" readOnly value={userId} maxLength={lengths[0]} aria-label={`${title} 账户`} />
      </FormRow>
      <FormRow label="密码">
        <TextField type="password" readOnly value={password} maxLength={lengths[1]} aria-label={`${title} 密码`} />
      </FormRow>
    </fieldset>
  );
}

/**
 * The values are saved as they stand for szL2Source and shL2Source, so renaming one would orphan
 * what users have stored.
 */
const sources = [
  { value: 'plus', label: '云行情' },
  { value: 'ama', label: 'AMA' },
];

/** These are told to the source with each subscription. */
const subscribed: readonly (keyof PanelSettings)[] = [
  ...(['minInterval', 'minTickInterval', 'showTick', 'orderSize', 'szL2Source', 'shL2Source'] as const),
];

/** What is wrong isn't kept, and stays there to be mended; all else holds at once. */
function PanelForm({ screen }: { screen: BookScreen }) {
  const [settings, setSettings] = useState(() => panelSettings(host.prefs.getPref(screen.preference), screen));
  // Holds the raw text of number fields that were edited, valid or not. A field without an entry
  // here shows its saved setting, so a faulty text can stay in view while settings keeps the last
  // good value.
  const [typed, setTyped] = useState<Partial<Record<keyof PanelSettings, string>>>({});
  const textOf = (name: 'num' | 'minInterval' | 'minTickInterval') => typed[name] ?? String(settings[name]);
  const texts = { num: textOf('num'), minInterval: textOf('minInterval'), minTickInterval: textOf('minTickInterval') };
  const { showTick } = settings;
  // Faults are worked out from the texts on view and not from the saved settings, which never
  // receive a faulty entry from these fields.
  const { numError, minIntervalError, minTickIntervalError } = panelFaults({ ...texts, showTick });

  // Saving has to come before the action: BookWall.change reads the preferences again and ignores
  // the values sent along, so in the other order it would take up the old ones.
  const change = <Name extends keyof PanelSettings>(name: Name, value: PanelSettings[Name]) => {
    host.prefs.savePart(screen.preference, [name], value);
    // Read back through panelSettings, as the wall does, so that the form shows the same settings
    // that the panels will use.
    const next = panelSettings(host.prefs.getPref(screen.preference), screen);
    setSettings(next);
    // Must agree with the action getter of BookWall, or the wall wouldn't hear of the change.
    const type = screen.isPlus ? ActionTypes.CHANGE_L2PLUS_PANELINFO : ActionTypes.CHANGE_LV2_PANELINFO;
    // A changed num only adds or removes panels and sends isNeedResub as false; a changed
    // orderSize is in subscribed, so the panels subscribe anew.
    AppDispatcher.handleViewAction({ type, data: { ...next, isNeedResub: subscribed.includes(name) } });
  };
  const number = (name: 'num' | 'minInterval' | 'minTickInterval', label: string, error: string, unit: string) => (
    <FormRow label={label} error={error}>
      <NumberField
        aria-label={label}
        value={texts[name]}
        decimals={0}
        unit={unit}
        invalid={Boolean(error)}
        onChange={(text) => {
          setTyped({ ...typed, [name]: text });
          // The state set above isn't in texts until the next render, so the new text is laid over
          // them here. Only the fault of this field counts: a mistake in another one doesn't keep
          // this value from being saved.
          const fault = panelFaults({ ...texts, showTick, [name]: text })[`${name}Error`];
          if (!fault) change(name, Number(text));
        }}
      />
    </FormRow>
  );
  const choice = (name: 'szL2Source' | 'shL2Source', label: string): ReactNode => (
    <FormRow label={label}>
      <Select
        aria-label={label}
        options={sources}
        value={settings[name]}
        onChange={(value) => change(name, value as never)}
      />
    </FormRow>
  );
  // Select works with strings, so orderSize is turned into text for it and back into a number
  // before it is saved. The depth and the two sources are offered on the Plus screen alone.
  return (
    <>
      {number('num', '面板数量', numError, '个')}
      {number('minInterval', '盘口刷新间隔', minIntervalError, '毫秒')}
      {number('minTickInterval', '逐笔刷新间隔', minTickIntervalError, '毫秒')}
      <FormRow label="显示逐笔成交">
        <Switch label="显示逐笔成交" checked={showTick} onChange={(isOn) => change('showTick', isOn)} />
      </FormRow>
      {screen.isPlus && (
        <>
          <FormRow label="盘口档位">
            <Select
              aria-label="盘口档位"
              options={[5, LEVELS].map((value) => ({ value: String(value), label: `${value}档` }))}
              value={String(settings.orderSize)}
              onChange={(value) => change('orderSize', Number(value))}
            />
          </FormRow>
          {choice('szL2Source', '深圳行情源')}
          {choice('shL2Source', '上海行情源')}
        </>
      )}
      <Preview settings={settings} />
    </>
  );
}

/** The largest that the picture of the screen may be. */
const [WIDEST, HIGHEST] = [160, 110];

/** How the panels will stand on the screen. */
function Preview({ settings: { num } }: { settings: PanelSettings }) {
  // Hidden pages have a width of 0, so this finds the one on view. It is measured while rendering,
  // and a resized window shows up only at the next render.
  const content = [...document.querySelectorAll('.menu-page')].find(({ clientWidth }) => clientWidth);
  if (!content) return null;
  const { clientWidth: width, clientHeight: height } = content;
  // The smaller ratio keeps both sides within their limits. A page of 1600 by 900 gives 0.1 and
  // about 0.12, so 0.1 is taken and the picture is 160 by 90.
  const scale = Math.min(WIDEST / width, HIGHEST / height);
  // Counted from the real width, not the scaled one, which would give the columns of a tiny page.
  const columns = columnsFor(width, num);
  return (
    <FormRow label="预览" hint={`缩放 ${scale.toFixed(2)}`}>
      <div
        className="preview"
        style={{ width: width * scale, height: height * scale, gridTemplateColumns: `repeat(${columns}, 1fr)` }}
      >
        {Array.from({ length: num }, (_, at) => (
          <i key={String(at)} />
        ))}
      </div>
    </FormRow>
  );
}
