import { type FormEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { api } from '../../../backend/page/backend';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { useActions } from '../../../core/page/use-actions';
import { type PasswordHandle, PasswordInput } from '../../../ui/page/fields';
import { Button } from '../../../ui/page/kit/button';
import { DialogFrame } from '../../../ui/page/kit/dialog-frame';
import { changedByItself } from '../../../ui/page/kit/dialog-keys';
import { Icon } from '../../../ui/page/kit/icons';
import { useServices } from './services';
import './lock-screen.css';

/**
 * While the user has locked the window it shows nothing of his trade and hears nothing that is meant for it, whatever
 * opens meanwhile. What runs goes on.
 */
export function LockScreen() {
  const { loginInfo, wayOut } = useServices().host;
  // also when the session ends meanwhile: what it has shown is still there
  const [isLocked, setLocked] = useState(false);
  const mayLeave = useEffectEvent(() => !isLocked);
  useActions(({ type }) => {
    if (type === Events.LockTrade && loginInfo.getTradeLoginId()) loginInfo.lockTrade();
  });
  useEffect(() => {
    const listening = [
      loginInfo.onTradeLock(() => setLocked(true)),
      loginInfo.onTradeUnlock(() => setLocked(false)),
      // the first of all: what the others ask can't be seen, and automatic orders would end with the terminal
      wayOut.guard(() => mayLeave()),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [loginInfo, wayOut]);
  return isLocked && createPortal(<Lock />, document.body);
}

function Lock() {
  const { host, user } = useServices();
  const dialog = useRef<HTMLDialogElement>(null);
  const password = useRef<PasswordHandle>(null);
  const [fault, setFault] = useState('');
  const [isAsking, setAsking] = useState(false);
  useLayoutEffect(() => keepOut(dialog.current!), []);

  async function unlock(event: FormEvent): Promise<void> {
    event.preventDefault();
    const typed = password.current!;
    if (isAsking) return;
    if (typed.isEmpty()) return setFault('请输入密码');
    setAsking(true);
    const found = await faultOf(user.PB_USERINFO.uid, typed).catch(() => '密码未能校验，请重试');
    setAsking(false);
    if (!found) return host.loginInfo.unlockTrade();
    setFault(found);
    typed.clear();
    typed.focus();
  }
  return (
    <DialogFrame ref={dialog} className="lock-screen" aria-label="交易已锁定" focusesField>
      <form className="body" onSubmit={(event) => void unlock(event)}>
        <Icon name="lock" size={28} />
        <h2>交易已锁定</h2>
        <p>
          {user.PB_USERINFO.uname} {user.PB_USERINFO.uid}
        </p>
        <PasswordInput ref={password} onChange={() => setFault('')} />
        <Button kind="main" type="submit" disabled={isAsking}>
          解锁
        </Button>
        <p role="alert">{fault}</p>
      </form>
    </DialogFrame>
  );
}

/** Why the firm doesn't take it for the user's password, or "". His session stays as it is. */
async function faultOf(uid: unknown, typed: PasswordHandle): Promise<string> {
  const [pwd = '', mac = '', hdd = ''] = await typed.getAll(['password', 'mac', 'hdd']);
  return api.passwordFault(String(uid), { pwd, mac, hdd });
}

const typing = /^(.|Backspace|Delete|ArrowLeft|ArrowRight|Home|End|Tab|Enter|Process)$/u;

/** Neither keys nor other dialogs get past it. */
function keepOut(dialog: HTMLDialogElement): () => void {
  const before = (event: KeyboardEvent) => {
    if (dialog.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // the window's own shortcuts are heard last
  const after = (event: KeyboardEvent) => {
    event.stopPropagation();
    const isCommand = event.ctrlKey || event.metaKey || event.altKey;
    if (isCommand ? !/^[acvxz]$/i.test(event.key) : !typing.test(event.key)) event.preventDefault();
  };
  // a dialog that opens later would lie above, and take the focus
  const opened = new MutationObserver((changes) => {
    const isAbove = changes.some(({ target }) => target !== dialog && (target as Element).matches('dialog:modal'));
    if (!isAbove) return;
    dialog.close();
    dialog.showModal();
  });
  opened.observe(document.body, { attributes: true, attributeFilter: ['open'], subtree: true });
  addEventListener('keydown', before, true);
  document.addEventListener('keydown', after);
  document.body.classList.add('is-locked');
  return () => {
    opened.disconnect();
    removeEventListener('keydown', before, true);
    document.removeEventListener('keydown', after);
    document.body.classList.remove('is-locked');
    // who presses again while his password is on its way means the lock, and would say yes to an order that stood behind it
    changedByItself(true, { left: 0, top: 0, right: innerWidth, bottom: innerHeight });
  };
}
