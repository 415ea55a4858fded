/*
 * Keeps three flags for the whole window in the shared `storeData`; each starts false and has a
 * mobx action that sets it to true, so observers that read it draw anew.
 */
import { action, makeObservable, observableRef } from 'mobx';

/** What has happened since the window began. Nothing takes it back. */
class LoginFlags {
  hasClick = false;
  hasJump = false;
  todayHasLogin = false;

  constructor() {
    const flags = { hasClick: observableRef, hasJump: observableRef, todayHasLogin: observableRef };
    makeObservable(this, { ...flags, setHasClick: action, setHasJump: action, setTodayHasLogin: action });
  }

  setHasClick(): void {
    this.hasClick = true;
  }
  setHasJump(): void {
    this.hasJump = true;
  }
  setTodayHasLogin(): void {
    this.todayHasLogin = true;
  }
}

export const storeData = new LoginFlags();
