import { randomBytes } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import type { ListenOptions } from 'node:net';
import { join } from 'node:path';
import {
  CONTENT_FILES,
  type LoginPictures,
  type StationFile,
  type UpdatingNotice,
} from '../../base/backend/common/content-files';
import { type Clock, systemClock } from '../../base/core/common/clock';
import { toDataset } from '../../base/core/common/dataset';
import type { OpenSocket } from '../../base/core/common/socket';
import type { TradeRow } from '../../base/core/common/trade/row';
import type { CentreSites } from '../../base/core/common/vocabulary/trade-sites';
import {
  amaSite,
  level2Sites,
  type PracticeAddresses,
  practiceAddresses,
  practiceSites,
  quoteSites,
} from '../common/addresses';
import type { AccountDesk } from '../common/back-office/account-desk';
import type { BusinessTimes } from '../common/back-office/business-times';
import type { Combinations } from '../common/back-office/combinations';
import type { CronJobs } from '../common/back-office/cron-jobs';
import type { FirmDayEnd } from '../common/back-office/day-end';
import type { FirmDictionaries } from '../common/back-office/dictionaries';
import type { EtfFees } from '../common/back-office/etf-fees';
import type { MarketDays } from '../common/back-office/market-days';
import type { Organisations } from '../common/back-office/organisations';
import type { DescribedScreens } from '../common/back-office/screens';
import type { SecurityTasks } from '../common/back-office/security-init';
import type { ServiceGroups } from '../common/back-office/service-groups';
import type { Staff } from '../common/back-office/staff';
import type { SystemParameters } from '../common/back-office/system-parameters';
import type { TradeControls } from '../common/back-office/trade-controls';
import type { BasketTemplates } from '../common/basket-templates';
import { BusinessDay } from '../common/business-day';
import type { ConditionOrders } from '../common/condition-orders';
import type { DayRecords } from '../common/day-records';
import type { DescribedBusinesses } from '../common/described-businesses';
import type { EtfArbitrage } from '../common/etf-arbitrage';
import type { Exchange } from '../common/exchange/exchange';
import type { MoneyDesk } from '../common/exchange/money-desk';
import { Faults } from '../common/faults';
import type { InvestmentCalendar } from '../common/investment-calendar';
import type { News } from '../common/news';
import type { Overview } from '../common/overview';
import type { Past } from '../common/past';
import type { Prices } from '../common/prices';
import { randomOf } from '../common/random';
import type { ReceiptTasks } from '../common/receipts';
import type { Securities } from '../common/securities';
import type { Statements } from '../common/statements';
import type { StrategyLimits } from '../common/strategy-limits';
import type { StrategyPlatform } from '../common/strategy-platform';
import type { TimerStrategies } from '../common/timer-strategies';
import type { TradeBills } from '../common/trade-bills';
import type { TradeTasks } from '../common/trade-tasks';
import type { FirmWorkflow, FirmWorkflows } from '../common/workflows';
import { openAmaServer } from './ama-server';
import { type ContentServer, openContentServer } from './content-server';
import { createFirm, type QuoteSite } from './firm';
import { openLevel2Server } from './level2-server';
import { openQuoteServer } from './quote-server';
import { openTradeSite } from './trade-site';
import type { Updates } from './updates';

// The practice firm as one: a content server, three trade sites and the servers for quotes, all on this machine only.

export interface PracticeOptions {
  /** What must outlast the servers, and the key to the control address. */
  folder: string;
  /** Where to listen, unless any free ports will do: the content server's place, then those of the sites and of the quotes. */
  places?: readonly ListenOptions[];
  clock?: Clock;
  /** Another one makes other securities and other luck. */
  seed?: number;
  /** Milliseconds between two pushes of one quote. */
  quotesEvery?: number;
  /** How many accounts there are, 300 unless told: twelve kinds take turns. A terminal loads each of its user's. */
  projects?: number;
  /** Terminals open the home page after the login. */
  beginsAtHome?: boolean;
  /** How many securities each series has, all unless told: some 30,000, which every new terminal loads and keeps. */
  securities?: number;
}

