/*
 * Shows the hint and the tools beside the forms of an agreed business, and brings up its trading
 * rules by itself once a day. The rules come from `tips`; a business without an entry there gets
 * neither the popup nor the button. Which day a business was last shown is kept in the private
 * storage of the host, so it outlasts the component.
 */
import { host } from '@ob/renderer';
import { Button, Icon } from '@ob/ui';
import { useEffect, useState } from 'react';
import { showTradeRules, type TradeRules } from '../../order-entry/page/trade-rules';
import { AgreedTools } from '../../platforms/page/agreed-parts';
import type { AgreementType } from '../common/contracts';
import { today } from './repo-calc';

// Behind the tabs of the forms that declare first.

const terms = [
  '利率、折算比例均按百分比填写；',
  '回购到期日为非交易日的，顺延至下一交易日结算，利息按实际占款天数计算；',
];
/**
 * There is no entry for `sz_bond_lending`, hence the partial record and the checks on `own` below.
 */
const tips: Readonly<Partial<Record<AgreementType, TradeRules>>> = {
  sh_repurchase: {
    title: '【协议回购交易提示】',
    parts: [
      ['申报：', ...terms, '回购利率在5%以上的，应在回购备注中说明原因。'],
      ['应答：', '双击右边【非公开行情】中对方的申报，核对后选择接受或拒绝；同一协议的多只质押券一并应答。'],
    ],
  },
  sz_repurchase: {
    title: '【协议回购交易提示】',
    parts: [
      ['申报：', ...terms, '年化回购利率在8%以上或折算比例高于120%的，应在回购备注中说明原因。'],
      ['应答：', '双击右边【非公开行情】中对方的申报，核对后选择接受或拒绝。'],
    ],
  },
};

const STORE = 'TradeTips';
type Shown = Readonly<Record<string, Readonly<Record<string, 1>>>>;

/** Whether nobody has been told today. From now on he has. */
function isFirstToday(type: AgreementType): boolean {
  // Each business has its own key, for example `sh_repurchase_Toolbar`, so seeing the rules of one
  // doesn't count for the other.
  const [key, day] = [`${type}_Toolbar`, today()];
  const shown = (host.privateStorage.getItem(STORE) ?? {}) as Shown;
  if (shown[key]?.[day] === 1) return false;
  // Replaces the days noted under this key by today alone, so the store doesn't grow, and keeps
  // the other keys.
  host.privateStorage.setItem(STORE, { ...shown, [key]: { [day]: 1 } });
  return true;
}

export function AgreementToolbar({ type, isShown }: { type: AgreementType; isShown: boolean }) {
  const [isTold, setTold] = useState(true);
  const own = tips[type];
  useEffect(() => {
    // The order of the conditions matters: `isFirstToday` notes the day as it answers. Asked while
    // the panel is hidden, it would use up the day's showing without anybody seeing it.
    if (isShown && own && isFirstToday(type)) showTradeRules(own);
  }, [isShown, own, type]);
  return (
    <>
      <span className="agreement-hint">
        {isTold && '双击右边【非公开行情】代入数据'}
        <button
          type="button"
          className="tm-icon-button"
          tabIndex={-1}
          aria-label={isTold ? '隐藏提示' : '显示提示'}
          title={isTold ? '隐藏提示' : '显示提示'}
          onClick={() => setTold(!isTold)}
        >
          <Icon name={isTold ? 'close' : 'info'} size={12} />
        </button>
      </span>
      {own && (
        <Button kind="link" tabIndex={-1} title="交易提示" onClick={() => showTradeRules(own)}>
          提示
        </Button>
      )}
      <AgreedTools type={type} />
    </>
  );
}
