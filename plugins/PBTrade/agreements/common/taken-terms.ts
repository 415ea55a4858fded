import {
  add,
  div,
  isBlankValue,
  isMultiPledgedBond,
  marketType,
  mul,
  numberOf,
  OriParamValue,
  PledgedMode,
  round,
  sub,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { runInAction } from 'mobx';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import type { AgreementType } from './contracts';
import type { AgreementDesk } from './first-declarations';
import { faceOfEntry, type PledgedEntry, pledgedFace } from './pledged-list';
import { roads } from './units';

// Contracts and instructions that are taken into the form which declares first. They hold rates and ratios as fractions,
// the form as percentages.

/** What the firm has pledged for one. Rejects when it doesn't tell. */
export interface PledgeSource {
  ofContract(contract: TradeRow): Promise<readonly TradeRow[]>;
  ofInstruction(instr: TradeRow): Promise<readonly TradeRow[]>;
}

/** What stood in the form belongs to another agreement, above all its other side. */
export function fillIn(order: DeclaredOrder, { stock, ...values }: TradeRow): void {
  const { form } = order;
  runInAction(() => {
    form.init();
    // a security that changes empties its quantity
    order.takeStock(stock as never);
    form.set(Object.fromEntries(Object.entries(values).filter(([name]) => form.has(name))));
  });
}

const percent = (held: unknown, places: number) => {
  const text = roads.repoRate.toForm(held);
  return text && toFixed(text, places);
};
const amount = (held: unknown) => (isBlankValue(held) ? '' : toFixed(textOf(held), 2));

const repoEntry = ({ stkid, impawnqty, instrqty, impawnamt, instramt, exchrate }: TradeRow): PledgedEntry => ({
  ...{ stkid: textOf(stkid), impawnqty: numberOf(impawnqty ?? instrqty) },
  ...{ impawnamt: numberOf(impawnamt ?? instramt) || 0, exchrate: numberOf(roads.ratio.toForm(exchrate)) || 0 },
});

async function loanEntry(desk: AgreementDesk, { stkid, impawnqty, stock_property }: TradeRow): Promise<PledgedEntry> {
  const code = textOf(stkid);
  const bond = [...'01'].map((market) => desk.cache.stock(market, code.slice(0, 6))).find((one) => one?.stkid === code);
  const denomination = bond && (await pledgedFace(desk, bond, impawnqty));
  return {
    ...{ stkid: code, impawnqty: numberOf(impawnqty), stock_property: textOf(stock_property) },
    ...(denomination !== undefined && { denomination }),
  };
}

/** The term begins today: a contract's own last day may have passed. */
const termFrom = ({ calc, today }: AgreementDesk, days: unknown) => ({
  ...{ buybackDays: textOf(days), buybackMatchdate: calc.getBuybackMatchdate({ from: today(), days }) },
});

export async function formOfContract(
  type: AgreementType,
  contract: TradeRow,
  desk: AgreementDesk,
  { ofContract }: PledgeSource,
): Promise<TradeRow> {
  const { market, stkcode, matchqty, matchprice, matchamt, exchrate, remark } = contract;
  const common = {
    ...{ projectid: contract['projectid'], stock: desk.cache.stock(textOf(market), textOf(stkcode)) ?? '' },
    ...{ trdrivaltrader: textOf(contract['oppo_trader_id']), trdrivalcompany: textOf(contract['oppo_agency']) },
    ...{ trdrivaltradername: textOf(contract['oppo_agency_name']), buybackRemark: textOf(remark) },
    ...{ trdrivalinvestor: textOf(contract['oppo_bond_investor_id']), ...termFrom(desk, contract['bb_days']) },
  };
  if (type === 'sz_bond_lending') {
    const { bbqtyrepay, orderprice } = contract;
    const pledged = await Promise.all((await ofContract(contract)).map((bond) => loanEntry(desk, bond)));
    return {
      ...{ ...common, num: textOf(bbqtyrepay || matchqty), price: percent(orderprice, 2), impawn_list: pledged },
      pledgedMode: String(PledgedMode.multiple),
    };
  }
  const isMultiple = isMultiPledgedBond(stkcode);
  const isListed = isMultiple && type === 'sh_repurchase';
  const list = isListed ? sharedEntries(desk, await ofContract(contract), contract) : '';
  return {
    ...{ ...common, price: percent(matchprice, 3), pledgedMode: modeOf(isListed), impawn_list: list },
    // Shenzhen declares one bond alone: of several the user says which
    ...{ num: isMultiple ? '' : textOf(matchqty), ratio: isMultiple ? '' : percent(exchrate, 2) },
    ...{ matchamt: isMultiple ? '' : amount(matchamt), stock_property: textOf(contract['stock_property']) || '00' },
    ...{ grace_days: textOf(contract['grace_days']) || '0', disposal_flag: textOf(contract['disposal_flag']) || '0' },
  };
}

const modeOf = (isListed: boolean) => String(isListed ? PledgedMode.multiple : PledgedMode.single);

/**
 * What of the money stands against each bond only the first declaration knew: in proportion to their face values, and
 * together what the contract has, to the last cent.
 */
function sharedEntries({ calc }: AgreementDesk, bonds: readonly TradeRow[], { matchamt, exchrate }: TradeRow) {
  const faces = bonds.map((bond) => faceOfEntry(bond as PledgedEntry, calc) ?? 0);
  if (!bonds.length || faces.includes(0)) throw new Error('质押券的面值未知');
  const [whole, total] = [numberOf(matchamt), add(0, ...faces)];
  const shares = faces.slice(1).map((face) => round(div(mul(whole, face), total), 2));
  const first = sub(whole, add(0, ...shares));
  return bonds.map((bond, at) => repoEntry({ ...bond, exchrate, impawnamt: at ? shares[at - 1] : first }));
}

const NUMBER = 'cbpconfer_id';
const copied = [
  ...['trdrivaltrader', 'trdrivalcompany', 'trdrivaltradername', 'trdrivalinvestor', 'buybackRemark'],
  ...['grace_days', 'disposal_flag', NUMBER, 'stock_property'],
];

/** Of an instruction of a repo: what was typed for it is stored with it. */
export async function formOfInstruction(
  instr: TradeRow,
  desk: AgreementDesk,
  { ofInstruction }: PledgeSource,
): Promise<TradeRow> {
  const stored = OriParamValue.getVal(textOf(instr['ori_param_value_instr_stk']), OriParamValue.Module.Repurchase);
  const { stockProperty } = stored;
  const told: TradeRow = { ...instr, ...stored, ...(stockProperty !== undefined && { stock_property: stockProperty }) };
  const stkcode = textOf(instr['stkcode']);
  const known = (told['impawn_list'] || []) as readonly TradeRow[];
  const isMultiple = known.length > 0 || isMultiPledgedBond(stkcode);
  const isListed = isMultiple && textOf(instr['market']) === marketType.sh;
  const list = isListed && !known.length ? await ofInstruction(instr) : known;
  // where nobody types a number, the exchange has given it: it is the other repo's own
  const isTaken = (name: string) => !isBlankValue(told[name]) && (name !== NUMBER || desk.hasNumbers());
  return {
    ...Object.fromEntries(copied.filter(isTaken).map((name) => [name, textOf(told[name])])),
    ...{ projectid: instr['projectid'], stock: isMultiple ? '' : desk.cache.stock(textOf(instr['market']), stkcode) },
    ...{ pledgedMode: modeOf(isListed), impawn_list: isListed ? list.map(repoEntry) : '' },
    ...termFrom(desk, told['buybackDays']),
    ...{ num: isMultiple ? '' : textOf(instr['instrqty']), ratio: isMultiple ? '' : percent(told['ratio'], 2) },
    ...{ matchamt: isMultiple ? '' : amount(told['matchamt']), price: percent(told['price'], 3) },
  };
}
