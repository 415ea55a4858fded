import { CacheStore, systemDict } from '@ob/renderer';
import { type BusinessType, SYS_PARAMS } from '@ob/trade';
import { useState } from 'react';
import { priceUnits, tradeCacheStore } from '../../data/page/trade-data';
import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { type TradeRules, TradeRulesButton } from '../../order-entry/page/trade-rules';
import { type PlatformDesk, platformForms } from '../common/platform-orders';
import { agreedParts } from './agreed-parts';
import { declare } from './declare';

const desk: PlatformDesk = {
  ...{ cache: tradeCacheStore, declare },
  unitOf: (market, stkcode, tradingtype) => priceUnits.getFixedIncomePriceUnit(market, stkcode, tradingtype),
  text: (dictionary, code) => systemDict[dictionary][code] ?? '',
  hasMinimumDeals: () => CacheStore.sysParamValue(SYS_PARAMS.SZBOND_THIRD_RULE) === '1',
};

const beijingRules: TradeRules = {
  title: '【北京固收平台交易规则】',
  parts: [
    ['交易时间：', '9:30至11:30、13:00至15:30 接受协商成交申报；'],
    ['申报价格：', '最小变动单位：债券交易申报价格最小变动单位为0.0001元。'],
    [
      '申报数量：',
      '1. 最小数量及单位：【协商成交】：债券交易不低于 1000 元面额，且为 100 元面额整数倍；',
      '2. 最大数量： 单笔最大申报数量不得超过100亿元面额。',
    ],
  ],
};

interface PanelProps {
  isShown: boolean;
}

/** The tab of an exchange's fixed-income platform. */
function PlatformPanel({ type, isShown }: PanelProps & { type: BusinessType }) {
  const [forms] = useState(() => platformForms(type, desk));
  const tools = (
    <>
      {type === 'bj_fixedincome' && <TradeRulesButton rules={beijingRules} />}
      {agreedParts.tools}
    </>
  );
  return <DeclaredDesk name={type} {...{ ...agreedParts, forms, isShown, tools }} />;
}

export const ShFixedIncomePanel = (props: PanelProps) => <PlatformPanel type="sh_fixedincome" {...props} />;
export const SzFixedIncomePanel = (props: PanelProps) => <PlatformPanel type="sz_fixedincome" {...props} />;
export const BjFixedIncomePanel = (props: PanelProps) => <PlatformPanel type="bj_fixedincome" {...props} />;
