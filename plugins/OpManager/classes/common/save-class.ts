import { riskAction, riskBusiness, type TradeRow } from '@ob/trade';
import type { ClassRow, OpAnswer, RiskBaseStore } from '../../common/risk-base-store';
import type { ClassEditor } from './class-editor';

export interface SaveHost {
  riskInfoQryApi(request: TradeRow): Promise<OpAnswer>;
  readonly store: Pick<RiskBaseStore, 'getStockClassify' | 'removeStockClassify'>;
  ask(message: string): Promise<boolean>;
}

const change = (action_type: number, risk_stkctrlclass_upd: TradeRow): TradeRow => ({
  ...{ busi_type: riskBusiness.classes, action_type, risk_stkctrlclass_upd },
});

/** Whether it was saved. If not, its form says why and stays as it is. */
export async function saveClass(editor: ClassEditor, { riskInfoQryApi, store, ask }: SaveHost): Promise<boolean> {
  if (!(await editor.validate())) return false;
  try {
    // by a colleague, or by the user himself when nobody had told him that it was saved
    const question = '分类已变化，继续保存将覆盖现有内容，是否继续？';
    if ((await editor.isChangedElsewhere()) && !(await ask(question))) return false;
  } catch (error) {
    editor.tell(`未保存：${(error as Error).message}`, true);
    return false;
  }
  const action = editor.rowData ? riskAction.Update : riskAction.Add;
  const { errcode, errmsg } = await riskInfoQryApi(change(action, editor.getFormData()));
  // also when nobody knows whether it was saved: a second try then finds the name taken
  await store.getStockClassify(true).catch(() => {});
  if (errcode) editor.tell(errmsg, true);
  return !errcode;
}

/** Why it can't be deleted, or ''. */
export async function deleteClass(
  { class_sno }: ClassRow,
  { riskInfoQryApi, store }: Pick<SaveHost, 'riskInfoQryApi' | 'store'>,
): Promise<string> {
  const { errcode, errmsg } = await riskInfoQryApi(change(riskAction.Delete, { class_sno: Number(class_sno) }));
  if (!errcode) store.removeStockClassify(class_sno);
  return errmsg;
}
