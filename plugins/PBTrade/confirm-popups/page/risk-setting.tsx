import { host } from '@ob/renderer';
import { RollCheckBox } from '@ob/ui';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import './risk-setting.css';

const keyOf = () => `pbtradepopup.RiskSetting${host.loginInfo.getTradeLoginId() ?? ''}`;

/** Whether orders are tried against the risk rules while the user looks at them. */
export function RiskSetting() {
  const [enable, setEnable] = useState(() => RiskSetting.current().enable);
  return (
    <div className="RiskSetting">
      <label htmlFor="RiskSetting">风控试算</label>
      <RollCheckBox
        id="RiskSetting"
        checked={enable}
        onChange={({ target }) => {
          setEnable(target.checked);
          host.prefs.setPref(keyOf(), { enable: target.checked });
        }}
      />
      <p>此选项打开并且下单确认弹窗打开，所选产品配置了有效风控时，可进行风控试算</p>
    </div>
  );
}

/** Of the user who trades now. It is on until he turns it off. */
RiskSetting.current = (): { enable: boolean } => ({ enable: host.prefs.getPref(keyOf())['enable'] !== false });

/** The switch is on, and one of the accounts has risk rules. The firm says so where there are none. */
export function canTryRisk(projectids: Iterable<unknown>): boolean {
  const hasRules = (projectid: unknown) => tradeCacheStore.asset(projectid)?.['risk_enable'] !== '0';
  return RiskSetting.current().enable && [...new Set(projectids)].some(hasRules);
}
