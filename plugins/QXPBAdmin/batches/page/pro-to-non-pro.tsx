import type { MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, SYS_PARAMS, type TradeRow, textOf } from '@ob/trade';
import { Button, FormRow, Select, ShowMessageBox, Veil } from '@ob/ui';
import { useEffect, useState } from 'react';
import { questionFault } from '../../forms/common/universal-query';
import { dictionaries, formDefinitionApi, PBACacheStore } from '../../page/admin-host';
import { change } from '../../page/requests';
import { useUnsaved } from '../../page/use-unsaved';
import './batches.css';

const ROLES = '@role';

/** Which role a professional user gets when he is one no more. */
export default function ProToNonPro({ isShown }: MenuPageProps) {
  const [record, setRecord] = useState<TradeRow>({});
  const [role, setRole] = useState('');
  const [isLoading, setLoading] = useState(true);
  const [fault, setFault] = useState('');
  const stored = textOf(record['paramvalue']);
  const options = dictionaries
    .getSelectOptions(ROLES)
    .toSorted((one, other) => Number(one.value) - Number(other.value));
  const chosen = options.some(({ value }) => value === role) ? role : '';

  async function load(): Promise<void> {
    setLoading(true);
    const whole = { tryUpOneDataset: false, keepDatasetWithEmpty: true, isQuery: true };
    const [answer] = await Promise.all([
      formDefinitionApi.callLBMAsync(ADMIN_PAGE_LBM.SYS_PARAM_QUERY, {}, whole),
      PBACacheStore.getCacheConfigData([ROLES]),
    ]);
    setLoading(false);
    setFault(questionFault(answer));
    if (answer.errcode) return;
    const [, params = []] = answer.data as TradeRow[][];
    const found = params.find(({ paramid }) => textOf(paramid) === String(SYS_PARAMS.USER_ROLE)) ?? {};
    setRecord(found);
    setRole(textOf(found['paramvalue']));
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void load(), []);
  useUnsaved({
    isShown,
    title: '询问',
    message: '专业转非专业角色已修改，暂未保存，是否离开？',
    isChanged: () => chosen !== '' && chosen !== stored,
    discard: () => setRole(stored),
  });

  async function save(): Promise<void> {
    setLoading(true);
    const { paramid, orgid } = record;
    const params = { paramid, orgid, paramvalue: chosen, dictitem: stored, action: 'U' };
    const { refusal, errmsg } = await change(ADMIN_PAGE_LBM.SYS_PARAM_MODIFY, params);
    ShowMessageBox('提示', refusal || errmsg);
    // the firm has it, also when it can't be asked again
    if (!refusal) setRecord({ ...record, paramvalue: chosen });
    await load();
  }

  return (
    <Veil
      loading={isLoading}
      className="universal-page"
      stale={
        fault && (
          <>
            专业转非专业角色加载失败：{fault}
            <Button size="s" onClick={() => void load()}>
              重试
            </Button>
          </>
        )
      }
    >
      <div className="pro-to-non-pro">
        <FormRow label="专业转非专业角色：">
          <Select value={chosen} options={options} onChange={setRole} placeholder="请选择角色" />
        </FormRow>
        <Button kind="main" disabled={isLoading || !chosen || !textOf(record['paramid'])} onClick={() => void save()}>
          保存
        </Button>
      </div>
    </Veil>
  );
}
