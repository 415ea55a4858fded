import { additionsOfForm, type sendChange } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Button, Icon, Loader, Popup, type PopupContentProps, toast } from '@ob/ui';
import { type ComponentType, type ReactNode, useCallback, useEffect, useEffectEvent, useState } from 'react';
import type { Asked, Changed } from './requests';

// The dialogs of pages that are written for one thing: 确定 and 取消, Enter presses neither. What is refused leaves the dialog open
// with all that was filled in.

export interface AdminDialogProps {
  /** The dialog hears of its buttons, 0 and 1. It closes when the answer is true. */
  setBtnClickFn(handler: (button: number) => boolean | Promise<boolean>): void;
  /** Reads the page's list again: something was saved. `added`: the code of a new record. */
  doAction(added?: string): Promise<void>;
  /** 确定 is dead while there is nothing that could be saved. */
  setOkBtnDisabled(isDisabled: boolean): void;
}

export interface OpenedDialog<P> {
  readonly title: string;
  readonly Dialog: ComponentType<P & AdminDialogProps>;
  readonly props: P;
  readonly doAction: AdminDialogProps['doAction'];
  readonly width?: number;
}

export function openAdminDialog<P extends object>({
  title,
  Dialog,
  props,
  doAction,
  width = 600,
}: OpenedDialog<P>): void {
  let handler: ((button: number) => boolean | Promise<boolean>) | undefined;
  let isSaving = false;
  const given = {
    ...{ ...props, doAction },
    setBtnClickFn(next: NonNullable<typeof handler>) {
      handler = next;
    },
  };
  Popup.show({
    title,
    className: 'Standard flush admin-dialog',
    style: { width },
    buttons: ['确定', '取消'],
    disableEnter: true,
    content: <DialogContent {...{ Dialog, given }} />,
    async onBtnClick(button) {
      if (!handler || button === 1) return true;
      isSaving = true;
      try {
        return await handler(0);
      } finally {
        isSaving = false;
      }
    },
    // who leaves while it is on its way would take it for given up
    popupClosing: () => isSaving,
  });
}

interface ContentProps<P> {
  Dialog: ComponentType<P & AdminDialogProps>;
  given: P & Omit<AdminDialogProps, 'setOkBtnDisabled'>;
  /** The popup gives it. */
  setOkBtnDisabled?: PopupContentProps['setOkBtnDisabled'];
}

const DialogContent = <P extends object>({ Dialog, given, setOkBtnDisabled }: ContentProps<P>) => (
  <Dialog {...given} setOkBtnDisabled={setOkBtnDisabled!} />
);

/** What 确定 does. It answers why nothing was saved, or '' when all is done. `add`: the way out for what isn't there yet. */
export function useSaving(
  { setBtnClickFn, setOkBtnDisabled }: AdminDialogProps,
  isReady: boolean,
  save: (add: typeof sendChange) => Promise<string | undefined>,
): string {
  const [fault, setFault] = useState('');
  const [add] = useState(additionsOfForm);
  const press = useEffectEvent(async (button: number) => {
    if (button !== 0) return true;
    setFault('');
    const refusal = await save(add);
    setFault(refusal ?? '');
    return refusal === '';
  });
  useEffect(() => setBtnClickFn((button) => press(button)), [setBtnClickFn]);
  useEffect(() => setOkBtnDisabled(!isReady), [isReady, setOkBtnDisabled]);
  return fault;
}

/** Saves, says what the firm says of it, and has the page show it. Answers why it wasn't done. */
export async function saved(request: Promise<Changed>, doAction: () => Promise<void>): Promise<string> {
  const { refusal, errmsg } = await request;
  if (refusal) return refusal;
  toast({ type: 'success', content: errmsg });
  await doAction();
  return '';
}

export interface Reading {
  readonly rows: readonly TradeRow[] | undefined;
  /** Instead of what would be shown, as long as it isn't there. */
  readonly waiting: ReactNode;
  again(): void;
  /**
   * '' while the firm still has what was read, in these fields. Otherwise a colleague was quicker: what is saved whole would undo
   * that. What he has done is shown then.
   */
  stands(names: readonly string[]): Promise<string>;
}

/** Whoever saves something whole would undo what a colleague has done since. */
export const CHANGED_MEANWHILE = '内容在打开之后已被修改，本次未保存；已显示最新内容，请核对后重新设置';

const told = (rows: readonly TradeRow[], names: readonly string[]) =>
  JSON.stringify(rows.map((row) => names.map((name) => textOf(row[name]))));

/** What a dialog needs to know before it can save anything. */
export function useReading(ask: () => Promise<Asked>): Reading {
  const [answer, setAnswer] = useState<Asked>();
  const [attempt, setAttempt] = useState(0);
  const begin = useEffectEvent(ask);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once more
  useEffect(() => {
    let isLeft = false;
    void begin().then((next) => isLeft || setAnswer(next));
    return () => {
      isLeft = true;
    };
  }, [attempt]);
  const again = useCallback(() => {
    setAnswer(undefined);
    setAttempt((count) => count + 1);
  }, []);
  async function stands(names: readonly string[]): Promise<string> {
    const now = await ask();
    if (now.fault) return `${now.fault}，未保存`;
    if (answer && told(now.rows, names) === told(answer.rows, names)) return '';
    again();
    return CHANGED_MEANWHILE;
  }
  if (!answer) return { rows: undefined, waiting: <Loader tip="加载中..." />, again, stands };
  if (!answer.fault) return { rows: answer.rows, waiting: undefined, again, stands };
  const waiting = (
    <p className="admin-dialog-fault" role="alert">
      {answer.fault}，暂不能设置
      <Button size="s" onClick={again}>
        重试
      </Button>
    </p>
  );
  return { rows: undefined, waiting, again, stands };
}

/** What the dialog is about. */
export const Explained = ({ children }: { children: ReactNode }) => (
  <p className="admin-explained">
    <Icon name="info" />
    <span>{children}</span>
  </p>
);

export const Fault = ({ children }: { children: ReactNode }) => (
  <p className="form-box-fault" role="alert">
    {children}
  </p>
);
