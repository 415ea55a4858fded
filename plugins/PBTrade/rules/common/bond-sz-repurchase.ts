/*
 * Checks and outgoing parameters for agreement repos, from the first quote through renewal, early
 * end and pledge changes to the release. Most operations have two sides, one that opens and one
 * that answers, and `form.isAnswer` decides which fields are required and whose name is sent. Each
 * `params` is made by `sending`, which adds risk figures, trader and counterparty to the
 * operation's own terms. Rate, days, maturity and contract checks are shared with the Shanghai
 * repos, and this module puts them together with its own order kinds and directions.
 */
import {
  bprsrcStatusSZ,
  bsFlagConst,
  div,
  getDenomination,
  isBlankValue,
  entrustProp as kinds,
  mul,
  round,
  type TradeRow,
  textOf,
  type Validator,
} from '@ob/trade';
import {
  contractNumber,
  NEW_CONTRACT,
  payable,
  pledgeeName,
  purchaseChecks,
  quoteNumber,
  reference,
  repayable,
  repoDays,
  repoMaturity,
  repoRate,
  repoTerms,
  riskOf,
  SURVIVING_CONTRACT,
} from './bond-sh-repurchase';
import { type Declaration, type DeclarationBusiness, fractionOf, type Operation } from './declarations';

// Agreement repos in Shenzhen. The exchange waits for answers, so these go out whatever their check finds.

const f = bsFlagConst;
/**
 * Serves both as the exported description of the counterparty and as the list that `otherSide`
 * turns into checks, so a field added here also becomes required.
 */
const counterparty = [
  ['trdrivaltrader', '对方交易员代码'],
  ['trdrivalinvestor', '对方交易主体代码'],
  ['trdrivalcompany', '对方交易商代码'],
] as const;

const otherSide = (form: Declaration): readonly Validator[] =>
  form.needsCounterparty ? counterparty.map(([field, caption]) => form.empty(field, `请填写【${caption}】`)) : [];

/**
 * `releases` is declared further down. That works because it is read only when a check runs;
 * calling `common` while the module is still loading would throw.
 */
const common = (form: Declaration): readonly Validator[] => [
  ...form.account(),
  form.empty('stkcode', '请填写【质押券代码】'),
  form.empty('instrqty', '请填写【质押数量】'),
  ...repoRate(form),
  form.empty('matchamt', '请填写【成交金额】'),
  ...repoDays(form, form.kind === kinds.XYHGCSJY || form.kind === kinds.XYHGDQXZSB),
  form.empty('buybackMatchdate', '请填写【回购到期日】'),
  ...form.maturity(repoMaturity, form.isOneOf('entrustProp', [...releases, kinds.XYHGDQQR])),
  ...otherSide(form),
];

/** Who answers says what is pledged. */
const pledge = (form: Declaration, errorField = 'stock_property'): readonly Validator[] =>
  form.isAnswer
    ? [
        form.empty('stock_property', '请选择【质押券性质】'),
        { isError: form.number('instrqty') === 0, errorMsg: '请填写大于0的【质押券数量】', errorField },
      ]
    : [];

/**
 * Takes the part that differs between operations and returns the finished `params` function.
 * `terms` runs anew for each form, and its fields are spread last, so they win over the common
 * ones.
 */
const sending =
  (terms: (form: Declaration) => TradeRow): Operation['params'] =>
  (form) => {
    const { trdrivaltrader, trdrivalcompany, trdrivalinvestor, stock_property } = form.input;
    const { trader_id_sz: trader_id, agency_no_sz: agency_no } = form.trader;
    const other = { trader_id, agency_no, trdrivaltrader, trdrivalcompany, trdrivalinvestor, stock_property };
    // The whole result of `riskOf` is sent here, whereas lending picks `risk_precalc` out of it.
    return { ...riskOf(form), inssubparam_xygh: repoTerms(form, { ...other, ...terms(form) }) };
  };

const agreed = ({ input: { cbpconfer_id, exec_id, grace_days, disposal_flag } }: Declaration) => ({
  ...{ cbpconfer_id, exec_id, grace_days, disposal_flag },
});

/**
 * Renames the form's fields for the original contract; the counterparty's investor name keeps its
 * name.
 */
const contractOf = ({ input }: Declaration): TradeRow => {
  const { buybackContractSno, oriMatchsno, oriMatchdate, oppo_brp_investor_name } = input;
  return {
    ...{ bb_contract_sno: buybackContractSno, ori_matchsno: oriMatchsno, ori_matchdate: oriMatchdate },
    oppo_brp_investor_name,
  };
};

