import { useEffect, useMemo, useState } from 'react';
import { api } from '../../../backend/page/backend';
import { processLog } from '../../../core/common/process-log';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { asset_fundacctstatus } from '../../../core/common/vocabulary/codes';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import type { Choice } from '../../common/form/choices';
import { classes } from '../kit/classes';
import { MultipleCombobox, type MultipleComboboxProps } from './comboboxes';

export interface ProjectAccountSelectProps
  extends Omit<MultipleComboboxProps<Choice>, 'options' | 'value' | 'onSelect' | 'all'> {
  /** The products' ids, separated by commas, or their options. */
  value?: string | readonly Choice[];
  /** Gets the ids, separated by commas. */
  onSelect?(ids: string): void;
  filter?(accounts: readonly TradeRow[]): readonly TradeRow[];
  mulTitle?: string;
  /** All of them are told as "". */
  isAll?: boolean;
}

/** Products and accounts that the user may see, whether he trades them or not. */
export function ProjectAccountSelect(props: ProjectAccountSelectProps) {
  const { value = '', onSelect, filter, mulTitle = '全部账户', isAll = false, className, ...field } = props;
  const [accounts, setAccounts] = useState<readonly TradeRow[]>([]);
  useEffect(() => {
    let isLeft = false;
    void api.callLBMAsync(PB_LBM.ALL_RIGHT_ASSET, { checkright: '0', checkgroup: '0' }).then((answer) => {
      if (answer.errcode) processLog.error('账户组件,查询所有下拉选项:', answer.errmsg);
      if (!isLeft) setAccounts(answer.data.flat());
    });
    return () => {
      isLeft = true;
    };
  }, []);
  const options = useMemo(() => {
    const active = accounts.filter((account) => textOf(account['fundacctstatus']) === asset_fundacctstatus.yes);
    return (filter?.(active) ?? active).map((account): Choice => {
      const [number, name, project] = ['exfundacct', 'fundacctfullname', 'projectname'].map((key) =>
        textOf(account[key]),
      );
      return { value: textOf(account['projectid']), label: `${number} ${name}/${project}` };
    });
  }, [accounts, filter]);
  const ids = typeof value === 'string' ? new Set(value.split(',')) : undefined;
  return (
    <MultipleCombobox
      placeholder="8位资金账户/产品名称"
      {...field}
      className={classes('AssetSelect', className)}
      options={options}
      all={{ value: '-1', label: mulTitle }}
      value={ids ? options.filter((option) => ids.has(String(option.value))) : (value as readonly Choice[])}
      onSelect={(chosen) => {
        const isWhole = isAll && chosen.length === options.length;
        onSelect?.(isWhole ? '' : chosen.map((option) => option.value).join());
      }}
    />
  );
}
