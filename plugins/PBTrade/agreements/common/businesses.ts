import { type LbmAnswer, numberOf, PB_MENU, type TradeRow, textOf } from '@ob/trade';
import type { BondRules } from '../../order-entry/common/declared-order';
import { repoRateWarning } from '../../workflow/common/repo-rate-warning';
import type { AgreementType } from './contracts';
import { lendingOperations } from './lending-operations';
import type { ContractOperation, OperationName } from './operation';
import type { InquiryRules } from './operation-form';
import { repoOperations } from './repo-operations';
import { roads } from './units';

// The three businesses of agreed repos and loans: one description says what differs between them.

export interface OperationRules {
  readonly validate: Readonly<Record<OperationName, InquiryRules['validate']>>;
  readonly order: Readonly<Record<OperationName, (input: TradeRow) => Promise<readonly LbmAnswer[]>>>;
}

export interface AgreementBusiness {
  readonly type: AgreementType;
  readonly name: string;
  readonly menuid: number;
  rules(bond: BondRules): OperationRules;
  /** What can be done with contracts that run. */
  readonly operations: readonly ContractOperation[];
  /** Fields that somebody from the address book fills in, with what the book calls them. */
  readonly partner: Readonly<Record<string, string>>;
  /** Of the popup that does it. */
  readonly buttons: readonly [confirm: string, close: string];
  /** What is asked before something unusual goes out. '' for nothing. */
  warning?(input: TradeRow, bondOf: (market: string, stkcode: string) => TradeRow | undefined): string;
}

/** Of one operation. */
export const inquiryRules = ({ validate, order }: OperationRules, name: OperationName): InquiryRules => ({
  validate: (input, option) => validate[name](input, option),
  order: (input) => order[name](input),
});

const partner = {
  ...{ trdrivaltrader: 'trader_id', trdrivalcompany: 'agency_no' },
  ...{ trdrivaltradername: 'partyName', trdrivalinvestor: 'investor_id' },
};

const repo = {
  partner,
  buttons: ['确认', '关闭'],
  warning(input, bondOf) {
    const { market, stkcode, bsFlag: bsflag, price, matchamt, instrqty, trans_in_stkcode, trans_in_stkqty } = input;
    // of a pledge that changes only what comes in is new: what goes says nothing of the ratio
    const [code, qty] = 'trans_in_stkcode' in input ? [trans_in_stkcode, trans_in_stkqty] : [stkcode, instrqty];
    const rate = numberOf(roads.repoRate.toForm(price)) || 0;
    const bond = bondOf(textOf(market), textOf(code));
    return repoRateWarning({ market, bsflag, matchamt, instrqty: qty }, rate, bond);
  },
} satisfies Partial<AgreementBusiness>;

export const agreementBusinesses: Readonly<Record<AgreementType, AgreementBusiness>> = {
  sh_repurchase: {
    ...{ ...repo, type: 'sh_repurchase', name: '上海协议回购', menuid: PB_MENU.BOND_SH_REPURCHASE },
    ...{ rules: ({ SHRepurchase }) => SHRepurchase, operations: repoOperations('sh') },
  },
  sz_repurchase: {
    ...{ ...repo, type: 'sz_repurchase', name: '深圳协议回购', menuid: PB_MENU.BOND_SZ_REPURCHASE },
    ...{ rules: ({ SZRepurchaseNew }) => SZRepurchaseNew, operations: repoOperations('sz') },
  },
  sz_bond_lending: {
    ...{ type: 'sz_bond_lending', name: '深圳债券借贷', menuid: PB_MENU.BOND_SZ_LENDING },
    ...{ rules: ({ SZBondLending }) => SZBondLending, operations: lendingOperations },
    ...{ partner, buttons: ['提交委托', '取消'] },
  },
};
