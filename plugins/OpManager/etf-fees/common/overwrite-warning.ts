import { PB_LBM } from '@ob/trade';
import { type ScreenHost, tablesOf } from '../../common/screen-store';

const SETTING = 'etf_arbitrage_popup_once';

/** That a file takes the place of all fees is told to each user once, and whenever nobody knows whether he was. */
export class OverwriteWarning {
  private isShowOnce: boolean | undefined;

  constructor(
    private readonly host: Pick<ScreenHost, 'ask'>,
    private readonly userid: () => unknown,
  ) {}

  async isWanted(): Promise<boolean> {
    if (this.isShowOnce !== undefined) return false;
    const asked = { userid: this.userid() };
    const question = { ...asked, action_type: '2', config_list: [{ paramname: SETTING }] };
    const told = await tablesOf(this.host, PB_LBM.CLIENT_SETTING, question).catch(() => undefined);
    if (!told) return true;
    const known = told[0]?.find(({ paramname }) => paramname === SETTING);
    this.isShowOnce = known ? known['paramvalue'] === 'true' : true;
    if (known) return false;
    // what isn't kept is told again in the next run
    const config_list = [{ paramname: SETTING, paramvalue: 'true' }];
    void this.host.ask(PB_LBM.CLIENT_SETTING, { ...asked, action_type: '1', config_list }, false);
    return true;
  }
}
