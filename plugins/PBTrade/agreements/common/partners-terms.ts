/*
 * Turns the rows of a declaration into one flat record of terms, for repos through repoTerms and
 * for loans through loanTerms. Both take the two sides from the first row, look for the contract
 * that the row refers to among those of the desk, and fall back on that contract or on the desk
 * where the row is blank. Repos also get their bonds brought to one shape and summed, and their
 * settlement is either calculated or taken from the row. Nothing is kept between calls: what the
 * rows don't say comes from the AnswerDesk that is passed in.
 */
import {
  add,
  asset_path_type,
  buildStkid,
  Dict,
  isBlankValue,
  entrustProp as kinds,
  MULTI_PLEDGED_BOND_CODE,
  marketType,
  mul,
  numberOf,
  type RepoCalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type AgreementType, contractSno } from './contracts';
import { isWithOther, settlementOf } from './repo-terms';
import { roads } from './units';

// What somebody else has declared to an account, as it stood when the user clicked it, by the names that forms and rules
// have for it. Rates and ratios are fractions, as quotes and contracts hold them.

export interface AnswerDesk {
  readonly calc: RepoCalc;
  /**
   * Stands in as the first day of a repo whose row has no init_date, and is the earlyStopDate of
   * loans.
   */
  today(): string;
  /**
   * When this gives nothing the terms are still built; only accountname and own stay undefined.
   */
  account(projectid: unknown): TradeRow | undefined;
  /** Those of the user's accounts that run. */
  contracts(): Iterable<TradeRow>;
  stkname(market: string, stkcode: string): string;
  /** What a security is counted in. */
  unitOf(market: string, stkcode: string): string;
  /** Shenzhen's exchange is told numbers that both sides have agreed on. */
  hasNumbers(): boolean;
}

/**
 * Both functions that make terms read the first row without a check, so rows must hold at least
 * one. Only contractOf puts up with an empty list.
 */
export interface Declared {
  readonly type: AgreementType;
  /** Of Shanghai's repos with several bonds there is a row for each. */
  readonly rows: readonly TradeRow[];
  /** What goes into the pledge and out of it, where the firm tells that apart. */
  readonly pledge?: readonly TradeRow[];
}

/** Shanghai counts bonds by tens. */
const HAND = 10;

/**
 * Gives '' rather than undefined when all are blank, so a result can go straight into textOf or a
 * form.
 */
const first = (...values: unknown[]) => values.find((value) => !isBlankValue(value)) ?? '';
/**
 * Starts from 0 so that an empty list has a sum too. What numberOf can't make a number of counts
 * as 0 and doesn't spoil the total.
 */
const sumOf = (values: readonly unknown[]) => add(0, ...values.map((value) => numberOf(value) || 0));

const begins: ReadonlySet<unknown> = new Set([kinds.XYHGYXSB, kinds.XYHGCJSB, kinds.XYHGCSJY]);
/**
 * Either sign is enough for a new contract: the kind of the declaration, or a source that
 * isWithOther accepts. That source is trdsubtype where bprsrc_status is empty.
 */
export const contractKindOf = ({ entrust_prop, bprsrc_status, trdsubtype }: TradeRow): string =>
  begins.has(entrust_prop) || isWithOther({ bprsrcStatus: textOf(bprsrc_status || trdsubtype) })
    ? '新合约'
    : '存续合约';

/** What the counters are called that declarations come through. */
export const counters: Readonly<Record<string, string>> = {
  ...{ [asset_path_type.uf20]: 'UF20', [asset_path_type.uft]: 'UFT', [asset_path_type.ATP]: 'ATP' },
  ...{ [asset_path_type.uf20JG]: 'UF20机构', [asset_path_type.hts]: 'HTS' },
};

/** The contract that it is about. A new one has none. */
export function contractOf({ rows: [row = {}] }: Declared, desk: Pick<AnswerDesk, 'contracts'>): TradeRow {
  // The order matters: the contract's own id goes before the numbers of the order and the report
  // that it came from.
  const number = textOf(first(row['cbpcontract_id'], row['orig_order_id'], row['orig_report_id']));
  // The account has to agree as well as the number, so that an equal number under another account
  // isn't taken. Both numbers that a contract goes by are tried, and as text, so that 12 and '12'
  // are the same.
  const isMeant = (contract: TradeRow) =>
    textOf(contract['projectid']) === textOf(row['projectid']) &&
    [contract['hs_contract_id'], contractSno(contract)].some((one) => textOf(one) === number);
  // Without a number nothing is searched, or a contract whose own number is blank would match. The
  // empty record lets callers read fields of the contract without asking whether there is one.
  return (number && [...desk.contracts()].find(isMeant)) || {};
}