export interface Practice extends PracticeAddresses {
  faults: Faults;
  /** The truth that a terminal's records must agree with. */
  exchange: Exchange;
  /** What is traded, and at which prices now. */
  securities: Securities;
  prices: Pick<Prices, 'quote'>;
  /** What there is to gain between ETFs and their baskets. */
  etfArbitrage: Pick<EtfArbitrage, 'profits' | 'values'>;
  /** Named lists of securities, the firm's and its users'. */
  baskets: Pick<BasketTemplates, 'of' | 'create' | 'membersOf' | 'setMembers'>;
  /** Orders that wait for a price. */
  conditions: Pick<ConditionOrders, 'of' | 'get' | 'create' | 'start' | 'stop' | 'delete'>;
  /** What accounts have elsewhere, and what came from there. */
  money: MoneyDesk;
  /** What organisations have to trade. */
  tradeTasks: Pick<TradeTasks, 'tasks' | 'planned'>;
  tradeBills: Pick<TradeBills, 'all' | 'get' | 'correct'>;
  /** What the back office has told of products, by their numbers. */
  productShares: ReadonlyMap<number, object>;
  /** What was instructed, ordered and traded on any day. */
  dayRecords: Pick<DayRecords, 'find'>;
  /** What accounts were delivered, today and in the year before, and what they had by then. */
  past: Pick<Past, 'deliveries' | 'holdings' | 'splitDate'>;
  /** What products are worth, and were worth. */
  overview: Pick<Overview, 'products' | 'units' | 'trend' | 'flow' | 'index'>;
  /** Who handles instructions: which way each product's take. */
  workflows: Pick<FirmWorkflows, 'of'>;
  /** What lends idle money by itself. */
  timerStrategies: TimerStrategies;
  /** Where users run strategies of their own. */
  strategies: StrategyPlatform;
  receipts: ReceiptTasks;
  statements: Statements;
  /** What users have signed. */
  agreements: readonly { agree_id: string; signer: string; reserve: string }[];
  /** Forms that the firm describes, and may describe anew. */
  described: DescribedBusinesses;
  /** Pages of the back office that the firm describes, with their records. */
  screens: DescribedScreens;
  combinations: Combinations;
  accountDesk: AccountDesk;
  /** What administrators keep of the system, and terminals go by. */
  parameters: Pick<SystemParameters, 'valueOf' | 'change'>;
  organisations: Pick<Organisations, 'rows' | 'change'>;
  /** What operators keep of the trades, strategies and fees of organisations. */
  tradeControls: Pick<TradeControls, 'rows'>;
  cronJobs: CronJobs;
  serviceGroups: ServiceGroups;
  securityTasks: SecurityTasks;
  strategyLimits: Pick<StrategyLimits, 'rows'>;
  etfFees: Pick<EtfFees, 'sets' | 'change'>;
  dictionaries: Pick<FirmDictionaries, 'rows' | 'describe'>;
  businessTimes: Pick<BusinessTimes, 'rows'>;
  marketDays: Pick<MarketDays, 'rows' | 'isOpen' | 'change'>;
  /** Who works with the firm, and what everybody may do. */
  staff: Pick<Staff, 'user' | 'users' | 'roles' | 'may' | 'rolesOf' | 'productLines' | 'setProducts'>;
  /** What the firm's research says of companies; `tell` has more of it. */
  news: Pick<News, 'tell'>;
  /** What happens to securities, and what users have written into it. */
  calendar: Pick<InvestmentCalendar, 'events' | 'handle' | 'remove'>;
  /** What users have to say to who makes the terminal. */
  feedback: readonly { uid: number; content: string }[];
  /** New versions of the terminal, which the fault "update" offers. */
  updates: Pick<Updates, 'ready'>;
  /** A message of the fund service, to everybody who is logged in. */
  tellOfFunds(message: TradeRow): void;
  /** Gives a product another way, and tells the terminals. */
  changeWorkflow(workflow: FirmWorkflow): void;
  /** Where live quotes come from, as terminals are told. */
  quoteSites: readonly QuoteSite[];
  /** And books of the second level: from the firm's cloud, and from the exchanges. */
  level2Sites: readonly QuoteSite[];
  amaServers: readonly { ServerIp: string; ServerPort: number }[];
  /** The firm's day and the one after it. It goes by its own clock, which is ahead by the days that have ended. */
  day: Pick<BusinessDay, 'today' | 'next' | 'now'>;
  /** Open orders end, and the next trading day begins: accounts go on with what they have, and users log in again. */
  endDay(): void;
  /** The same step by step, as administrators do it, with its backups. */
  dayEnd: FirmDayEnd;
  /** For what a login must not show, as terminals find it among the published files. */
  readonly loginKey: string;
  /** Lines to the sites for trade and quotes without a network, for terminals in this process: all of it goes by one clock then. */
  openSocket: OpenSocket;
  /** Where it listens, for the one that takes its place. */
  places: readonly ListenOptions[];
  stop(): Promise<void>;
  /** The addresses alone, for a terminal's settings. */
  toJSON(): object;
}

