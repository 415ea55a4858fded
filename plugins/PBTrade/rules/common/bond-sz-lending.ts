/*
 * Checks and outgoing parameters for the life of a bond lending contract: opening it, returning
 * the bonds, renewing it, ending it early, and changing or releasing its pledge. For each
 * operation `checks` lists validators and `params` builds what is sent, both from the same form.
 * Opening sends the full terms, while the later operations point to the contract by its id and add
 * the amounts they settle. Both ways end in `termsOf`, which renames the form's fields before the
 * numeric ones are handled.
 */
import { isBlankValue, type TradeRow, type Validator } from '@ob/trade';
import { riskOf } from './bond-sh-repurchase';
import { type Declaration, type DeclarationBusiness, percentOf, pledgedBonds, withNumbers } from './declarations';

// Bonds that are borrowed in Shenzhen against a pledge.

const LEAST_RATE = 0.0001;
const NO_PLEDGE = '质押库入库债券数量为0，请录入相应的质押券信息。';

/**
 * These are the names after `termsOf` has renamed the form's fields, so `bb_days` belongs here and
 * `buybackDays` would match nothing. A new numeric amount sent by an operation needs its name here
 * too.
 */
const lendingNumbers = new Set([
  ...['bb_days', 'bb_matchdate', 'out_balance', 'underly_short_balance', 'alloc_settl_curr_amt', 'settl_curr_amt'],
  ...['back_balance', 'total_ticketprice'],
]);

/** `fields`: name, caption, and where the form has it under another name. */
const needed = (form: Declaration, ...fields: (readonly [string, string, string?])[]): Validator[] =>
  fields.map(([field, caption, errorField]) => form.empty(field, `申报信息未录入${caption}信息，请确认。`, errorField));

/**
 * Later operations ask only for the other trader's code, and only if the form needs a
 * counterparty; opening a contract asks for trader, investor and company.
 */
const common = (form: Declaration): readonly Validator[] => [
  ...form.account(),
  ...(form.needsCounterparty ? needed(form, ['trdrivaltrader', '对方交易员代码']) : []),
];

/**
 * Tests the days twice, against the host's range and against the life of the pledge. With a
 * `shortestTerm` of 90, 90 days passes the second test and 91 fails it. If the term is
 * `undefined`, that test can't fail, so its message never shows without a number.
 */
function days(form: Declaration): readonly Validator[] {
  const [least, most] = form.host.limits.lendingDays;
  const term = form.shortestTerm;
  const errorField = 'buybackDays';
  return [
    {
      isError: form.outside('buybackDays', [least, most]),
      errorMsg: `借贷期限需在(${least},${most}]范围内`,
      errorField,
    },
    {
      isError: term !== undefined && form.number('buybackDays') > term,
      errorMsg: `借贷期限大于质押券存续期${term}天`,
      errorField,
    },
  ];
}

/**
 * The rate is compared as a fraction: 0.0001 is the 0.01% named in the messages, so a rate of
 * exactly that passes and 0.00005 fails.
 */
const leastRate = (form: Declaration, errorMsg: string): Validator => ({
  isError: form.number('price') < LEAST_RATE,
  errorMsg,
  errorField: 'price',
});

function pledge(form: Declaration): readonly Validator[] {
  const bonds = pledgedBonds(form.input);
  // With several bonds allowed, only an empty list is an error here, and it is shown at the list
  // and not at a single field.
  if (form.isMultiple) return [{ isError: !bonds.length, errorMsg: NO_PLEDGE, errorField: 'impawn_list' }];
  // The `{}` stands in for an empty list, so that a form without a bond gets the errors below and
  // doesn't throw. A quantity of 0 fails only the second test, since 0 is an integer; 1.5 fails
  // only the third.
  const { stkid, impawnqty } = bonds[0] ?? {};
  return [
    { isError: isBlankValue(stkid), errorMsg: '请填写【质押券代码】', errorField: 'stock' },
    { isError: !impawnqty, errorMsg: '请填写【质押数量】', errorField: 'instrqty' },
    {
      isError: !Number.isInteger(impawnqty),
      errorMsg: '质押数量需为最小交易单位1张的整数倍',
      errorField: 'instrqty',
    },
  ];
}

