import { isSHRepurchaseAgreement, isSZRepurchaseAgreement, PB_LBM, type TradeRow } from '@ob/trade';
import { askPledge, openInForm, toast } from '@ob/ui';
import { ask } from '../../data/page/trade-data';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import type { AgreementType } from '../common/contracts';
import { fillIn, formOfContract, formOfInstruction, type PledgeSource } from '../common/taken-terms';
import { agreementDesk } from './agreement-desk';
import { mayCopyInto } from './copy-question';

// Lists elsewhere on the page fill in the form that declares first.

/** Opens a form of the tab that is on show. */
export type OpenForm = (index: number) => DeclaredOrder;
const shown = new Map<AgreementType, OpenForm>();

/** While its tab is on show. Answers how to end it. */
export function offerForms(type: AgreementType, open: OpenForm): () => void {
  shown.set(type, open);
  return () => void (shown.get(type) === open && shown.delete(type));
}

async function toldBy(asked: ReturnType<typeof askPledge>): Promise<readonly TradeRow[]> {
  const { errcode, errmsg, data } = await asked;
  if (errcode) throw new Error(errmsg);
  return data;
}
const source: PledgeSource = {
  ofContract: (contract) => toldBy(askPledge(contract)),
  ofInstruction: ({ instrsno }) => toldBy(ask(PB_LBM.QUERY_PLEDGED_BOND, { instrsno })),
};

let latest = 0;

/** The latest one that was asked for counts. What isn't known leaves the form as it is. */
async function fill(type: AgreementType, reading: Promise<TradeRow>): Promise<void> {
  const own = ++latest;
  try {
    const values = await reading;
    const order = own === latest && shown.get(type)?.(0);
    if (!order) return;
    fillIn(order, values);
    order.form.focus('price');
  } catch (fault) {
    toast({ type: 'error', content: `质押券读取失败，未带入表单：${(fault as Error).message}` });
  }
}

export const goToTradeOrder = (type: AgreementType, contract: TradeRow): Promise<void> =>
  fill(type, formOfContract(type, contract, agreementDesk, source));

/** The forms that declare first. */
const forms = { sh_repurchase: '成交申报', sz_repurchase: '初始交易' } as const;

/** Whether the form of its business takes it, if the user wants that. Elsewhere a double click means something else. */
export function takeInstruction(instr: TradeRow, isMoved?: boolean): boolean {
  const type = isSHRepurchaseAgreement(instr)
    ? 'sh_repurchase'
    : isSZRepurchaseAgreement(instr)
      ? 'sz_repurchase'
      : undefined;
  if (!type || !shown.has(type)) return false;
  const open = openInForm(async (meant) => {
    if (await mayCopyInto(forms[type])) await fill(type, formOfInstruction(meant, agreementDesk, source));
  });
  open(instr, false, isMoved);
  return true;
}
