/*
 * Describes agreement repos as data: for each operation the checks of the form, where it can be
 * answered the checks of the answer, and a function that builds what is sent. The checks read a
 * Declaration and return validators, while repoTerms and sending rename the form's fields to those
 * that go out. Operations that change an existing contract are mostly made by answered, so that
 * declaring and answering share their rules. The registry passes the finished description to
 * declarationRules, and takes pledgedBondChecks separately for bonds added to a list.
 */
import {
  bprsrcStatus,
  bsFlagConst,
  feq,
  isBlankValue,
  entrustProp as kinds,
  numberOf,
  type TradeRow,
  textOf,
  type Validator,
} from '@ob/trade';
import {
  type Declaration,
  type DeclarationBusiness,
  type Operation,
  percentOf,
  pledgedBonds,
  withNumbers,
} from './declarations';

// Agreement repos in Shanghai.

const f = bsFlagConst;
const UNIT = 10;
export const NEW_CONTRACT = '0';
export const SURVIVING_CONTRACT = '1';

/**
 * These are the names as sent, not those of the form, because repoTerms renames first and converts
 * afterwards. A numeric term that is added there has to be listed here as well.
 */
const repoNumbers = new Set([
  ...['bb_days', 'bb_matchdate', 'bb_contract_sno', 'ori_matchdate', 'firstsettledate', 'secondsettledate'],
  ...['cashholdingdays', 'bbcleardate', 'disposal_flag', 'grace_days', 'matchamt', 'trans_in_stkqty'],
  ...['trans_out_stkqty', 'trans_out_balance', 'bbmatchclearamt', 'ratio'],
]);

/** Terms that every agreement repo carries. */
export function repoTerms({ input }: Declaration, more: TradeRow): TradeRow {
  const { matchamt, buybackDays, buybackMatchdate, buybackRemark } = input;
  // A form without oriParam gives undefined terms here instead of throwing.
  const { firstSettleDate, settleDate, takeUpDay, settleAmt, ratio } = (input['oriParam'] ?? {}) as TradeRow;
  // The settlement date goes out under two names, and so does the remark. The caller's own fields
  // are spread last and win over the common ones.
  const terms = {
    ...{ matchamt, bb_days: buybackDays, bb_matchdate: buybackMatchdate, bb_remark: buybackRemark },
    ...{ remark: buybackRemark, firstsettledate: firstSettleDate, secondsettledate: settleDate },
    ...{ bbcleardate: settleDate, cashholdingdays: takeUpDay, bbmatchclearamt: settleAmt, ratio, ...more },
  };
  return withNumbers(terms, repoNumbers);
}

/**
 * The defaults replace undefined alone; null or an empty string goes out as it is.
 */
export const riskOf = ({ input: { risk_precalc = 0, investstrategy = '' } }: Declaration) => ({
  risk_precalc,
  investstrategy,
});

/** The days that are left of what is pledged: the first to end counts. Nothing pledged has none. */
function termOf(form: Declaration): number | undefined {
  const { input, isMultiple } = form;
  // This may be undefined when the term is not known, and repoDays then leaves out the comparison.
  // The 0 for an empty list is a real limit, which any positive number of days exceeds.
  if (!isMultiple) return form.termOf(textOf(input['market']), textOf(input['stkcode']));
  return pledgedBonds(input).length ? form.shortestTerm : 0;
}

/**
 * The days are checked for being filled in, for the host's range, and on request against the life
 * of the pledge. With 30 days left, 31 are refused and 30 pass.
 */
export function repoDays(form: Declaration, isTermChecked: boolean): Validator[] {
  const [least, most] = form.host.limits.repoDays;
  const term = isTermChecked ? termOf(form) : undefined;
  return [
    form.empty('buybackDays', '请填写【回购期限】'),
    {
      isError: form.outside('buybackDays', [least, most]),
      errorMsg: `回购期限需在(${least},${most}]范围内`,
      errorField: 'buybackDays',
    },
    {
      isError: term !== undefined && form.number('buybackDays') > term,
      errorMsg: `回购期限大于质押券存续期${term}天`,
      errorField: 'buybackDays',
    },
  ];
}

export function repoRate(form: Declaration): Validator[] {
  const [least, most] = form.host.limits.repoRate;
  return [
    form.empty('price', '请填写【回购利率】'),
    {
      isError: form.outside('price', [least, most]),
      errorMsg: `回购利率需在(${least}%，${percentOf(most)}%]范围内`,
      errorField: 'price',
    },
  ];
}

export const repoMaturity = { wrong: '请填写正确的【回购到期日】格式YYYYMMDD', past: '回购到期日需大于当前日期' };