const anywhere: ListenOptions = { port: 0, host: '127.0.0.1' };

export async function startPractice({
  folder,
  places = [],
  clock = systemClock,
  seed = 1,
  quotesEvery,
  projects,
  beginsAtHome,
  securities,
}: PracticeOptions): Promise<Practice> {
  const faults = new Faults(clock);
  const controlKey = randomBytes(16).toString('hex');
  const content = await openContentServer(places[0] ?? anywhere, faults, controlKey);
  const day = new BusinessDay(clock);
  const firm = await createFirm({ clock: day, folder, seed, faults, content, projects, beginsAtHome, securities });
  let next = 1;
  const place = () => places[next++] ?? anywhere;
  const opened = await Promise.all(
    practiceSites.map((site) => openTradeSite({ ...site, place: place(), quotesEvery }, firm, faults, content)),
  );
  const { origin, sites } = practiceAddresses([content.port, ...opened.map(({ port }) => port)]);
  // their addresses come with the firm's settings, so nobody has to know them before
  const quotes = await Promise.all(
    quoteSites.map((name) => openQuoteServer({ name, place: place(), every: quotesEvery }, firm, faults)),
  );
  const level2 = await Promise.all(
    level2Sites.map((name) => openLevel2Server({ name, place: place(), every: quotesEvery }, firm, faults)),
  );
  const ama = await openAmaServer({ name: amaSite, place: place(), every: quotesEvery }, firm, faults);
  const siteOf = (NAME: string, { port }: { port: number }) => ({ NAME, HOST: 'ws://127.0.0.1', PORT: `${port}/ws` });
  firm.quoteSites.push(...quotes.map((one, index) => siteOf(quoteSites[index] as string, one)));
  firm.level2Sites.push(...level2.map((one, index) => siteOf(level2Sites[index] as string, one)));
  firm.amaServers.push({ ServerIp: '127.0.0.1', ServerPort: ama.port });
  publishLoginFiles(content, sites, firm.logins.publicKey);
  content.open();
  const control = join(folder, 'control');
  const header = `header = "Authorization: Bearer ${controlKey}"`;
  writeFileSync(control, `url = "${content.origin}/control/faults"\n${header}\n`, { mode: 0o600 });
  faults.onAdd(({ kind }) => {
    if (kind === 'day') firm.endDay();
  });
  return {
    origin,
    sites,
    faults,
    day,
    endDay: firm.endDay,
    dayEnd: firm.dayEnd,
    exchange: firm.exchange,
    ...{ securities: firm.securities, prices: firm.prices, etfArbitrage: firm.etfArbitrage },
    baskets: firm.baskets,
    timerStrategies: firm.timerStrategies,
    strategies: firm.strategies,
    receipts: firm.receipts,
    conditions: firm.conditions,
    money: firm.money,
    overview: firm.overview,
    ...{
      past: firm.past,
      dayRecords: firm.dayRecords,
      tradeTasks: firm.tradeTasks,
      tradeBills: firm.tradeBills,
      productShares: firm.productShares,
    },
    workflows: firm.workflows,
    agreements: firm.agreements,
    statements: firm.statements,
    described: firm.described,
    ...{ parameters: firm.parameters, organisations: firm.organisations },
    ...{ dictionaries: firm.dictionaries, businessTimes: firm.businessTimes, marketDays: firm.marketDays },
    ...{ screens: firm.screens, staff: firm.staff },
    ...{ tradeControls: firm.tradeControls, strategyLimits: firm.strategyLimits, etfFees: firm.etfFees },
    ...{ combinations: firm.combinations, accountDesk: firm.accountDesk, cronJobs: firm.cronJobs },
    ...{ serviceGroups: firm.serviceGroups, securityTasks: firm.securityTasks },
    news: firm.news,
    calendar: firm.calendar,
    feedback: firm.feedback,
    updates: firm.updates,
    tellOfFunds: (message) =>
      firm.pushes.tellAll('InvestFundMsg', toDataset(Object.keys(message), [Object.values(message)])),
    changeWorkflow(workflow) {
      firm.workflows.set(workflow);
      firm.pushes.tellChange('fundworkflow', workflow.projectid);
    },
    ...{ quoteSites: firm.quoteSites, level2Sites: firm.level2Sites, amaServers: firm.amaServers },
    loginKey: firm.logins.publicKey,
    openSocket(url) {
      const site = [...opened, ...quotes].find(({ port }) => port === Number(new URL(url).port));
      if (!site) throw new Error(`no site listens at ${url}`);
      return site.openInMemory(url);
    },
    places: [content, ...opened, ...quotes, ...level2, ama].map(({ port }) => ({ ...anywhere, port })),
    toJSON: () => ({ origin, sites }),
    async stop() {
      firm.exchange.dispose();
      firm.timerStrategies.dispose();
      firm.conditions.dispose();
      firm.news.dispose();
      firm.strategies.dispose();
      firm.calendar.dispose();
      rmSync(control, { force: true });
      await Promise.all([content, ...opened, ...quotes, ...level2, ama].map((server) => server.stop()));
    },
  };
}

