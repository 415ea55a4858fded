/*
 * Labelled inputs for scan settings: folder fields built on one common field, and an interval box
 * that lets only digits through.
 */
import { FolderSelect, FormRow, TextField } from '@ob/ui';

export interface FolderFieldProps {
  label: string;
  value: string;
  placeholder: string;
  disabled: boolean;
  onChange(path: string): void;
}

export function FolderField({ label, ...field }: FolderFieldProps) {
  return (
    <FormRow label={label}>
      <FolderSelect {...field} />
    </FormRow>
  );
}

/**
 * The props are spread last, but their type leaves out label and placeholder, so typed callers
 * can't replace those given here.
 */
export const ImportFolder = (props: Omit<FolderFieldProps, 'label' | 'placeholder'>) => (
  <FolderField label="导入文件夹" placeholder="请选择其他程序放入文件的文件夹" {...props} />
);

/** How often a folder is looked at, in milliseconds. */
export function ScanInterval({ value, disabled, onChange }: Omit<FolderFieldProps, 'label' | 'placeholder'>) {
  // The value stays text and may become empty. Every non-digit is dropped at each change, so
  // "1a50" becomes "150" and "2.5" becomes "25".
  return (
    <FormRow label="扫描间隔">
      <TextField
        value={value}
        disabled={disabled}
        onChange={({ target }) => onChange(target.value.replace(/\D/g, ''))}
        suffix="毫秒"
      />
    </FormRow>
  );
}
