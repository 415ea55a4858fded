/** What the user can do with a function key, by the name under which the key is stored. */
export const shortcutCaptions = {
  cancell_order: '撤单',
  add_order: '追单',
  stop_add_order: '停止追单',
  make_up_to_targetqty: '补足目标',
  clean_stk_hold: '减仓',
  export_to_basket_template: '导出为篮子',
  instr_approval_pass: '审批通过、执行',
  instr_exec: '审批拒绝',
} as const;
export type ShortcutName = keyof typeof shortcutCaptions;

/** The part of a keyboard event that says which keys are down. */
export interface KeyPress {
  readonly key: string;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
  readonly ctrlKey: boolean;
}

const modifiers = new Set(['Alt', 'Shift', 'Control', 'Meta']);

/** The key that is wanted for something, or why it can't be had. A modifier alone is the beginning of something else. */
export function chosenKey(
  press: KeyPress,
  name: string,
  taken: Readonly<Record<string, unknown>>,
): { key?: string; fault?: string } {
  if (modifiers.has(press.key)) return {};
  const modifier = press.altKey ? 'ALT+' : press.shiftKey ? 'SHIFT+' : press.ctrlKey ? 'CTRL+' : '';
  const key = `${modifier}${press.key.toUpperCase()}`;
  if (!/^F([1-9]|1[0-2])$/.test(key)) return { fault: `系统当前不支持此快捷键[${key}],请重新设置` };
  const others = Object.keys(shortcutCaptions).filter((other) => other !== name);
  const isTaken = others.some((other) => String(taken[other]).toUpperCase() === key);
  return isTaken ? { fault: `系统当前快捷键重复[${key}],请重新设置` } : { key };
}
