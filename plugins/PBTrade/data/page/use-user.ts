import { MsgManager, User } from '@ob/renderer';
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
