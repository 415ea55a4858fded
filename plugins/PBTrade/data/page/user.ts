import { host, MsgManager, User } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { useEffect, useState } from 'react';

/** Who is logged in. A screen may be there before he is. */
export function useUser(): unknown {
  const [user, setUser] = useState<unknown>(User.PB_USERINFO.uid);
  useEffect(() => {
    const listening = MsgManager.on(MsgManager.event.loginFinish, () => setUser(User.PB_USERINFO.uid));
    return () => listening.dispose();
  }, []);
  return user;
}

/** One for whoever is logged in: what one user has filled in is none of the next one's. */
export function perUser<Own>(create: () => Own, end: (left: Own) => void = () => {}): () => Own {
  let known: { readonly user: unknown; readonly own: Own } | undefined;
  return () => {
    const user = User.PB_USERINFO.uid;
    if (known?.user === user) return known.own;
    if (known) end(known.own);
    known = { user, own: create() };
    return known.own;
  };
}

/** What a menu is called for this user. */
export const menuCaption = (menuid: number): string => textOf(User.PB_USERMENU[menuid]?.['menucaption']);

/** The key of an action, as he has set it. */
export const shortcutOf = (name: string): string => textOf(host.prefs.getPref('pbtradeshortcuts')[name]);