/** In multiple mode the bonds stand in a list of their own, each of which was checked as it was added. */
function single(form: Declaration, ...validators: Validator[]): readonly Validator[] {
  // Returning no validators keeps the empty single fields of a form with a list from being
  // reported.
  return form.isMultiple ? [] : validators;
}

/**
 * With a lot of ten, 20 passes and 15 is refused. In multiple mode the whole group drops out, the
 * lot included.
 */
const pledge = (form: Declaration): readonly Validator[] =>
  single(form, form.empty('stkcode', '请填写【质押券代码】'), form.empty('instrqty', '请填写【质押数量】'), {
    isError: form.number('instrqty') % UNIT !== 0,
    errorMsg: `【质押数量】需为最小买入单位[${UNIT}]的整数倍`,
    errorField: 'instrqty',
  });

/**
 * For these kinds the days are compared with what is left of the pledged bonds; for other kinds
 * that comparison is skipped.
 */
const declared: readonly string[] = [kinds.XYHGYXSB, kinds.XYHGCJSB, kinds.XYHGDQXZ];
/** What may be due already. A contract that ends on a weekend is bought back after it. */
const due: readonly string[] = [kinds.XYHGJCZY, kinds.XYHGJCZYQR, kinds.XYHGJCZYJJ, kinds.XYHGDQQR];

/**
 * Runs when an operation is declared through checks; the confirm lists leave it out and start from
 * the account instead. An intention names no counterparty yet, so those three fields are not asked
 * for there.
 */
const common = (form: Declaration): readonly Validator[] => [
  ...form.account(),
  ...pledge(form),
  ...repoRate(form),
  ...single(form, form.empty('matchamt', '请填写【成交金额】')),
  ...repoDays(form, declared.includes(form.kind)),
  form.empty('buybackMatchdate', '请填写【回购到期日】'),
  ...form.maturity(repoMaturity, due.includes(form.kind)),
  ...(form.needsCounterparty && form.kind !== kinds.XYHGYXSB
    ? [
        form.empty('trdrivaltrader', '请填写【对手交易员代码】'),
        form.empty('trdrivalcompany', '请填写【对手交易商代码】'),
        form.empty('trdrivaltradername', '请填写【对手交易商名称】'),
      ]
    : []),
];

export const contractNumber = (form: Declaration) => form.empty('buybackContractSno', '请填写【系统回购合约编号】');
export const quoteNumber = (form: Declaration) => form.empty('cbpconferID', '请填写【报价编号】');
export const pledgeeName = (form: Declaration) => form.empty('accountname', '请填写【质权人名称】');
/** Who declares knows the contract, who answers the quote. */
export const reference = (form: Declaration) => (form.isAnswer ? quoteNumber(form) : contractNumber(form));

/** Who has borrowed gives it back with its interest. */
export function repayable(form: Declaration): readonly Validator[] {
  // Other flags get no validator at all, since the money check concerns the side that pays back.
  if (!form.isOneOf('bsFlag', [f.XYZHGGH, f.ZHGTQZZ])) return [];
  const { settleAmt } = (form.input['oriParam'] ?? {}) as TradeRow;
  const text = (money: string) => `到期结算金额超过账户资金可用${money}元，请确认核实`;
  // The larger amount counts: with 100016 to settle and an amount of 100000, the account is
  // measured against 100016. A missing settlement amount counts as 0 and leaves the form's amount
  // to decide.
  return [form.moneyWarning(text, Math.max(numberOf(settleAmt) || 0, form.amount))];
}

/**
 * Kept apart from common, which the operation for expired purchases puts in front of it.
 */
export const purchaseChecks = (form: Declaration): readonly Validator[] => [
  ...form.allowed([f.XYZHGGH], [kinds.XYHGDQQR]),
  contractNumber(form),
  form.empty('oriMatchsno', '请填写【原成交编号】'),
  form.empty('oriMatchdate', '请填写【原成交日期】'),
  ...repayable(form),
];

/** Who answers a declaration pays for it. */
export const payable = (form: Declaration): Validator =>
  form.moneyWarning((money, amount) =>
    form.isOneOf('entrustProp', [kinds.XYHGDQXZQR, kinds.XYHGDQXZJJ])
      ? `续做所需资金大于账户资金可用${money}元，请确认核实`
      : `成交金额${amount}元大于账户资金可用${money}元，请确认核实`,
  );

const contractOf = ({ input }: Declaration): TradeRow => {
  const { buybackContractSno, oriMatchsno, oriMatchdate, trdrivaltrader, trdrivalcompany, trdrivaltradername } = input;
  return {
    ...{ bb_contract_sno: buybackContractSno, ori_matchsno: oriMatchsno, ori_matchdate: oriMatchdate },
    ...{ trdrivaltrader, trdrivalcompany, trdrivaltradername },
  };
};

