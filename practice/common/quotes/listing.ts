/*
 * Turns the tradable securities, a fixed set of indices and one sector per trade into a single
 * table of entries, keyed by exchange number and code, and answers lookups, searches and
 * membership questions from it. Membership is a test on an entry rather than a stored list, so a
 * list arises when the table is filtered and is then kept for the next caller. The table is built
 * once from the securities of that moment; neither it nor the kept lists are renewed later. Table
 * order (indices, securities, sectors) is also the order of what filters and searches return.
 */
import { isBondStkType, isHKMarket, isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import { stkType_const as kind, marketType } from '../../../base/core/common/vocabulary/codes';
import { Exchange } from '../../../base/core/common/vocabulary/enums';
import { QuoteDataType, SectorCode, SecuType1, SecuType2 } from '../../../base/schema/common/quote/enums';
import { trades } from '../names';
import { type Securities, type Security, underlyings } from '../securities';

// What the quote servers know: the securities of the exchanges, and indices and sectors, which nobody can trade.

/** `QuoteDataType` and `SecuInfo` call their parts by these. */
export interface Listed {
  /**
   * Indices and sectors have only the required fields here, so code that reads others, such as
   * `contract`, must expect undefined.
   */
  security: Pick<Security, 'market' | 'code' | 'name' | 'spell' | 'close' | 'tick' | 'limit'> & Partial<Security>;
  exchange: number;
  /** Of prices: how many decimals they have. */
  priceBase: number;
  data: QuoteDataType;
  part: 'stock' | 'fund' | 'bond' | 'index' | 'sector' | 'opt';
  type1: SecuType1;
  type2: SecuType2;
  /** Of an index or sector: who belongs to it. */
  members?: Members;
}

type Members = (one: Listed) => boolean;

const { sz, sh, NT, ggt, szgt } = marketType;

/**
 * Translates the firm's market codes to exchange numbers. A security whose market is absent gets
 * no entry, unless it is an option, which `listed` places separately.
 */
const exchanges: Readonly<Record<string, number>> = {
  [sh]: Exchange.SSE,
  [sz]: Exchange.SZSE,
  [NT]: Exchange.NEEQ,
  [ggt]: Exchange.SHGT,
  [szgt]: Exchange.SZGT,
};

const isShare: Members = ({ type2 }) => type2 === SecuType2.ST_A_SHARE;
const sharesOf =
  (exchange: number, codes = ''): Members =>
  (one) =>
    isShare(one) && one.exchange === exchange && one.security.code.startsWith(codes);
/**
 * Shares of NEEQ carry the same `type2` as those of Shanghai and Shenzhen, so they have to be
 * excluded by exchange.
 */
const isMainland: Members = (one) => isShare(one) && one.exchange !== Exchange.NEEQ;

type IndexOf = [market: string, code: string, name: string, spell: string, close: number, members: Members];
/**
 * The cast hides a market that `exchanges` lacks. With a limit of 0.04, `Prices` moves an index by
 * at most 0.49 of that, 1.96% from its close: about 64 points for 3286.5.
 */
const index = (...[market, code, name, spell, close, members]: IndexOf): Listed => ({
  security: { market, code, name, spell, close, tick: 0.01, limit: 0.04 },
  ...{ exchange: exchanges[market] as number, priceBase: 2, data: QuoteDataType.index, part: 'index' },
  ...{ type1: SecuType1.ST_INDEX, type2: SecuType2.ST_COMPOSITE_INDEX, members },
});

const indices = [
  index(sh, '000001', '沪市综指', 'HSZZ', 3286.5, sharesOf(Exchange.SSE)),
  index(sh, '000016', '沪市五十', 'HSWS', 2754.6, sharesOf(Exchange.SSE, '6000')),
  index(sh, '000300', '沪深大盘', 'HSDP', 4102.3, isMainland),
  index(sh, '000905', '中小综合', 'ZXZH', 6204.8, isMainland),
  index(sz, '399001', '深市成指', 'SSCZ', 10472.8, sharesOf(Exchange.SZSE)),
  index(sz, '399006', '成长指数', 'CZZS', 2188.6, sharesOf(Exchange.SZSE, '300')),
];

export const indexOf = (market: string, code: string): Listed['security'] | undefined =>
  indices.find(({ security }) => security.market === market && security.code === code)?.security;

/** The indices on which there are futures, by their product. */
export const futuresIndices: Readonly<Record<string, Listed['security'] | undefined>> = {
  IF: indices.find(({ security }) => security.code === '000300')?.security,
  IC: indices.find(({ security }) => security.code === '000905')?.security,
};

/** Sectors are quoted at an exchange of their own. */
const industries = trades.map(
  ({ name, spell }, at): Listed => ({
    security: { market: 'sect', code: String(881_001 + at), name, spell, close: 1000, tick: 0.01, limit: 0.04 },
    ...{ exchange: Exchange.SECT, priceBase: 2, data: QuoteDataType.sector, part: 'sector' },
    ...{ type1: SecuType1.ST_SECTOR, type2: SecuType2.ST_INDUSTRY },
    // Evaluated only when somebody asks for members; by then `industryByName`, which is declared
    // further down and which `industryOf` reads, has been filled.
    members: (one) => isMainland(one) && industryOf(one)?.security.name === name,
  }),
);
const industryByName = new Map(industries.map((one) => [one.security.name, one]));

/** Companies are called by the place where they are and by what they do. */
export function industryOf(one: Listed): Listed | undefined {
  // Drops the first two characters, the place; the rest must equal a trade's whole name, or the
  // share belongs to no industry.
  return isShare(one) ? industryByName.get(one.security.name.slice(2)) : undefined;
}

/** The members of a ranking sector. */
const sectors: Readonly<Record<number, Members>> = {
  [SectorCode.SC_A]: isMainland,
  [SectorCode.SC_SSE_A]: sharesOf(Exchange.SSE),
  [SectorCode.SC_SZSE_A]: sharesOf(Exchange.SZSE),
  [SectorCode.SC_NEEQ]: sharesOf(Exchange.NEEQ),
  // Yields the sector entries themselves, not the shares in them.
  [SectorCode.SC_INDUSTRY]: ({ type2 }) => type2 === SecuType2.ST_INDUSTRY,
  [SectorCode.SC_FUND]: ({ type1 }) => type1 === SecuType1.ST_FUND,
  [SectorCode.SC_BOND]: ({ type1 }) => type1 === SecuType1.ST_BOND,
  [SectorCode.SC_INDEX]: ({ type1 }) => type1 === SecuType1.ST_INDEX,
  // Decided by code and exchange alone: 300001 would pass, while the index 399001 stays out.
  [SectorCode.SC_GEMB]: ({ exchange, security }) => exchange === Exchange.SZSE && security.code.startsWith('30'),
  [SectorCode.SC_GGT_SH]: ({ exchange }) => exchange === Exchange.SHGT,
  [SectorCode.SC_GGT_SZ]: ({ exchange }) => exchange === Exchange.SZGT,
};

export class Listing {
  private readonly members = new Map<number, Listed[]>();
  /**
   * Keyed by the object itself, so it helps only callers who pass the entry they got from the
   * table.
   */
  private readonly byIndex = new Map<Listed, readonly Listed[]>();
  private table: ReadonlyMap<string, Listed> | undefined;

  constructor(private readonly securities: Securities) {}

  /** Made when somebody first wants a quote: that takes as long as all the rest of the firm's start. */
  private get known(): ReadonlyMap<string, Listed> {
    if (!this.table) {
      const all = [...indices, ...this.securities.all.flatMap(listed), ...industries];
      // The exchange is part of the key because codes repeat between exchanges. Should a whole key
      // repeat, the later entry wins but keeps the earlier one's place.
      this.table = new Map(all.map((one) => [`${one.exchange}:${one.security.code}`, one]));
    }
    return this.table;
  }

  private filter(test: (one: Listed) => boolean): Listed[] {
    return [...this.known.values()].filter(test);
  }

  get(exchange: number, code: string): Listed | undefined {
    return this.known.get(`${exchange}:${code}`);
  }

  /** Nothing for a sector that there isn't. */
  sector(code: number): readonly Listed[] | undefined {
    // Ranking sectors come first; any other code is looked up among the industries, such as 881001
    // for the first trade. An unknown code leaves no test, so nothing is stored and the result is
    // undefined.
    const test = sectors[code] ?? this.get(Exchange.SECT, String(code))?.members;
    if (test && !this.members.has(code)) this.members.set(code, this.filter(test));
    return this.members.get(code);
  }

  /** Shares alone, in the order of their codes. */
  stocksOf(exchange: number): readonly Listed[] {
    return this.filter((one) => one.exchange === exchange && one.type1 === SecuType1.ST_STOCK);
  }

  /** Of an index or sector. */
  membersOf(one: Listed): readonly Listed[] {
    // An entry without a membership test gets an empty list, which is kept as well.
    const known = this.byIndex.get(one) ?? (one.members ? this.filter(one.members) : []);
    this.byIndex.set(one, known);
    return known;
  }

  codes(exchange: number): string[] {
    return this.filter((one) => one.exchange === exchange).map(({ security }) => security.code);
  }

  /** Those of one expiry day, or of all. */
  optionsOn(exchange: number, code: string, expires: string): Listed[] {
    return this.filter(({ security, type1 }) => {
      // The exchange asked for is that of the underlying, not the options' own, hence the
      // comparison through the market instead of `one.exchange`.
      if (type1 !== SecuType1.ST_OPTION || exchange !== exchanges[security.market]) return false;
      return code === underlyings[security.market] && (!expires || security.contract?.expires === expires);
    });
  }

  /** By the beginning of the code or the initials, or a part of the name. */
  search(keyword: string, exchangesWanted: readonly number[], count: number): Listed[] {
    const wanted = keyword.trim().toUpperCase();
    const found: Listed[] = [];
    for (const one of this.known.values()) {
      const { code, spell, name } = one.security;
      // An empty list of exchanges means no restriction.
      if (exchangesWanted.length && !exchangesWanted.includes(one.exchange)) continue;
      if (code.startsWith(wanted) || spell.startsWith(wanted) || name.includes(wanted)) found.push(one);
      // Stops at the first matches in table order; they are not ranked by how well they fit.
      if (found.length === count) break;
    }
    return found;
  }
}

/**
 * Gives an array of one entry or none, so that `flatMap` drops what has no exchange here.
 */
function listed(security: Security): Listed[] {
  const { market, stktype, tick, code } = security;
  const isOption = isStockOptionStkType(stktype);
  const exchange = isOption ? (market === sh ? Exchange.SSEOPT : Exchange.SZEOPT) : exchanges[market];
  if (!exchange) return [];
  // A tick of 0.001 gives 3 decimals and one of 0.005 gives 3 too, since 2.30 is rounded up; 0.05
  // still gets the minimum of 2. The tiny subtraction keeps a logarithm that lands just above a
  // whole number from adding a decimal.
  const priceBase = Math.max(2, Math.ceil(-Math.log10(tick) - 1e-9));
  const common = { security, exchange, priceBase };
  if (isOption) {
    const what = {
      data: QuoteDataType.opt,
      part: 'opt',
      type1: SecuType1.ST_OPTION,
      type2: SecuType2.ST2_NONE,
    } as const;
    return [{ ...common, ...what }];
  }
  if (stktype === kind.gp) {
    const isHK = isHKMarket(market);
    const type2 = isHK ? SecuType2.ST_HK_SHARE : SecuType2.ST_A_SHARE;
    const data = isHK ? QuoteDataType.hkStock : QuoteDataType.stock;
    return [{ ...common, data, part: 'stock', type1: SecuType1.ST_STOCK, type2 }];
  }
  const isBond = isBondStkType(stktype, code) || stktype === 'G';
  const none = { type2: SecuType2.ST2_NONE };
  // Whatever is not an option, share or bond ends up as a fund, so a new kind needs its own branch
  // before this.
  return isBond
    ? [{ ...common, ...none, data: QuoteDataType.bond, part: 'bond', type1: SecuType1.ST_BOND }]
    : [{ ...common, ...none, data: QuoteDataType.fund, part: 'fund', type1: SecuType1.ST_FUND }];
}
