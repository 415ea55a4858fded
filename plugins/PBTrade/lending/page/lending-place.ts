import { processLog } from '@ob/trade';
import { toast } from '@ob/ui';
import { makeAutoObservable, runInAction } from 'mobx';
import type { ComponentType } from 'react';

/** The page of borrowed securities stands in the place of the order page, from which it is opened. */
class LendingPlace {
  /** While it is open. */
  Page: ComponentType | undefined;

  constructor() {
    makeAutoObservable(this);
  }

  async open(): Promise<void> {
    try {
      const { default: Page } = await import('./lending-page');
      runInAction(() => (this.Page = Page));
    } catch (error) {
      processLog.error('[PBTrade][securitiesLending] the page does not load:', error);
      toast({ type: 'error', content: '页面加载失败，请重新启动终端后再试' });
    }
  }

  close(): void {
    this.Page = undefined;
  }
}

export const lendingPlace = new LendingPlace();