/**
 * Base for early end, release and pledge change, all of which leave the contract in being under
 * `SURVIVING_CONTRACT`. Only an answer carries a name, and the same one goes into both fields; the
 * opening side sends them empty.
 */
const changed = (form: Declaration): TradeRow => {
  const name = form.isAnswer ? form.input['accountname'] : '';
  return {
    ...{ ...agreed(form), ...contractOf(form), pledgee_name: name, accountname: name },
    contract_type: SURVIVING_CONTRACT,
  };
};

const termsOf = ({ input }: Declaration) => (input['oriParam'] ?? {}) as TradeRow;
/**
 * The original order's ratio comes first. Because of `||`, a ratio of 0 or an empty text counts as
 * missing too, and the form's own ratio is taken.
 */
const ratioOf = (form: Declaration) => termsOf(form)['ratio'] || form.input['ratio'];

/**
 * Used twice: as the kinds allowed for a release, and in `common` for the flag passed to the
 * maturity check.
 */
const releases: readonly string[] = [kinds.XYHGJCZYSB, kinds.XYHGJCZYQR, kinds.XYHGJCZYJJ];

/** `sum`: what a contract's amount comes to of the bond that is swapped in. */
function swappedRatio(form: Declaration): unknown {
  const { input, host } = form;
  const { trans_in_stkcode, trans_in_stkqty, market } = input;
  const bond = { market: textOf(market), code: textOf(trans_in_stkcode) };
  const face = getDenomination(host.cache, trans_in_stkqty, bond);
  // The percentage is rounded to two places before it becomes a fraction. An amount of 1,000,000
  // against a face of 1,500,000 gives 66.67. Without a face value the result is `undefined`, which
  // avoids a division by zero.
  return face ? fractionOf(round(mul(div(form.number('matchamt'), face), 100), 2)) : undefined;
}

/** What a pledge is changed to: both bonds, only one of them, or its yield. */
const changes = { both: '00', in: '01', out: '02', yield: '03' } as const;

function pledgeChanges(form: Declaration): readonly Validator[] {
  const { input } = form;
  const { trans_out_balance, fruits, oriMatchqty } = input;
  const kind = textOf(input['changeType']);
  // Unlike the blank checks, these carry `shouldDoOrder`, and their texts ask the user to confirm
  // the figure.
  const warn = (isError: boolean, errorMsg: string, errorField: string): Validator => ({
    ...{ isError, errorMsg, errorField },
    shouldDoOrder: true,
  });
  // A change of yield moves no bond, so it returns before the direction and bond checks.
  if (kind === changes.yield) {
    // A blank amount is left to the blank check. With 300 available, 300 passes and 301 warns.
    const isOver = !isBlankValue(trans_out_balance) && form.number('trans_out_balance') > form.number('fruits');
    return [
      form.empty('trans_out_balance', '请填写【换出孳息金额】', 'yieldAmount'),
      warn(isOver, `换出孳息金额超过合约可用孳息金额${textOf(fruits)}，请确认核实`, 'yieldAmount'),
    ];
  }
  // These flags also guard the quantity warnings below, so a quantity left in the form from
  // another type of change isn't tested.
  const hasIn = kind === changes.both || kind === changes.in;
  const hasOut = kind === changes.both || kind === changes.out;
  const most = form.pledgeable(textOf(input['trans_in_stkcode']));
  // No order kinds are passed, and only the first check of the result is used. The `!` below
  // relies on `form.allowed` returning at least one.
  const [direction] = form.allowed([f.ZHGHQ, f.NHGHQ], []);
  return [
    direction!,
    ...(hasIn
      ? [
          form.empty('trans_in_stkcode', '请填写【换入质押券代码】', 'stkcode'),
          form.empty('trans_in_stkqty', '请填写【换入质押券数量】', 'instrqty'),
        ]
      : []),
    ...(hasOut
      ? [
          form.empty('trans_out_stkcode', '请填写【换出质押券代码】', 'oriStkcode'),
          form.empty('trans_out_stkqty', '请填写【换出质押券数量】', 'oriInstrqty'),
        ]
      : []),
    warn(
      hasIn && form.number('trans_in_stkqty') > most,
      `换入质押数量超过最大可质押数量${most}张，请确认核实`,
      'instrqty',
    ),
    warn(
      hasOut && form.number('trans_out_stkqty') > form.number('oriMatchqty'),
      `换出质押数量超过最大可质押数量${textOf(oriMatchqty)}张，请确认核实`,
      'oriInstrqty',
    ),
  ];
}

/**
 * Passed as `isAlwaysSent` by the operations that can be answered; `expiredPurchase` is the one
 * without it.
 */
const isAnswer = (form: Declaration) => form.isAnswer;

