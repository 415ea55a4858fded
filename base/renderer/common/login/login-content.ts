/*
 * Loads the notice and the pictures for the login page and keeps them as observable state. `start`
 * asks for both at once, then repeats only the notice by the clock until `dispose`. A file that
 * can't be had goes on as undefined to the functions that make the notice and the addresses.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { pictureAddresses, updatingNotice } from './content';
import type { LoginServices } from './login-services';

const noticeEvery = 3_600_000;
/** Later pictures would replace those that the user already looks at. */
const picturePatience = 1000;

/** What the firm shows beside the form. Whatever can't be had is not shown. */
export class LoginContent {
  notice = '';
  pictures: string[] = [];
  private timer: Disposable | undefined;

  constructor(
    private readonly services: Pick<LoginServices, 'noticeFile' | 'pictureFile'>,
    private readonly clock: Clock,
    private readonly category: string | undefined,
  ) {
    makeAutoObservable<this, 'services' | 'clock' | 'category' | 'timer'>(this, {
      services: false,
      clock: false,
      category: false,
      timer: false,
    });
  }

  start(): void {
    void this.readNotice();
    void this.readPictures();
    this.timer = this.clock.every(noticeEvery, () => void this.readNotice());
  }

  /**
   * Ends only the repetition; a query already under way still writes its result.
   */
  dispose(): void {
    this.timer?.dispose();
  }

  private async readNotice(): Promise<void> {
    const file = await this.services.noticeFile.query().catch(() => undefined);
    // After an await the code is outside the action that began it, so MobX needs a new one for the
    // write.
    runInAction(() => {
      this.notice = updatingNotice(file, this.clock.now());
    });
  }

  private async readPictures(): Promise<void> {
    const asked = this.services.pictureFile.query().catch(() => undefined);
    const file = await raceTimeout(asked, picturePatience, undefined, this.clock);
    runInAction(() => {
      this.pictures = pictureAddresses(file, this.category);
    });
  }
}