/**
 * The blank test of a field comes before the tests of its value, so rate and days each have their
 * "please fill in" message ahead of the range messages.
 */
const initial = (form: Declaration): readonly Validator[] => [
  ...form.account(),
  form.empty('entrustProp', '请选择【报价类型】'),
  ...(form.needsCounterparty
    ? [
        form.empty('trdrivaltrader', '请输入【对手交易员代码】'),
        form.empty('trdrivalinvestor', '请输入【对手交易主体代码】'),
        form.empty('trdrivalcompany', '请输入【对手交易商代码】'),
      ]
    : []),
  form.empty('stkcode', '请填写【证券代码】', 'securities_stock'),
  form.empty('instrqty', '请输入【借入数量】', 'borrowQty'),
  form.empty('price', '请填写【到期年利率】'),
  leastRate(form, '到期年利率需大于等于0.01%'),
  form.empty('buybackDays', '请填写【借贷期限】'),
  ...days(form),
  form.empty('buybackMatchdate', '请填写【归还日期】'),
  ...form.maturity({ wrong: '请填写正确的【归还日期】格式YYYYMMDD', past: '归还日期需大于当前日期' }),
  ...pledge(form),
];

/**
 * The limits are fractions and are compared as such; `percentOf` serves the message alone. Don't
 * pass the converted values to `form.outside`, or price and limits would be on different scales.
 */
function actualRate(form: Declaration): Validator {
  const { lendingRate } = form.host.limits;
  const [least, most] = lendingRate.map(percentOf);
  return {
    isError: form.outside('price', lendingRate),
    errorMsg: `实际借贷利率需在(${least}%，${most}%]范围内，请确认。`,
    errorField: 'price',
  };
}

/**
 * `more` is spread last, so a caller's value wins over a common one of the same name.
 * `withNumbers` has to come after the renaming, because `lendingNumbers` holds the new names.
 */
const termsOf = ({ input }: Declaration, more: TradeRow): TradeRow => {
  const { cbpconfer_id, buybackMatchdate, buybackDays, buybackRemark, trdrivalinvestorType } = input;
  const { trdrivaltrader, trdrivalinvestor, trdrivalcompany } = input;
  return withNumbers(
    {
      ...{ cbpconfer_id, bb_matchdate: buybackMatchdate, bb_days: buybackDays, remark: buybackRemark },
      ...{ trdrivaltrader, trdrivalinvestor, trdrivalcompany, bond_investor_type: trdrivalinvestorType },
      ...more,
    },
    lendingNumbers,
  );
};

/** Of a contract that is there, with the amounts that an operation settles. */
const contractTerms = (form: Declaration, ...amounts: string[]) => {
  // The trader comes from the input here, whereas opening a contract takes it from the Shenzhen
  // fields of `form.trader`.
  const { trader_id, cbpcontract_id } = form.input;
  // Each amount has the same name in the form and in what is sent, so one string serves as both
  // keys.
  const settled = Object.fromEntries(amounts.map((name) => [name, form.input[name]]));
  return { inssubparam_zqjd: termsOf(form, { trader_id, cbpcontract_id, ...settled }) };
};

const riskOnly = (form: Declaration) => ({ risk_precalc: riskOf(form).risk_precalc });
/**
 * For operations that set or alter the pledge; the others send neither the risk figures nor the
 * bond list.
 */
const withPledge = (form: Declaration) => ({ ...riskOnly(form), impawn_list: pledgedBonds(form.input) });
const settlement = ['underly_short_balance', 'alloc_settl_curr_amt', 'settl_curr_amt'];
/**
 * The id is read from `cbpcontract_id`, but a missing one is reported at `hs_contract_id`, where
 * the form shows it.
 */
const contractId = ['cbpcontract_id', '合约编号', 'hs_contract_id'] as const;

export const bondLending: DeclarationBusiness<
  'initTransaction' | 'expiredPurchase' | 'expiredContinue' | 'earlyStop' | 'pledgeChange' | 'releasePledge'
