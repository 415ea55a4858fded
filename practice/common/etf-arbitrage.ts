import { buildStkid } from '../../base/core/common/trade/markets';
import type { TradeRow } from '../../base/core/common/trade/row';
import { isETFStkType } from '../../base/core/common/trade/security-kinds';
import { replaceflagConst } from '../../base/core/common/vocabulary/codes';
import type { BusinessDay } from './business-day';
import { type Constituent, cashComponentOf, constituentsOf, isListedFund, offerOf, unitsOf, yuanOf } from './funds';
import { momentAt } from './moment';
import type { Prices } from './prices';
import type { Securities, Security } from './securities';

/** So often it is worked out anew. The number of a profit says at which moment's prices. */
const EVERY = 3000;
const A_DAY = 24 * 3_600_000;
export const momentOfProfit = (sno: unknown): number => Number(sno) * EVERY;
/** Which of a record's values count. */
const valid = { diopv: 1, premium: 2, discount: 4 } as const;

const cents = (value: number) => Math.round(value * 100) / 100;

interface Basket {
  fund: Security;
  shares: readonly Constituent[];
  cash: number;
}

/**
 * What there is to gain between each ETF and its basket, before fees: buy the shares, have the ETF made and sell it
 * (premium), or the other way round (discount). What money stands for in a basket counts as the issuer counts it.
 */
export class EtfArbitrage {
  /** Organisations whose terminals are told of it. */
  readonly followers = new Set<string>();
  private baskets: readonly Basket[] = [];
  private day = '';
  private told: { round: number; profits: readonly TradeRow[]; values: readonly TradeRow[] } = {
    ...{ round: 0, profits: [], values: [] },
  };

  constructor(
    private readonly host: { clock: Pick<BusinessDay, 'now' | 'today'>; prices: Prices; securities: Securities },
  ) {}

  /** One record for each ETF. Those of one round have one number. */
  get profits(): readonly TradeRow[] {
    return this.now().profits;
  }

  /** What a share of each ETF is worth by its basket. */
  get values(): readonly TradeRow[] {
    return this.now().values;
  }

  /** Whether terminals may have been told a profit under this number today. */
  isTold(sno: string): boolean {
    const now = Math.floor(this.host.clock.now() / EVERY);
    return /^\d+$/.test(sno) && Number(sno) <= now && Number(sno) > now - A_DAY / EVERY;
  }

  private now() {
    const { clock, securities } = this.host;
    const round = Math.floor(clock.now() / EVERY);
    if (round === this.told.round) return this.told;
    if (this.day !== String(clock.today)) {
      this.day = String(clock.today);
      this.baskets = securities
        .of((fund) => isListedFund(fund) && isETFStkType(fund.stktype) && offerOf(fund).isIssued)
        .map((fund) => ({
          ...{ fund, shares: constituentsOf(securities, fund), cash: cashComponentOf(securities, fund) },
        }));
    }
    const { date, time } = momentAt(clock.now());
    const rows = this.baskets.map((basket) => ({ basket, ...this.figuresOf(basket, momentOfProfit(round)) }));
    this.told = {
      round,
      profits: rows.map(({ basket: { fund }, value, ...figures }) => ({
        ...{ stkid: buildStkid(fund.market, fund.code), market: fund.market, ofcode: fund.code, etfcode0: fund.code },
        ...{ sno: String(round), busidate: date, busitime: time, ...figures },
      })),
      values: rows.map(({ basket: { fund }, value }) => ({ market: fund.market, stkcode: fund.code, etf_iopv: value })),
    };
    return this.told;
  }

  private figuresOf({ fund, shares, cash }: Basket, time: number) {
    const { prices } = this.host;
    const units = unitsOf(fund);
    const own = prices.quote(fund, time);
    const { canBuy, canRedeem } = offerOf(fund);
    let [worth, bought, sold] = [cash, cash, cash];
    let [isOffered, isWanted] = [canBuy && own.bid > 0, canRedeem && own.ask > 0];
    for (const { security, amount, flag } of shares) {
      const { last, bid, ask } = prices.quote(security, time);
      worth += yuanOf(security, last) * amount;
      const isPaid = flag === replaceflagConst.MustCashRepl;
      bought += yuanOf(security, isPaid ? security.close : ask) * amount;
      sold += yuanOf(security, isPaid ? security.close : bid) * amount;
      isOffered &&= isPaid || ask > 0;
      isWanted &&= isPaid || bid > 0;
    }
    const value = Math.round((worth / units) * 10_000) / 10_000;
    return {
      value,
      diopv: value,
      premium_profit: isOffered ? cents(own.bid * units - bought) : 0,
      discount_profit: isWanted ? cents(sold - own.ask * units) : 0,
      validflag: valid.diopv + (isOffered ? valid.premium : 0) + (isWanted ? valid.discount : 0),
    };
  }
}
