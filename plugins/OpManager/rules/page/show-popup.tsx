import { Popup } from '@ob/ui';
import { type ReactNode, useState } from 'react';

type Change<T> = (changes: Partial<T>) => void;

interface EditorOptions<T> {
  readonly title: string;
  readonly value: T;
  draw(value: T, change: Change<T>): ReactNode;
  /** Why it can't be taken, or ''. The popup stays open then. Nothing: it stays open without a word. */
  take(value: T): string | undefined | Promise<string | undefined>;
}

/** Edits one thing beside the page, and says below it what is wrong. */
export function showPopup<T extends object>({ title, value: given, draw, take }: EditorOptions<T>): Promise<void> {
  let value = given;
  let tell = (_tips: string) => {};
  let isTaking = false;
  return new Promise((resolve) => {
    Popup.show({
      ...{ title, className: 'Standard OpManagerPopup', buttons: ['确定', '取消'], force: true },
      content: (
        <Editor
          given={given}
          draw={draw}
          hear={(now, tips) => {
            value = now;
            tell = tips;
          }}
        />
      ),
      async onBtnClick(press) {
        if (press === 1) return true;
        isTaking = true;
        try {
          const fault = await take(value);
          tell(fault ?? '');
          return fault === '';
        } finally {
          isTaking = false;
        }
      },
      // who leaves while it is on its way would take it for given up
      popupClosing: () => isTaking,
      popupWillClose: resolve,
    });
  });
}

interface EditorProps<T> extends Pick<EditorOptions<T>, 'draw'> {
  given: T;
  hear(value: T, tell: (tips: string) => void): void;
}

function Editor<T extends object>({ given, draw, hear }: EditorProps<T>) {
  const [value, setValue] = useState(given);
  const [tips, setTips] = useState('');
  hear(value, setTips);
  return (
    <div className="risk-editor">
      {draw(value, (changes) => {
        setTips('');
        setValue((now) => ({ ...now, ...changes }));
      })}
      <p className="tips" role="alert">
        {tips}
      </p>
    </div>
  );
}
