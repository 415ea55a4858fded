import { useMemo } from 'react';
import { textOf } from '../../../core/common/trade/row';
import { CacheStore } from '../../../renderer/page/market';
import type { PickedAccount } from '../../common/form/account-choices';
import type { AccountSelection } from '../../common/form/account-selection';
import { Select } from '../kit/select';
import { AssetSelect } from './asset-select';
import { MultipleCombobox } from './comboboxes';

const modes = [
  { value: '0', label: '资金账户' },
  { value: '1', label: '客户编号' },
] as const;
const all = { value: '-1', label: '全部客户' };

export interface AccountSelectionFieldProps {
  id?: string;
  name?: string;
  'aria-label'?: string;
  value: AccountSelection;
  onChange(value: AccountSelection): void;
  invalid?: boolean;
  disabled?: boolean;
  readOnly?: boolean;
  /** Which accounts there are to choose from, and with them which customers. */
  onFilter?: (account: PickedAccount) => boolean;
}

/** Accounts one by one, or all of some customers. What was chosen in one way waits while the other one is in use. */
export function AccountSelectionField({ value, onChange, ...field }: AccountSelectionFieldProps) {
  const { accountMode, projectids, custids } = value;
  const { disabled, readOnly } = field;
  return (
    <span className="tm-selection">
      <Select
        aria-label="账户选择方式"
        options={modes}
        value={String(accountMode)}
        onChange={(mode) => onChange({ ...value, accountMode: mode === '1' ? 1 : 0 })}
        {...{ disabled, readOnly }}
      />
      {accountMode ? (
        <Customers {...field} value={custids} onChange={(chosen) => onChange({ ...value, custids: chosen })} />
      ) : (
        <AssetSelect
          {...field}
          isMulti
          value={projectids.map((projectid) => ({ value: projectid, label: '' }))}
          onSelect={(chosen) => onChange({ ...value, projectids: chosen.map((option) => Number(option.value)) })}
        />
      )}
    </span>
  );
}

interface CustomersProps extends Omit<AccountSelectionFieldProps, 'value' | 'onChange'> {
  value: readonly string[];
  onChange(custids: readonly string[]): void;
}

function Customers({ value, onChange, onFilter, ...field }: CustomersProps) {
  const options = useMemo(() => {
    const accounts: readonly PickedAccount[] = CacheStore.getAllAsset();
    const numbers = new Set(accounts.filter((one) => onFilter?.(one) ?? true).map(({ custid }) => textOf(custid)));
    return [...numbers].filter(Boolean).map((custid) => ({ value: custid, label: custid }));
  }, [onFilter]);
  return (
    <MultipleCombobox
      {...{ ...field, options, all, placeholder: '客户编号' }}
      value={value.map((custid) => ({ value: custid, label: custid }))}
      onSelect={(chosen) => onChange(chosen.map((option) => option.value))}
    />
  );
}
