/*
 * Draws the login form and keeps the keyboard focus where the user has to go on. What is typed or
 * ticked goes straight to the login object, except the password, which stays in its input element.
 * Mounting the form starts the whole login machinery through parts.start, and after that, after
 * each attempt and whenever the form is unlocked again, goOn picks the field to focus.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useRef } from 'react';
import { Button, Checkbox, SuggestField, TextField, Tooltip } from '../../../ui/page/kit';
import type { LoginParts } from './create-login';

const agreements = [
  { name: '交易服务协议', setting: 'NOVRA_SERVICE_AGREEMENT_URL' },
  { name: '隐私政策', setting: 'NOVRA_PRIVACY_POLICY_URL' },
];

export const LoginForm = observer(({ parts }: { parts: LoginParts }) => {
  const { login, context } = parts;
  const form = useRef<HTMLFormElement>(null);
  const password = useRef<HTMLInputElement>(null);
  // Holds after success too, so nothing can be changed while the window is still there.
  const isLocked = login.isBusy || login.isDone;
  const isAsked = login.question !== undefined;

  // where the user goes on: at first, and after a refusal
  const goOn = useEffectEvent(() => {
    // The selector 'body *' matches anything inside the body but not the body itself, which is the
    // active element when nothing has the focus. So only a focus on some other control, say in a
    // dialog, keeps the form from taking it.
    const isElsewhere = document.activeElement?.closest('body *') && !form.current?.contains(document.activeElement);
    if (login.isBusy || login.isDone || isElsewhere) return;
    // whatever else the login needs is there
    const lacksConsent = login.account && password.current?.value && !login.consent;
    // With account and password filled in, the consent box is the one thing left.
    if (lacksConsent) return document.getElementById('consent')?.focus();
    // An account that is already known, for instance a remembered one, leads on to the password;
    // otherwise the account comes first. Its text is selected, so typing replaces it.
    const field = login.account ? password.current : document.querySelector<HTMLInputElement>('#account');
    field?.focus();
    field?.select();
  });
  useEffect(() => {
    // Waits for the render that enables the fields again, as a disabled input can't take the
    // focus. An open question holds it back until it is closed.
    if (!isLocked && !isAsked) goOn();
  }, [isLocked, isAsked]);
  useEffect(() => {
    // The password field has no value prop, so the login is given the element itself. This must
    // come before start, which may set a login going.
    if (password.current) login.passwordField = password.current;
    void parts.start().then(goOn);
  }, [parts, login]);

  return (
    <form
      ref={form}
      onSubmit={(event) => {
        event.preventDefault();
        void login.login().then(goOn);
      }}
    >
      <SuggestField
        id="account"
        aria-label="账户"
        placeholder="账户"
        maxLength={32}
        disabled={isLocked}
        value={login.account}
        suggestions={login.accounts.map((account) => ({ value: account, label: account }))}
        onChange={login.setAccount}
      />
      <TextField
        ref={password}
        type="password"
        aria-label="密码"
        placeholder="密码"
        maxLength={64}
        disabled={isLocked}
        onChange={login.clearError}
      />
      <div className="line">
        <Checkbox checked={login.remember} disabled={isLocked} onChange={login.setRemember}>
          记住账号
        </Checkbox>
        <span className="gap" />
        <Tooltip text="更新重启后自动完成登录">
          <Checkbox checked={login.autoLogin} disabled={isLocked} onChange={login.setAutoLogin}>
            自动登录
          </Checkbox>
        </Tooltip>
      </div>
      <Button type="submit" kind="main" size="l" busy={login.isBusy} disabled={login.isDone}>
        {login.isDone ? '登录成功' : login.isBusy ? '登录中' : '登录'}
      </Button>
      <div className="line small">
        <Checkbox id="consent" checked={login.consent} disabled={isLocked} onChange={login.setConsent}>
          已阅读并同意
        </Checkbox>
        {agreements.map(({ name, setting }, index) => {
          // Without an address in the environment the agreement's name is shown as plain text
          // instead of a link.
          const address = context.env[setting];
          return (
            <span key={name} className="agreement">
              {index > 0 && '、'}
              {address ? (
                <Button kind="link" onClick={() => context.shell.openExternal(address)}>
                  {name}
                </Button>
              ) : (
                name
              )}
            </span>
          );
        })}
      </div>
    </form>
  );
});
