import type { BusinessType } from '@ob/trade';
import { Button, Icon } from '@ob/ui';
import { useState } from 'react';
import { viewTradeRules } from '../../order-entry/page/trade-rules';
import './rules-tip.css';

const tips: Readonly<Partial<Record<BusinessType, string>>> = {
  block_trade: '大宗交易须与对手方约定一致后申报，申报前请阅读交易规则。',
  sz_fixedincome: '深圳固收平台的申报数量和对手方信息有专门要求，申报前请阅读交易规则。',
};

/** Leads to the exchange's rules. Who closes it has seen enough of it until the page is opened anew. */
export function RulesTip({ tab }: { tab: BusinessType | undefined }) {
  const [isClosed, setClosed] = useState(false);
  const text = tab && tips[tab];
  if (!text || isClosed) return null;
  return (
    <p className="rules-tip" role="note">
      <Icon name="info" size={14} /> {text}
      <Button kind="link" onClick={() => viewTradeRules(tab)}>
        查看规则
      </Button>
      <button type="button" aria-label="关闭提示" onClick={() => setClosed(true)}>
        <Icon name="close" size={12} />
      </button>
    </p>
  );
}
