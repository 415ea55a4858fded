import { memo, useEffect, useMemo, useState } from 'react';
import { MsgManager, User } from '../../../backend/page/backend';
import { processLog } from '../../../core/common/process-log';
import { textOf } from '../../../core/common/trade/row';
import { CacheStore } from '../../../renderer/page/market';
import {
  type AccountChoice,
  type AccountWishes,
  accountChoices,
  type PickedAccount,
  withAccountTags,
} from '../../common/form/account-choices';
import { classes } from '../kit/classes';
import { MultipleCombobox, type MultipleComboboxProps, SingleCombobox, type SingleComboboxProps } from './comboboxes';

type Given = 'options' | 'value' | 'onSelect' | 'all';

export interface AssetCommonProps
  extends Omit<AccountWishes, 'tradable'>,
    Omit<SingleComboboxProps<AccountChoice>, Given>,
    Omit<MultipleComboboxProps<AccountChoice>, Given | keyof SingleComboboxProps<AccountChoice>> {
  /** Shown as they are, instead of all accounts. */
  options?: readonly AccountChoice[];
  /** Only products that the user may trade. */
  trade?: boolean;
  /** Gets the options whenever there are more or fewer of them. */
  onInit?(options: readonly AccountChoice[]): void;
  canShowTags?: boolean;
  /** Stands for all accounts, where several may be chosen. */
  mulTitle?: string;
}

export type AssetSelectProps = AssetCommonProps &
  (
    | ({ isMulti?: false } & Partial<Pick<SingleComboboxProps<AccountChoice>, 'value' | 'onSelect'>>)
    | ({ isMulti: true } & Partial<Pick<MultipleComboboxProps<AccountChoice>, 'value' | 'onSelect'>>)
  );

/** One or several of the user's trading accounts. */
export const AssetSelect = memo(function AssetSelect(props: AssetSelectProps) {
  const { isMulti: _, value: __, onSelect: ___, mulTitle = '全部账户', options, trade, onInit, ...others } = props;
  const { canShowTags = true, onFilter, sortByKey, extraOptionFields, className, onFocus, ...field } = others;
  const [accounts, setAccounts] = useState(readAccounts);
  useEffect(() => {
    let isLeft = false;
    void CacheStore.getdebounceFreeze().then(() => isLeft || setAccounts(readAccounts()));
    // one that is given back can be ordered for at once, and one that is taken away isn't shown any longer
    const following = MsgManager.on(MsgManager.event.cacheAssetsUpdate, () => setAccounts([...readAccounts()]));
    return () => {
      isLeft = true;
      following.dispose();
    };
  }, []);
  const wishes = [onFilter, sortByKey?.join(), extraOptionFields?.join()];
  // biome-ignore lint/correctness/useExhaustiveDependencies: lists of names are the same when they hold the same
  const choices = useMemo(() => {
    const tradable = trade ? User.PB_CANTRADEPID : undefined;
    const shown = options ?? accountChoices(accounts, { tradable, onFilter, sortByKey, extraOptionFields });
    return canShowTags ? withAccountTags(shown, accounts) : shown;
  }, [accounts, options, canShowTags, trade, ...wishes]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: told when the number changes
  useEffect(() => {
    if (choices.length) onInit?.(choices);
    const first = choices.slice(0, 20).map((option) => option['projectid'] ?? option.value);
    processLog.info(`[AssetSelect.renderOptions][账户下拉框] 共${choices.length}项, 前20项为`, first);
  }, [choices.length]);

  const shared = {
    placeholder: '8位资金账户/产品名称',
    ...field,
    className: classes('AssetSelect', className),
    options: choices,
    onFocus: (event: React.FocusEvent<HTMLInputElement>) => {
      setAccounts(readAccounts());
      onFocus?.(event);
    },
  };
  const all = useMemo(() => ({ value: '-1', label: mulTitle }), [mulTitle]);
  if (props.isMulti) {
    const { value = [], onSelect = () => {} } = props;
    return <MultipleCombobox {...{ ...shared, value, onSelect, all }} />;
  }
  const { onSelect = () => {} } = props;
  // ids arrive as numbers or as texts of them: an account that isn't shown as chosen would be ordered for unseen
  const chosen = choices.find((option) => textOf(option.value) === textOf(props.value));
  // nor is one shown whose right was taken away meanwhile
  const invalid = field.invalid || (!chosen && !field.readOnly && textOf(props.value) !== '');
  return <SingleCombobox {...{ ...shared, invalid, value: chosen ? chosen.value : props.value, onSelect }} />;
});

function readAccounts(): readonly PickedAccount[] {
  return CacheStore.getAllAsset();
}