/** Who has declared it to whom. */
function sidesOf(row: TradeRow, account: TradeRow | undefined): TradeRow {
  // The oppo_ fields of the row are the other side's and get the trdrival names here; trader_id,
  // agency_no and bond_investor_id keep theirs. Counters and kinds that have no text come out
  // undefined.
  return {
    ...{ entrustProp: Dict.entrustPropCn[textOf(row['entrust_prop'])], projectid: row['projectid'] },
    ...{ trdrivaltrader: row['oppo_trader_id'], trdrivalcompany: row['oppo_agency'] },
    ...{ trdrivaltradername: row['oppo_agency_name'], trdrivalinvestor: row['oppo_bond_investor_id'] },
    ...{ trdrivalinvestorType: row['oppo_bond_investor_type'], oppo_brp_investor_name: row['oppo_brp_investor_name'] },
    prop_account_name: first(row['prop_account_name'], row['oppo_brp_investor_name']),
    ...{ trader_id: row['trader_id'], agency_no: row['agency_no'], bond_investor_id: row['bond_investor_id'] },
    ...{ accountname: account?.['fundacctfullname'], buybackRemark: row['remark'], exec_id: row['exec_id'] },
    own: account && [account['exfundacct'], account['fundname'], account['projectname']].filter(Boolean).join(' '),
    ...{ cbpconfer_id: row['cbpconfer_id'], pathtype_trans: counters[textOf(row['pathtype'])] },
  };
}

/** What is pledged, a bond a row. */
function bondsOf({ type, rows }: Declared, { calc }: AnswerDesk): readonly TradeRow[] {
  const isShanghai = type === 'sh_repurchase';
  const market = isShanghai ? marketType.sh : marketType.sz;
  return rows.map((row) => {
    const code = textOf(isShanghai ? row['stock_code'] : first(row['stock_code_in'], row['stock_code']));
    // Shanghai's count is turned into single bonds: 5 becomes 50. It has to happen before the face
    // value is calculated below, which takes this quantity. Shenzhen's count is used as it comes.
    const qty = isShanghai ? mul(numberOf(row['impawn_amount']) || 0, HAND) : row['impawn_amount_in'];
    // A Shanghai row has an amount for its own bond; entrust_balance serves only where that is
    // blank.
    const impawnamt = isShanghai ? first(row['impawn_balance'], row['entrust_balance']) : row['entrust_balance'];
    // Without a code stkid stays '' instead of an id made of the market alone. A face value that
    // the row brings goes before a calculated one.
    return {
      ...{ market, stkcode: code, stkid: code && buildStkid(market, code), name: row['stock_name'] },
      ...{ impawnqty: qty, impawnamt, exchrate: row['funder_ratio'], stock_property: row['stock_property_in'] },
      denomination: first(row['asset_net_value'], calc.getDenomination({ market, code, qty })),
    };
  });
}

/**
 * The whole code has to fit: BPB does, BP or BPBX doesn't. It decides whether repoTerms calculates
 * the settlement or reads it from the row.
 */
const lasting = /^BP[BCNT]$/;

/**
 * Terms that hold for the whole repo come from the first row, amounts from all bonds together. The
 * parts spread into the result overlap in some names, and there the later one wins, so their order
 * matters.
 */
export function repoTerms(declared: Declared, desk: AnswerDesk): TradeRow {
  const { rows } = declared;
  const { calc } = desk;
  const [row] = rows as readonly [TradeRow];
  const [contract, bonds, account] = [
    contractOf(declared, desk),
    bondsOf(declared, desk),
    desk.account(row['projectid']),
  ];
  // Stands for all of them where the terms have room for one: market, name and property are this
  // bond's even when several are pledged.
  const [bond] = bonds as readonly [TradeRow];
  const isMultiple = bonds.length > 1;
  const sum = (name: string) => sumOf(bonds.map((one) => one[name]));
  // The price stays the fraction that it came as; only settlementOf gets it in the form's unit.
  // Amount and face value are sums over the bonds, so a repo with three rows has the total of
  // three.
  const [price, matchamt, denomination] = [row['expire_year_rate'], sum('impawnamt'), sum('denomination')];
  const days = first(row['back_term'], row['repo_term']);
  const [from, due] = [textOf(first(row['init_date'], desk.today())), textOf(row['repurchase_date'])];
  // A date that was declared goes before one counted from the first day and the term.
  const date = due || calc.getBuybackMatchdate({ from, days });
  // what begins now or goes on costs its interest from today; of what runs the exchange tells it
  const settlement = lasting.test(textOf(row['entrust_prop']))
    ? settlementOf(calc, { days, date, matchamt, rate: roads.repoRate.toForm(price) })
    : {
        firstSettleDate: textOf(row['first_exchdate']),
        settleDate: textOf(first(row['settle_end_date'], calc.getSettleDate(date))),
        ...{ takeUpDay: row['fund_used_days'], interest: row['profit'], settleAmt: row['settle_balance'] },
      };
  const source = first(row['bprsrc_status'], row['trdsubtype']);
  // The ratio is worked out anew from both sums and not read from the row: 950,000 yuan on a face
  // value of 1,000,000 are 95 percent, which toWire makes 0.95.
  return {
    ...{ ...sidesOf(row, account), market: bond['market'], stkname: bond['name'] },
    ...{ repurchase_contract_type: contractKindOf(row), agreed: desk.hasNumbers() ? row['cbpconfer_id'] : '' },
    stkcode: isMultiple ? MULTI_PLEDGED_BOND_CODE : bond['stkcode'],
    security: isMultiple
      ? `${bonds.length}只质押券`
      : [bond['stkcode'], desk.stkname(textOf(bond['market']), textOf(bond['stkcode']))].filter(Boolean).join(' '),
    ...{ isMultiple, impawn_list: isMultiple ? bonds : [], instrqty: sum('impawnqty') || '', denomination },
    ...{ stock_property: bond['stock_property'], pledgeKind: Dict.stockPropertyCn[textOf(bond['stock_property'])] },
    ...{ price, matchamt, ratio: roads.ratio.toWire(calc.getRatio({ matchamt, denomination })) },
    ...{ ...settlement, buybackDays: textOf(days), buybackMatchdate: date, matchDate: from },
    ...{ cbpconferID: first(row['trade_id'], row['cbpconfer_id']), bprsrcStatus: source },
    ...{ source: Dict.bprsrcStatusCn[textOf(source)], orig_order_id: row['orig_order_id'] },
    ...{ buybackContractSno: contract['contract_sno'], oriMatchsno: contractSno(contract) || row['orig_order_id'] },
    oriMatchdate: first(contract['trddate'], row['orig_entrust_date']),
    oriBuybackDays: first(
      contract['bb_days'],
      calc.getBuybackDays({ from: textOf(row['orig_entrust_date']), to: textOf(row['orig_date_back']) }),
    ),
    ...{ grace_days: textOf(row['grace_days']) || '0', disposal_flag: textOf(row['disposal_flag']) || '0' },
    disposal: Dict.disposalFlagCn[textOf(row['disposal_flag']) || '0'],
    ...swapOf(row, contract, declared.type === 'sh_repurchase'),
  };
}