/** `isNamed`: the answer comes from the side that lends, and so holds the pledge. */
function namesOf({ input }: Declaration, isConfirm: boolean, isNamed = true): TradeRow {
  // On confirming, the form's own account takes the place of the pledgee, if it is the side that
  // lends, and the proprietary account name goes out as the opposite investor. On declaring, the
  // names are passed on as typed and the own investor name stays blank.
  const { accountname, prop_account_name, brp_investor_name, pledgee_name, oppo_brp_investor_name } = input;
  return isConfirm
    ? { pledgee_name: isNamed ? accountname : '', brp_investor_name, oppo_brp_investor_name: prop_account_name }
    : { pledgee_name, brp_investor_name: '', oppo_brp_investor_name };
}

/**
 * Makes the params function of an operation. What terms returns is spread after the trader's codes
 * and handed to repoTerms as its extra fields, so it can override both. The list of pledged bonds
 * is added just for operations that ask for it.
 */
const sending =
  (terms: (form: Declaration, isConfirm: boolean) => TradeRow, hasList = false): Operation['params'] =>
  (form, isConfirm) => {
    const { trader_id, agency_no } = form.trader;
    return {
      ...riskOf(form),
      inssubparam_xygh: repoTerms(form, { trader_id, agency_no, ...terms(form, isConfirm) }),
      ...(hasList ? { impawn_list: pledgedBonds(form.input) } : {}),
    };
  };

const survives = { contract_type: SURVIVING_CONTRACT };
const quoteOf = ({ input }: Declaration) => ({ cbpconfer_id: input['cbpconferID'] });

interface Answered {
  flags: readonly string[];
  kinds: readonly string[];
  /** The side that holds the pledge. */
  holder?: string;
  /**
   * Added to the checks and to the confirm list alike, so a rule for one side has to test
   * form.isAnswer or the flag itself.
   */
  checks?: (form: Declaration) => readonly Validator[];
  /**
   * Spread last into the params, so it may replace the surviving contract type, as continuing a
   * repo does.
   */
  terms?: (form: Declaration) => TradeRow;
}

/** What changes a contract: one side declares it, the other answers. */
function answered({ flags, kinds: allowed, holder, checks = () => [], terms = () => ({}) }: Answered): Operation {
  // Shared by declaring and answering. The reference switches by itself from the contract number
  // to the quote number when the form is an answer.
  const own = (form: Declaration) => [...form.allowed(flags, allowed), reference(form), ...checks(form)];
  return {
    checks: (form) => [...common(form), ...own(form)],
    // The terms in common are not checked again here; an answer needs its account and the rules of
    // its own operation.
    confirm: (form) => [...form.account(), ...own(form)],
    params: sending((form, isConfirm) => ({
      ...contractOf(form),
      ...quoteOf(form),
      ...namesOf(form, isConfirm, !holder || textOf(form.input['bsFlag']) === holder),
      ...survives,
      ...terms(form),
    })),
  };
}

const swapped = ({ input }: Declaration): TradeRow => {
  const { trans_in_stkcode, trans_in_stkqty, trans_out_stkcode, trans_out_stkqty } = (input['oriParam'] ??
    {}) as TradeRow;
  return { trans_in_stkcode, trans_in_stkqty, trans_out_stkcode, trans_out_stkqty };
};

/**
 * Held in a constant because the operation below extends its confirm list with a check of the
 * money.
 */
const continued = answered({
  flags: [f.ZHGDQXZ, f.NHGDQXZ],
  kinds: [kinds.XYHGDQXZ, kinds.XYHGDQXZQR, kinds.XYHGDQXZJJ],
  checks: (form) => [
    ...(form.isAnswer ? [pledgeeName(form)] : []),
    form.empty('bprsrcStatus', '请填写【到期续做类型】'),
  ],
  // The status decides on the contract: the value for new gives 0, and anything else, a blank one
  // too, gives 1. That is why the checks demand it.
  terms: ({ input: { bprsrcStatus: status, accountname } }) => ({
    ...{ bprsrc_status: status, accountname },
    contract_type: textOf(status) === bprsrcStatus.new ? NEW_CONTRACT : SURVIVING_CONTRACT,
  }),
});

export const shanghaiRepo: DeclarationBusiness<
  | 'intentionDeclaration'
  | 'transactionDeclaration'
  | 'expiredPurchase'
  | 'expiredContinue'
  | 'earlyStop'
  | 'pledgeChange'
  | 'releasePledge'
