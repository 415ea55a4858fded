/*
 * Works out what a repo looks like after its pledge has changed, and what is sent for it. In
 * Shanghai the new bond alone makes the new face value. In Shenzhen changeType decides which parts
 * a change has, and the same three tests hide fields, leave amounts out of the calculation and
 * blank what is sent, so the three agree. bondIn reads the incoming bond for terms and input
 * alike, and pledgeChange picks the operation by market.
 */
import {
  add,
  bsFlagConst,
  Dict,
  entrustProp as kinds,
  marketType,
  numberOf,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Case, ContractOperation, Desk, OperationField } from './operation';
import { choice, count, money, remark, YUAN } from './operation-fields';
import { held, type Market, standing, told } from './repo-terms';
import { roads } from './units';

// Other bonds are pledged for a repo. In Shanghai one takes the place of what was there; in Shenzhen bonds may also come
// or go alone, and what they have earned can be taken out.

export const changes = { both: '00', in: '01', out: '02', fruits: '03' } as const;
const texts = { '00': '换入换出', '01': '仅换入', '02': '仅换出', '03': '换出孳息' };
const { both, in: only, out, fruits } = changes;
/**
 * Gives a test that is true when the type is none of those wanted, which is the sense isHidden
 * needs.
 */
const unless =
  (...wanted: string[]) =>
  ({ changeType }: TradeRow) =>
    !wanted.includes(textOf(changeType));
/**
 * Each is true when the change lacks that part. For '01' withoutIn is false, and withoutOut and
 * withoutFruits are true.
 */
const [withoutIn, withoutOut, withoutFruits] = [unless(both, only), unless(both, out), unless(fruits)];

const newBond: OperationField = { name: 'stkcode', label: '换入质押券', kind: 'bond' };
const newQty = count('instrqty', '换入数量', '张');

function bondIn({ values, calc }: Case) {
  // Before a bond is chosen the field has no object to read from; the empty one makes market and
  // code blank instead of throwing.
  const { market, stkcode } = (values['stkcode'] || {}) as TradeRow;
  const [code, qty] = [textOf(stkcode), values['instrqty']];
  return {
    market: textOf(market),
    code,
    qty,
    denomination: calc.getDenomination({ market: textOf(market), code, qty }),
  };
}

const common = {
  ...{ name: 'pledgeChange', caption: '质押券变更', due: 'later', isBorrowers: true, isTried: true },
  ...{ flags: [bsFlagConst.ZHGHQ, bsFlagConst.NHGHQ], refusal: '请选中正回购且未到期的已生效的合约明细' },
  facts: [...standing, ['matchamt', '成交金额', YUAN], ['price', '回购利率', '%'], ['buybackMatchdate', '回购到期日']],
  results: [
    ['newDenomination', '变更后券面总额', YUAN],
    ['newRatio', '变更后折算比例', '%'],
  ],
} satisfies Partial<ContractOperation>;

const shanghai: ContractOperation = {
  ...{ ...common, kind: kinds.XYHGHQSB, fields: () => [newBond, newQty, remark] },
  terms(the) {
    const { contract: c, calc } = the;
    const { code, qty, denomination } = bondIn(the);
    // Only the new bond counts, as the old one leaves altogether: 950,000 yuan on a new face value
    // of 1,000,000 give 95 percent, 0.95 as a fraction.
    const newRatio = roads.ratio.toWire(calc.getRatio({ matchamt: c['matchamt'], denomination }));
    return {
      ...{ ...held(the), newDenomination: denomination, newRatio, trans_in_stkcode: code, trans_in_stkqty: qty },
      ...{ trans_out_stkcode: c['stkcode'], trans_out_stkqty: c['matchqty'] },
    };
  },
  input(the, terms) {
    const { code: stkcode, market, qty: instrqty, denomination } = bondIn(the);
    const { newRatio: ratio } = terms;
    // The terms call it newRatio, while told is handed it as ratio. The market replaces the one
    // from told only if a bond was chosen.
    return { ...told(the, { ...terms, denomination, ratio, instrqty }), stkcode, ...(market && { market }) };
  },
};

/** What is pledged. Several bonds go by a code that is no security's: then the user says which. */
function oldBond({ contract: c, calc }: Desk) {
  const [market, stkcode, name] = [c['market'], c['stkcode'], c['stkname']].map(textOf) as [string, string, string];
  // Asks for the face value of a single bond merely to see whether the code is known. If it isn't,
  // the field starts empty.
  return calc.getDenomination({ market, code: stkcode, qty: 1 }) === undefined ? '' : { market, stkcode, name };
}
const codeOf = (stock: unknown): string => textOf(((stock || {}) as TradeRow)['stkcode']);