> = {
  module: 'SZBondLending',
  counterparty: [
    ['trdrivaltrader', '对方交易员代码'],
    ['trdrivalinvestor', '对方交易主体代码'],
    ['trdrivalcompany', '对方交易商代码'],
  ],
  operations: {
    initTransaction: {
      checks: initial,
      confirm: (form) => form.account(),
      confirmName: 'transactionDeclarationConfirm',
      params(form) {
        const { trader_id_sz: trader_id, agency_no_sz: agency_no, investor_id_sz: bond_investor_id } = form.trader;
        // The default covers only an `undefined` id; a `null` would be sent as it is.
        const { exec_id = '', total_ticketprice, settl_curr_amt } = form.input;
        const own = { trader_id, agency_no, bond_investor_id, exec_id, total_ticketprice, settl_curr_amt };
        return { ...withPledge(form), inssubparam_zqjd: termsOf(form, own) };
      },
    },
    expiredPurchase: {
      checks: (form) => [
        ...common(form),
        ...needed(
          form,
          contractId,
          ['stkcode', '证券代码'],
          ['stkname', '证券名称', 'stkcode'],
          ['instrqty', '归还数量', 'repayQty'],
          ['underly_short_balance', '标的券补足金额', 'targetFullAmount'],
          ['alloc_settl_curr_amt', '标的券补足场内支付金额', 'targetPayAmount'],
          ['bond_investor_id', '本方交易主体代码'],
          ['agency_no', '本方交易商代码'],
        ),
      ],
      params: (form) => contractTerms(form, ...settlement),
    },
    expiredContinue: {
      // `needed` is called in several pieces to keep the order of the form: rate and its minimum,
      // then days and their range, then the return date and its format.
      checks: (form) => [
        ...common(form),
        ...needed(
          form,
          contractId,
          ['stkcode', '证券代码'],
          ['stkname', '证券名称', 'stkcode'],
          ['instrqty', '委托数量'],
          ['price', '续作到期年利率'],
        ),
        leastRate(form, '续作到期年利率需大于等于0.01%'),
        ...needed(form, ['buybackDays', '续作借贷期限']),
        ...days(form),
        ...needed(form, ['buybackMatchdate', '续作归还日期']),
        ...form.maturity({ wrong: '请填写正确的续作归还日期格式YYYYMMDD', past: '续作归还日期需大于当前日期' }),
      ],
      params: (form) => ({ ...withPledge(form), ...contractTerms(form, 'settl_curr_amt') }),
    },
    earlyStop: {
      // The rate is held to the host's `lendingRate` range here, not to the fixed minimum that
      // opening and renewing use.
      checks: (form) => [
        ...common(form),
        ...needed(form, ['instrqty', '实际归还数量', 'repayQty'], ['price', '实际借贷利率']),
        actualRate(form),
        ...needed(
          form,
          ['underly_short_balance', '标的券补足金额', 'targetFullAmount'],
          ['alloc_settl_curr_amt', '现金结算场内支付金额', 'targetPayAmount'],
          ['settl_curr_amt', '借贷费用场内支付金额', 'loanPayAmount'],
          ['earlyStopDate', '提前终止日期'],
          ['trddate', '原成交日期'],
          ['buybackMatchdate', '原归还日期', 'bb_matchdate'],
          ['cbpcontract_id', '原合约编号'],
        ),
      ],
      params: (form) => contractTerms(form, ...settlement),
    },
    pledgeChange: {
      // The bond list must not be empty whether or not the form takes several bonds, unlike in
      // `pledge`, which looks at `isMultiple` first.
      checks: (form) => [
        ...common(form),
        ...needed(form, contractId),
        { isError: !pledgedBonds(form.input).length, errorMsg: NO_PLEDGE, errorField: 'impawn_list' },
      ],
      params: (form) => ({ ...withPledge(form), ...contractTerms(form, 'out_balance') }),
    },
    releasePledge: {
      checks: (form) => [...common(form), ...needed(form, contractId)],
      params: (form) => contractTerms(form, 'back_balance'),
    },
  },
};
