/*
 * Describes the order form for bond repos on top of the shared bond form. The repo rules check the
 * order and give its flag, while the pledge rules tell how much can be borrowed. The days that the
 * money is taken up come from the repo rules too, and are loaded when the form is watched.
 */
import {
  formatMoneyDefault,
  GSDT_DIRECTIONCTRL,
  isBuyBackStkType,
  numTypeConst,
  opTypeConst,
  processLog,
  toDisposable,
} from '@ob/trade';
import type { OrderBusiness } from '../../order-entry/common/order-business';
import type { RepoAvailability } from '../../rules/common/bond-repo';
import { type BondRules, bondFields, bondForm } from './bond-trade';

const { BondSellRepo, BondAntiRepo } = opTypeConst;

/** Money that is borrowed on pledged bonds, or lent. Its price is a rate, and who borrows takes the price of who lends. */
export const bondRepo = ({ repo, pledge }: Pick<BondRules, 'repo' | 'pledge'>): OrderBusiness => ({
  ...bondForm,
  type: 'bond_buyback',
  sides: [
    { value: BondSellRepo, label: '正回购', theme: 'buy' },
    { value: BondAntiRepo, label: '逆回购', theme: 'sell' },
  ],
  fields: (order) =>
    bondFields(
      order,
      {
        stock: { label: '回购代码' },
        // what is wrong with the rate the rules say
        price: { label: '年化利率', required: false, validators: [] },
        numType: { hidden: true },
      },
      '1',
    ),
  ...{ numTypes: [numTypeConst.NUM_TYPE], moneyLabel: '金额' },
  rules: () => repo,
  flags: ({ form }) => ({
    bsflag: repo.getBSFlag(form.values.opType) ?? '',
    bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY,
  }),
  input(order) {
    const { form, funds, stock } = order;
    // Only borrowing is limited by pledged bonds. For lending, or before a security is chosen, the
    // funds stay as they are.
    if (form.values.opType !== BondSellRepo || !stock) return {};
    const free = (fund: (typeof funds)[number]) => pledge.getStandardHoldInfo(fund.asset, stock.market).availFinancing;
    // Each account gets its own limit in the market of the chosen security. A negative remainder
    // counts as 0, so -50 free gives a maxNum of 0.
    return { funds: funds.map((fund) => ({ ...fund, maxNum: Math.max(0, free(fund)) })) };
  },
  priceNote({ preValidData, stock }) {
    const { takeUpDay, interest } = preValidData as RepoAvailability;
    if (!stock) return '';
    // Undefined means that the days aren't known, which is told apart from a count of 0.
    if (takeUpDay === undefined) return '占款天数未知';
    return `占款 ${takeUpDay} 天${interest ? `　利息 ${formatMoneyDefault(interest, 2)} 元` : ''}`;
  },
  watch(order) {
    const failed = (error: unknown) => processLog.error('[bondRepo] the days of repos are not known', error);
    // A failed load is only logged, and the order isn't checked again.
    void repo.load().then(() => order.recheck(), failed);
    return toDisposable(() => {});
  },
  admits: ({ stktype }) => isBuyBackStkType(stktype),
});