> = {
  module: 'Repurchase',
  counterparty: [
    ['trdrivaltrader', '对手交易员代码'],
    ['trdrivalcompany', '对手交易商代码'],
    ['trdrivaltradername', '对手交易商名称'],
  ],
  operations: {
    intentionDeclaration: {
      // There is no confirm list, as an intention is declared and not answered through this
      // operation.
      checks: (form) => [...common(form), ...form.allowed([f.XYZHG, f.XYNHG], [kinds.XYHGYXSB])],
      params: sending(() => ({ contract_type: NEW_CONTRACT }), true),
    },
    transactionDeclaration: {
      checks: (form) => [
        ...common(form),
        ...form.allowed([f.XYZHG, f.XYNHG], [kinds.XYHGCJSB, kinds.XYHGCQSBQR, kinds.XYHGCQSBJJ]),
        pledgeeName(form),
        ...(form.isAnswer ? [quoteNumber(form)] : []),
      ],
      // Whoever accepts the deal pays for it, so the money is checked here and not when the deal
      // is declared.
      confirm: (form) => [...form.account(), pledgeeName(form), quoteNumber(form), payable(form)],
      params: sending((form, isConfirm) => {
        const { trdrivaltrader, trdrivalcompany, trdrivaltradername, accountname, prop_account_name } = form.input;
        // The two names at the end are known to the side that confirms, and go out as empty
        // strings from the side that declares.
        return {
          ...{ ...quoteOf(form), trdrivaltrader, trdrivalcompany, trdrivaltradername, accountname },
          oppo_brp_investor_name: isConfirm ? prop_account_name : '',
          pledgee_name: isConfirm ? accountname : '',
          contract_type: NEW_CONTRACT,
        };
      }, true),
    },
    expiredPurchase: {
      // This operation has no confirm step, so the names are built with false, as for a
      // declaration.
      checks: (form) => [...common(form), ...purchaseChecks(form)],
      params: sending((form) => ({ ...contractOf(form), ...namesOf(form, false), ...survives })),
    },
    expiredContinue: {
      ...continued,
      // The assertion holds because answered returns a confirm function in every case.
      confirm: (form) => [...continued.confirm!(form), payable(form)],
    },
    earlyStop: answered({
      flags: [f.ZHGTQZZ, f.NHGTQZZ],
      kinds: [kinds.XYHGTQZZ, kinds.XYHGTQZZQR, kinds.XYHGTQZZJJ],
      holder: f.NHGTQZZ,
      checks: repayable,
    }),
    pledgeChange: answered({
      flags: [f.ZHGHQ, f.NHGHQ],
      kinds: [kinds.XYHGHQSB, kinds.XYHGHQSBQR, kinds.XYHGHQSBJJ],
      checks(form) {
        // Asked for once, so that the comparison and the message show the same limit. Going over
        // it is marked shouldDoOrder, which makes it a warning and not a refusal.
        const most = form.pledgeable();
        return [
          {
            isError: form.number('instrqty') > most,
            errorMsg: `质押数量超过最大可质押数量${most}张，请确认核实`,
            errorField: 'instrqty',
            shouldDoOrder: true,
          },
        ];
      },
      terms: swapped,
    }),
    releasePledge: answered({
      flags: [f.ZHGJCZY, f.NHGJCZY],
      kinds: [kinds.XYHGJCZY, kinds.XYHGJCZYQR, kinds.XYHGJCZYJJ],
      holder: f.NHGJCZY,
    }),
  },
};

/** A bond that is added to the list of several. Its ratio stands there in per cent. */
export function pledgedBondChecks(form: Declaration): readonly Validator[] {
  const { input, host } = form;
  const [least, most] = host.limits.repoRatio;
  const stkid = host.cache.stock(textOf(input['market']), textOf(input['stkcode']))?.stkid;
  // Bond, ratio and quantity must agree together for a duplicate. The same bond with 20 instead of
  // 10, or at another ratio, may be added again.
  const isSame = (bond: TradeRow) =>
    bond['stkid'] === stkid &&
    feq(numberOf(bond['exchrate']), form.number('ratio')) &&
    feq(numberOf(bond['impawnqty']), form.number('instrqty'));
  // A blank ratio is reported by the check for emptiness alone, because the range check passes
  // over it; one omission thus gives one message. The duplicate is tied to a field of its own and
  // not to an input.
  return [
    ...pledge(form),
    form.empty('ratio', '请填写【折算比例】'),
    {
      isError: !isBlankValue(input['ratio']) && form.outside('ratio', [least, most]),
      errorMsg: `折算比例需在(${least}%，${most}%]范围内`,
      errorField: 'ratio',
    },
    form.empty('matchamt', '请填写【成交金额】'),
    {
      isError: pledgedBonds(input).some(isSame),
      errorMsg: '质押库内已存在相同的证券、折算率、数量信息，系统暂不支持重复质押券入质。',
      errorField: 'pledgedBond',
    },
  ];
}
