/*
 * Draws the form that changes a password for a chosen account and kind. What is chosen or typed
 * goes straight into one change object, kept as long as the panel lives, and `observer` draws the
 * panel again when that object changes. The panel itself holds no rules: the tip, the running
 * state and the success all come from there.
 */
import { Button, FormRow, RadioGroup, Select, TextField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { passwordKinds } from '../common/password-change';
import { onEnter } from './bank-transfer-panel';
import { createPasswordChange } from './money-host';
import { Tip } from './tip';
import './money.css';

/**
 * `name` is the key into `change.typed` and also what `change.type` is told. The row of `again`
 * carries the button and the Enter key too, so that name can't change alone.
 */
const fields = [
  { name: 'old', label: '原密码' },
  { name: 'next', label: '新密码' },
  { name: 'again', label: '确认新密码' },
] as const;

export const PasswordPanel = observer(function PasswordPanel({ isShown = true }: { isShown?: boolean }) {
  // The function is handed over uncalled: React runs it for the first render and keeps the result,
  // where a call here would build another object at each render.
  const [change] = useState(createPasswordChange);
  useEffect(() => {
    // Hidden, it opens nothing and so has nothing to leave. When `isShown` turns false, React runs
    // the cleanup of the shown time, so each `open` gets its `leave`.
    if (!isShown) return;
    change.open();
    return () => change.leave();
  }, [change, isShown]);
  return (
    <section className="money-panel setting-rows" aria-label="密码修改">
      <FormRow label="产品账户">
        <Select
          placeholder="请选择产品账户"
          options={change.options}
          value={change.projectid}
          onChange={(projectid) => change.choose({ projectid })}
        />
      </FormRow>
      <FormRow label="密码类型" group>
        <RadioGroup
          joined
          label="密码类型"
          options={passwordKinds}
          value={change.kind}
          onChange={(kind) => change.choose({ kind })}
        />
      </FormRow>
      {fields.map(({ name, label }) => (
        <FormRow key={name} label={label}>
          <TextField
            type="password"
            inputMode="numeric"
            placeholder={name === 'old' ? '' : '6至8位数字'}
            value={change.typed[name]}
            onChange={({ target }) => change.type(name, target.value)}
            onKeyDown={name === 'again' ? onEnter(() => change.change()) : undefined}
          />
          {name === 'again' && (
            <Button kind="main" busy={change.isRunning} onClick={() => change.change()}>
              {change.isRunning ? '修改中' : '修改'}
            </Button>
          )}
        </FormRow>
      ))}
      <Tip text={change.tip} isSuccess={change.isSuccess} />
    </section>
  );
});
