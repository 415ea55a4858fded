/*
 * Describes the settings entry of the terminal itself as data, with tabs whose content is a
 * function, so nothing is drawn until a tab is asked for. One tab depends on the login; the other
 * puts skin and scale in two rows.
 */
import type { ReactNode } from 'react';
import type { SettingsEntry } from '../../../host/common/settings-menu';
import { host } from '../../../host/page/host';
import { FormRow } from '../../../ui/page/kit/form-row';
import type { IconName } from '../../../ui/page/kit/icons';
import { LayoutScaleSetting, SkinSetting } from './appearance';
import { AutoLoginPopup } from './auto-login';

/**
 * A function and not a value: the login can change after this module has loaded, and the answer
 * has to be that of the moment.
 */
const isLoggedIn = () => Boolean(host.loginInfo.getTradeLoginId());

/** What is set for the terminal itself, whatever its user works with: a line for each page. */
export const systemEntry: SettingsEntry<ReactNode, IconName> = {
  ...{ id: 'SystemSettingsIcon', label: '系统', icon: 'settings' },
  tabs: [
    { id: 'appearance', label: '外观', content: () => <AppearanceSettings /> },
    { id: 'autoLogin', label: '自动登录', isShown: isLoggedIn, content: () => <AutoLoginPopup /> },
  ],
};

function AppearanceSettings() {
  return (
    <div className="setting-rows">
      <FormRow group label="皮肤">
        <SkinSetting />
      </FormRow>
      <FormRow group label="界面大小">
        <LayoutScaleSetting />
      </FormRow>
    </div>
  );
}
