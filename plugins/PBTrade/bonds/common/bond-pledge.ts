/*
 * Describes the order form for moving bonds into and out of pledge. It builds on the shared bond
 * form, removes the price from it, and takes its limits from the pledge rules. The two sides
 * differ in their flags and captions, and the hint shows what the rules found out about the chosen
 * security.
 */
import {
  bsFlagConst,
  formatQty,
  GSDT_DIRECTIONCTRL,
  marketType,
  numTypeConst,
  opTypeConst,
  stkType_const,
  toDisposable,
} from '@ob/trade';
import type { OrderBusiness } from '../../order-entry/common/order-business';
import type { PledgeAvailability } from '../../rules/common/bond-pledge';
import { type BondRules, bondFields, bondForm, isTradedBond } from './bond-trade';

const { BondPledgeIn, BondPledgeOut } = opTypeConst;
const { NUM_TYPE, PLEDGE_NUM_RATIO_TYPE } = numTypeConst;
const exchanges = new Set<string>([marketType.sh, marketType.sz]);
/**
 * Besides being hidden, the fields are optional and have no validators, since nobody could correct
 * a field that isn't shown.
 */
const unpriced = { hidden: true, required: false, validators: [] } as const;

/** Bonds that are pledged to borrow money on them, and taken back. Nothing is paid for that. */
export const bondPledge = ({ pledge }: Pick<BondRules, 'pledge'>): OrderBusiness => ({
  ...bondForm,
  ...{ type: 'bond_pledge', isRequest: true, hasNoQuickKeys: true },
  sides: [
    { value: BondPledgeIn, label: '入库', theme: 'buy' },
    { value: BondPledgeOut, label: '出库', theme: 'sell' },
  ],
  fields: (order) => {
    // Face value goes before the number type, so the word is '面额' for such an order even when a
    // ratio is chosen.
    const what = () => (order.isFace ? '面额' : order.form.values.numType === NUM_TYPE ? '数量' : '比例');
    return bondFields(order, {
      ...{ priceMode: unpriced, priceType: unpriced, price: unpriced },
      num: { label: () => `${order.side.label}${what()}` },
    });
  },
  lines: ['opType', 'stock', ['num', 'numType']],
  steps: ['stock', 'num'],
  numTypes: () => [NUM_TYPE, PLEDGE_NUM_RATIO_TYPE],
  rules: () => pledge,
  flags({ form }) {
    const isOut = form.values.opType === BondPledgeOut;
    return isOut
      ? { bsflag: bsFlagConst.ZQCZ, bsflagctrl: GSDT_DIRECTIONCTRL.CZ }
      : { bsflag: bsFlagConst.ZQRZ, bsflagctrl: GSDT_DIRECTIONCTRL.RZ };
  },
  caption: ({ side }) => `质押${side.label}`,
  hint({ preValidData, stock }) {
    if (!stock) return '';
    const { exchrate, preview } = preValidData as PledgeAvailability;
    // The standard bonds are left out while preview is 0 or missing, and only the rate is shown.
    return `折算率 ${exchrate}%${preview ? `　折合标准券 ${formatQty(preview)} 张` : ''}`;
  },
  watch(order) {
    // The order may have been checked before the pledge data arrived, so it is checked again
    // afterwards. Nothing is subscribed to, hence the empty disposable.
    void pledge.load().then(() => order.recheck());
    return toDisposable(() => {});
  },
  /** What is held can be pledged. */
  endOf: () => ({ opType: BondPledgeIn }),
  admits: (security) =>
    exchanges.has(security.market) && (isTradedBond(security) || security.stktype === stkType_const.zqetf),
});