/** A change of what is pledged: both bonds, one of them, or what they have earned. */
function swapOf(row: TradeRow, contract: TradeRow, isShanghai: boolean): TradeRow {
  // In Shanghai a new bond takes the place of the old one, so the contract's bond is the one that
  // leaves when the row doesn't name it. In Shenzhen no name means that nothing leaves.
  const [come, gone] = [
    textOf(row['stock_code_in']),
    textOf(row['stock_code_out']) || (isShanghai && contract['stkcode']),
  ];
  // The type follows from which codes are there: both give '00', only a new one '01', only an old
  // one '02', neither '03'. An outgoing quantity of 0 counts as not told, and the contract's
  // matchqty is used.
  return {
    ...{ trans_in_stkcode: come, trans_in_stkqty: come && row['impawn_amount_in'], trans_out_stkcode: gone || '' },
    trans_out_stkqty: gone && first(numberOf(row['impawn_amount_out']) || '', contract['matchqty']),
    ...{ trans_out_balance: row['fruits'], fruits: contract['fruits'], oriMatchqty: contract['matchqty'] },
    stock_property_out: row['stock_property_out'],
    changeType: come ? (gone ? '00' : '01') : gone ? '02' : '03',
  };
}

/** What loans settle besides the bonds. Who declares it tells them; what he doesn't tell the user is asked for. */
export const settled = ['underly_short_balance', 'alloc_settl_curr_amt', 'settl_curr_amt'] as const;

/**
 * Unlike repos, loans have hardly anything calculated here: amounts and face value are passed on
 * as declared, and the contract only fills in price, term and first day.
 */
export function loanTerms(declared: Declared, desk: AnswerDesk): TradeRow {
  const [row] = declared.rows as readonly [TradeRow];
  const contract = contractOf(declared, desk);
  const stkcode = textOf(first(row['stkcode'], row['stock_code']));
  const name = first(row['stkname'], row['stock_name'], desk.stkname(marketType.sz, stkcode));
  const price = first(row['expire_year_rate'], contract['orderprice']);
  // Copied under their own names as text, so that a blank one reaches the form as a field still to
  // be filled in.
  const amounts = [...settled, 'back_balance', 'out_balance'].map((field) => [field, textOf(row[field])]);
  // The pledged bonds come from declared.pledge and not from the rows, and are an empty list where
  // the firm doesn't tell them apart.
  return {
    ...{ ...sidesOf(row, desk.account(row['projectid'])), market: marketType.sz, stkcode, stkname: name },
    ...{
      security: `${stkcode} ${textOf(name)}`,
      instrqty: row['entrust_amount'],
      price,
      ...Object.fromEntries(amounts),
    },
    ...{
      buybackMatchdate: textOf(row['date_back']),
      buybackDays: textOf(first(row['back_term'], contract['bb_days'])),
    },
    ...{ matchDate: textOf(first(row['entrust_date'], row['init_date'])), cbpcontract_id: row['cbpcontract_id'] },
    ...{ hs_contract_id: row['cbpcontract_id'], total_ticketprice: row['total_ticketprice'] },
    ...{
      denomination: row['total_ticketprice'],
      trddate: textOf(first(contract['trddate'], row['orig_entrust_date'])),
    },
    ...{ earlyStopDate: desk.today(), impawn_list: declared.pledge ?? [], cbpconferID: row['trade_id'] },
  };
}
