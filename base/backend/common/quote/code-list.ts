import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { DisposableStore } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { quotedMarketOf, transMarket } from '../../../core/common/trade/quote-constants';
import { isRecord, textOf } from '../../../core/common/trade/row';
import { newMessageId } from '../envelope';
import type { QuoteLine } from './quote-line';

/** A security as the quote service knows it. */
export interface CodeEntry {
  exchange: number;
  /** "sh", "sz", "ggt", "szgt", "sect", "NT" or "hkex"; '' for an exchange that has no quotes here. */
  market: string;
  code: string;
  name: string;
  /** Its kind and sub-kind. */
  type1?: unknown;
  type2?: unknown;
  /** Whether it can be traded on margin. */
  credit?: unknown;
  industry_exchange?: number;
  industry_market?: string;
  industry_code?: string;
  industry_name?: string;
}

export interface CodeQuery {
  keyword: string;
  type?: unknown;
  from?: unknown;
  /** Numbers of exchanges. */
  exchange?: readonly number[];
  secuType?: unknown;
  count?: number;
}

/** Kinds that can't be traded: indices and sectors. */
const untradable = new Set(['9', '13']);
const LONGEST = 30_000;

/** Finds securities, sectors and indices at the quote service, and remembers all that it came across. */
export class CodeList {
  private readonly byCode = new Map<string, CodeEntry>();

  constructor(
    private readonly line: Pick<QuoteLine, 'send' | 'on'>,
    private readonly clock: Clock,
  ) {}

  async find(query: CodeQuery | string): Promise<CodeEntry[]> {
    return this.deal(await this.findRaw(query));
  }

  /** The answer's results as they came; none when the service doesn't answer in half a minute. */
  async findRaw(query: CodeQuery | string): Promise<unknown[]> {
    const request = typeof query === 'string' ? { keyword: query } : query;
    if (!request.keyword) return [];
    const id = newMessageId();
    const listening = new DisposableStore();
    const answer = new Promise<unknown>((resolve) => {
      listening.add(this.line.on(`codesearch-response-${id}`, resolve));
    });
    this.line.send('codesearch-request', JSON.stringify({ ...request, id }));
    const late = () => processLog.warn('[codesearch] 行情服务没有应答', request.keyword);
    const results = member(await raceTimeout(answer, LONGEST, late, this.clock), 'results');
    listening.dispose();
    return Array.isArray(results) ? results : [];
  }

  async findForTrade(query: CodeQuery | string): Promise<CodeEntry[]> {
    return (await this.find(query)).filter(({ type1 }) => !untradable.has(textOf(type1)));
  }

  async getFromSearch(market: string, code: string): Promise<CodeEntry | null> {
    const [first] = await this.find({ keyword: code, exchange: [transMarket(market)] });
    return first ?? null;
  }

  /** Takes a list from elsewhere, whose entries needn't name their market. */
  add(list: readonly (Omit<CodeEntry, 'market'> & { market?: string })[]): void {
    for (const entry of list) {
      const market = quotedMarketOf(entry.exchange);
      this.byCode.set(`${entry.exchange}:${entry.code}`, { ...entry, market });
    }
  }

  get(market: string, code: string): CodeEntry | undefined {
    return this.byCode.get(`${transMarket(market)}:${code}`);
  }

  getAll(): ReadonlyMap<string, CodeEntry> {
    return this.byCode;
  }

  private deal(results: readonly unknown[]): CodeEntry[] {
    const entries = results.map(entryOf);
    this.add(entries);
    return entries;
  }
}

function entryOf(result: unknown): CodeEntry {
  const [id, info] = [member(result, 'id'), member(result, 'info')];
  const stock = member(info, 'stock');
  const [sector, sectorInfo] = [member(stock, 'industrySectorId'), member(stock, 'industrySectorInfo')];
  const exchange = Number(member(id, 'exchange'));
  const entry: CodeEntry = {
    exchange,
    market: quotedMarketOf(exchange),
    code: textOf(member(id, 'code')),
    name: textOf(member(info, 'name')),
    type1: member(info, 'type1'),
    type2: member(info, 'type2'),
    credit: member(stock, 'credit'),
  };
  if (!sector || !sectorInfo) return entry;
  const industry = Number(member(sector, 'exchange'));
  return {
    ...entry,
    industry_exchange: industry,
    industry_market: quotedMarketOf(industry),
    industry_code: textOf(member(sector, 'code')),
    industry_name: textOf(member(sectorInfo, 'name')),
  };
}

function member(value: unknown, name: string): unknown {
  return isRecord(value) ? value[name] : undefined;
}