function publishLoginFiles(content: ContentServer, stations: CentreSites, login_public_key: string): void {
  const everyone = { rule: '*', uid: [], orgid: [], menuid: '', stations, autoPreferedSelect: true };
  const configs: StationFile = { station_config: [everyone], station_connection_check: {}, login_public_key };
  const notice: UpdatingNotice = { serverUpdating: false, serverUpdateDate: '', serverUpdatingTips: '' };
  const pictures = ['#1d3c78', '#14505a', '#3a2f6e'].map((colour, index) => {
    const path = `/pictures/${index + 1}.svg`;
    content.publish(path, { type: 'image/svg+xml', body: picture(colour, index) });
    return content.origin + path;
  });
  const lists: LoginPictures = { professional: pictures, financial: pictures };
  for (const [name, value] of [
    [CONTENT_FILES.stations, configs],
    [CONTENT_FILES.notice, notice],
    [CONTENT_FILES.pictures, lists],
    ['fs.json', { servers: [content.origin] }],
    ['velta/main/login/getWebSiteInfo', { errorCode: '0', errorMsg: '', data: {} }],
  ] as const) {
    content.publish(`/${name}`, { type: 'application/json; charset=utf-8', body: JSON.stringify(value) });
  }
}

/** A market of its own in each colour, in the look of the terminal's own pictures. */
function picture(colour: string, index: number): string {
  const random = randomOf(index + 1);
  const closes = Array.from({ length: 25 }, (_, step) => Math.round(440 - step * 8 - random() * 48));
  const line = closes.map((close, step) => `${step * 26} ${close}`).join('L');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 624 533"><defs>
<radialGradient id="a" cx=".15" cy=".1" r="1"><stop stop-color="${colour}"/><stop offset=".5" stop-color="#111a2c"/>
<stop offset="1" stop-color="#0d0f14"/></radialGradient><linearGradient id="b" x2="0" y2="1">
<stop stop-color="#599bff" stop-opacity=".3"/><stop offset="1" stop-color="#599bff" stop-opacity="0"/></linearGradient></defs>
<rect width="624" height="533" fill="url(#a)"/><path d="M${line}V533H0z" fill="url(#b)"/>
<path d="M${line}" fill="none" stroke="#7fb2ff" stroke-width="1.6" stroke-linejoin="round"/>
<g font-family="sans-serif"><text x="48" y="79" fill="#fff" font-size="30" font-weight="600">Ombrel</text>
<text x="48" y="112" fill="#c3cbe0" font-size="14">机构交易终端 · 仿真环境</text></g></svg>`;
}
