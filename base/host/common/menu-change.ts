import { processLog } from '../../core/common/process-log';

/** Answers whether the user may leave the page that he is on. It may ask him first. */
export type BeforeMenuChange = () => unknown;

/** Each way by which a user opens another menu leads here: the plugin bar, its keys, the menu search and the tabs of a plugin. */
export class MenuChange {
  private hook: BeforeMenuChange = () => true;
  private isAsking = false;

  /** Of the page that is seen. The one before it has no say any more. */
  setBeforeChangeHooks(hook: BeforeMenuChange): void {
    this.hook = hook;
  }

  /** Who wants to leave once more while he is being asked changes nothing. */
  async isAllowed(): Promise<boolean> {
    if (this.isAsking) return false;
    this.isAsking = true;
    try {
      return (await this.hook()) !== false;
    } catch (error) {
      // it must not lock the user in
      processLog.error('[menu] not asked, as its hook failed:', error);
      return true;
    } finally {
      this.isAsking = false;
    }
  }
}