const shenzhen: ContractOperation = {
  ...{ ...common, kind: kinds.XYHGHQGHSB, facts: [...common.facts, ['fruits', '可用孳息', YUAN]] },
  fields: (desk) => [
    choice('changeType', '变更类型', texts, both),
    { ...newBond, isHidden: withoutIn },
    { ...newQty, isHidden: withoutIn },
    { ...choice('stock_property', '换入券性质', Dict.stockPropertyCn, '00'), isHidden: withoutIn },
    { name: 'oriStkcode', label: '换出质押券', kind: 'bond', value: oldBond(desk), isHidden: withoutOut },
    { ...count('oriInstrqty', '换出数量', '张', textOf(desk.contract['matchqty'])), isHidden: withoutOut },
    { ...money('yieldAmount', '换出孳息金额'), isHidden: withoutFruits },
    remark,
  ],
  follow: {
    // Another type empties all that was typed. Old bond and its quantity come back from the
    // contract only if the new type takes something out, so no value lingers in a hidden field.
    changeType: (type, the) => ({
      oriStkcode: withoutOut({ changeType: type }) ? '' : oldBond(the),
      ...{ stkcode: '', instrqty: '', stock_property: '00', yieldAmount: '' },
      oriInstrqty: withoutOut({ changeType: type }) ? '' : textOf(the.contract['matchqty']),
    }),
  },
  terms(the) {
    const { contract: c, values, calc } = the;
    const { denomination } = bondIn(the);
    const old = { market: textOf(c['market']), code: codeOf(values['oriStkcode']), qty: values['oriInstrqty'] };
    // A part that the change lacks counts as 0, while undefined means that its face value isn't
    // known.
    const gone = withoutOut(values) ? 0 : calc.getDenomination(old);
    const come = withoutIn(values) ? 0 : denomination;
    const isKnown = gone !== undefined && come !== undefined;
    // What leaves is taken off and what comes is added: 1,000,000 less 300,000 plus 500,000 make
    // 1,200,000, and an amount of 900,000 is then 75 percent. If either part is unknown so is the
    // total, rather than a wrong sum being shown.
    const newDenomination = isKnown ? add(sub(numberOf(c['total_ticketprice']), gone), come) : undefined;
    const newRatio = roads.ratio.toWire(calc.getRatio({ matchamt: c['matchamt'], denomination: newDenomination }));
    // What can still be taken out is what was earned less what has gone already: 500 less 200
    // leave 300.
    return {
      ...{ ...held(the), newDenomination, newRatio },
      fruits: sub(numberOf(c['fruits']) || 0, numberOf(c['exch_out_fruits']) || 0),
    };
  },
  input(the, terms) {
    const { contract: c, values } = the;
    const { changeType, oriStkcode, oriInstrqty, yieldAmount, stock_property } = values;
    const { code, market, qty, denomination } = bondIn(the);
    const { newRatio: ratio, fruits: left } = terms;
    // Turns the tests round, so that the lines below read as what the change has.
    const [hasIn, hasOut] = [!withoutIn(values), !withoutOut(values)];
    // told has to come first, as the lines after it replace or blank its values. The quantity
    // handed to it is the outgoing one, and empty when nothing leaves; the incoming one travels as
    // trans_in_stkqty.
    return {
      // sheets have values for all fields, also for those that this change leaves out
      ...told(the, { ...terms, ratio, denomination, instrqty: hasOut ? oriInstrqty : '' }),
      // what stays in pledge isn't named
      ...{ stkcode: hasOut ? codeOf(oriStkcode) : '', market: (hasIn && market) || marketType.sz },
      ...{ changeType, ratio, denomination, fruits: left },
      ...{ stock_property: hasIn ? stock_property : '', stock_property_out: hasOut ? c['stock_property'] : '' },
      ...{ trans_in_stkcode: hasIn ? code : '', trans_in_stkqty: hasIn ? qty : '' },
      ...{ trans_out_stkcode: hasOut ? codeOf(oriStkcode) : '', trans_out_stkqty: hasOut ? oriInstrqty : '' },
      ...{ trans_out_balance: withoutFruits(values) ? '' : (yieldAmount ?? ''), oriMatchqty: numberOf(c['matchqty']) },
    };
  },
};

export const pledgeChange = (market: Market): ContractOperation => ({ sh: shanghai, sz: shenzhen })[market];