export const shenzhenRepo: DeclarationBusiness<
  'transactionDeclaration' | 'expiredPurchase' | 'expiredContinue' | 'earlyStop' | 'pledgeChange' | 'releasePledge'
> = {
  module: 'Repurchase',
  counterparty,
  operations: {
    transactionDeclaration: {
      isAlwaysSent: isAnswer,
      // An answer must name its own investor and the quote it replies to; the opening side has
      // `pledgeeName` checked instead.
      checks: (form) => [
        ...common(form),
        ...form.allowed([f.XYZHG, f.XYNHG], [kinds.XYHGCSJY, kinds.XYHGCQSBQR, kinds.XYHGCQSBJJ]),
        form.isAnswer ? form.empty('accountname', '请填写【投资者名称】') : pledgeeName(form),
        ...(form.isAnswer ? [quoteNumber(form)] : []),
      ],
      confirm: (form) => [form.empty('projectid', '请选择【账户】'), pledgeeName(form), payable(form)],
      params: sending((form) => {
        // The opening side sends both names empty. In an answer the account's own name is also the
        // pledgee's.
        const { accountname, oppo_brp_investor_name } = form.input;
        return {
          ...{ ...agreed(form), accountname, contract_type: NEW_CONTRACT },
          oppo_brp_investor_name: form.isAnswer ? oppo_brp_investor_name : '',
          pledgee_name: form.isAnswer ? accountname : '',
        };
      }),
    },
    expiredPurchase: {
      checks: (form) => [...common(form), ...purchaseChecks(form)],
      params: sending((form) => ({ ...contractOf(form), pledgee_name: '', contract_type: SURVIVING_CONTRACT })),
    },
    expiredContinue: {
      isAlwaysSent: isAnswer,
      // An answer refers to the quote and the opening side to the contract, so each is asked for a
      // different number.
      checks: (form) => [
        ...common(form),
        ...form.allowed([f.ZHGDQXZ, f.NHGDQXZ], [kinds.XYHGDQXZSB, kinds.XYHGDQXZQR, kinds.XYHGDQXZJJ]),
        ...(form.isAnswer ? [quoteNumber(form), pledgeeName(form)] : [contractNumber(form)]),
        form.empty('bprsrcStatus', '请填写【到期续做类型】'),
        ...pledge(form),
      ],
      params: sending((form) => {
        const { bprsrcStatus: status, accountname } = form.input;
        // The status is sent under two names and also picks the contract type:
        // `bprsrcStatusSZ.new` starts a new contract, and any other value, a blank one included,
        // keeps the surviving one.
        return {
          ...{ ...agreed(form), ...contractOf(form), bprsrc_status: status, trdsubtype: status, accountname },
          ...{ ratio: ratioOf(form), pledgee_name: form.isAnswer ? accountname : '' },
          contract_type: textOf(status) === bprsrcStatusSZ.new ? NEW_CONTRACT : SURVIVING_CONTRACT,
        };
      }),
    },
    earlyStop: {
      isAlwaysSent: isAnswer,
      checks: (form) => [
        ...common(form),
        ...form.allowed([f.ZHGTQZZ, f.NHGTQZZ], [kinds.XYHGTQSB, kinds.XYHGTQZZQR, kinds.XYHGTQZZJJ]),
        ...[reference(form), ...pledge(form), ...repayable(form)],
      ],
      params: sending(changed),
    },
    pledgeChange: {
      isAlwaysSent: isAnswer,
      // `common` is left out, so rate, amount and days aren't asked for; `otherSide` has to be
      // added by hand for that reason.
      checks: (form) => [form.inactive(), ...pledgeChanges(form), ...otherSide(form)],
      params: sending((form) => {
        const { trans_in_stkcode, trans_in_stkqty, trans_out_stkcode, trans_out_stkqty } = form.input;
        const { trans_out_balance, stock_property, stock_property_out } = form.input;
        // The form's `stock_property` is that of the bond coming in and is renamed to match. The
        // ratio is worked out from the new bond only if neither the original order nor the form
        // has one.
        return {
          ...{ ...changed(form), trans_in_stkcode, trans_in_stkqty, trans_out_stkcode, trans_out_stkqty },
          ...{ trans_out_balance, stock_property_in: stock_property, stock_property_out },
          ratio: ratioOf(form) || swappedRatio(form),
        };
      }),
    },
    releasePledge: {
      isAlwaysSent: isAnswer,
      // A missing pledge quantity is reported at `instrqty` here, not at the default
      // `stock_property`.
      checks: (form) => [
        ...common(form),
        ...form.allowed([f.ZHGJCZY, f.NHGJCZY], releases),
        ...[reference(form), ...pledge(form, 'instrqty')],
      ],
      params: sending(changed),
    },
  },
};
