/*
 * A table of texts to show, keyed by business type. Each entry holds a title and its parts, and a
 * part is a heading followed by its lines. The code here checks no order: the figures are wording
 * for the user, so changing one changes what is read and not what is accepted.
 */
import type { BusinessType } from '@ob/trade';
import type { TradeRules } from '../../order-entry/page/trade-rules';

// What the exchanges ask of trades that two sides agree on, where it isn't a matter of the single bond.

const agreed = '双方以相同的证券、价格、数量和约定编号申报，并互为对手方，方可成交；';
/**
 * Stands in the Shanghai and Shenzhen entries. Beijing words its own: at least 1000 yuan of face
 * value in steps of 100, which at 100 yuan apiece is 10 bonds and steps of one.
 */
const unit = '【债券】：不低于该债券的最小申报面额，且为其交易单位的整数倍；1 张为 100 元面额。';

/**
 * Partial: a business type without an entry reads as undefined, which whoever looks it up has to
 * expect.
 */
export const platformRules: Readonly<Partial<Record<BusinessType, TradeRules>>> = {
  block_trade: {
    title: '【大宗交易规则】',
    parts: [
      [
        '申报方式：',
        `1. 协商成交：${agreed}`,
        '2. 意向申报：公布交易意向及联系方式，不直接成交；',
        '3. 定价申报：以相同价格申报的买卖双方成交。',
      ],
      ['股份说明：', '股票大宗交易须说明股票类别，并按提示签署股份说明协议。'],
    ],
  },
  sh_fixedincome: {
    title: '【上海固收平台交易规则】',
    parts: [
      ['申报方式：', `1. 协商成交：${agreed}`, '2. 点击成交：以确定价格向市场报价，由其他交易商点击成交。'],
      ['申报数量：', unit],
    ],
  },
  sz_fixedincome: {
    title: '【深圳固收平台交易规则】',
    parts: [
      ['申报方式：', `1. 协商成交：${agreed}`, '2. 点击成交：以确定价格向市场报价，由其他交易主体点击成交。'],
      ['申报数量：', unit],
      ['约定编号：', '对方交易主体为机构经纪或个人经纪时必须填写。'],
    ],
  },
  bj_fixedincome: {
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
  },
  sh_repurchase: {
    title: '【上海协议回购交易规则】',
    parts: [
      [
        '申报方式：',
        '1. 成交申报：由正回购方向指定对手方申报，对手方确认后成交；',
        '2. 意向申报：公布回购意向，不直接成交。',
      ],
      ['申报数量：', '质押数量须为10张的整数倍；可由多只质押券共同质押。'],
    ],
  },
  sz_repurchase: {
    title: '【深圳协议回购交易规则】',
    parts: [['申报方式：', '由正回购方发起初始交易，对方确认后成交；续做、提前终止、换券、解除质押须经对方确认。']],
  },
  sz_bond_lending: {
    title: '【深圳债券借贷交易规则】',
    parts: [
      ['申报方式：', '由借入方发起初始交易，借出方确认后成交；双方均可申报提前终止。'],
      ['质押券：', '最多30只，质押债券面值总额不低于1万元。'],
    ],
  },
};
