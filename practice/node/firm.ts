/*
 * Builds a practice trading firm: one asynchronous call makes its securities, accounts, exchange,
 * quotes, logins and back-office parts, wires them together and returns them in one object.
 * Several parts need one another in a circle, so they get callbacks that name constants declared
 * further down; such a callback works once createFirm has passed that declaration. Changes run
 * from the exchange through its publish callback to Pushes, which tells the terminals, while
 * routes on the content server answer from the same objects. A day closes through endDay, which
 * records it before the clock moves and drops the logins last.
 */
import type { TradeRow } from '../../base/core/common/trade/row';
import { isETFStkType } from '../../base/core/common/trade/security-kinds';
import {
  AccountPassword,
  instrSource,
  PB_GSDT_InstrType,
  PriceMode,
  StrategyTimerInfo,
} from '../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { ADMIN_PAGE } from '../../base/core/common/vocabulary/menus';
import { bsFlagConst } from '../../base/core/common/vocabulary/trade-types';
import { AccountDesk } from '../common/back-office/account-desk';
import { BusinessTimes } from '../common/back-office/business-times';
import { Combinations } from '../common/back-office/combinations';
import { CronJobs } from '../common/back-office/cron-jobs';
import { FirmDayEnd } from '../common/back-office/day-end';
import { FirmDictionaries } from '../common/back-office/dictionaries';
import { EtfFees } from '../common/back-office/etf-fees';
import { FeaturedLists } from '../common/back-office/featured-lists';
import { heldSecurities } from '../common/back-office/held-securities';
import { MarketDays } from '../common/back-office/market-days';
import { OperatedAccounts } from '../common/back-office/operated-accounts';
import { Organisations } from '../common/back-office/organisations';
import { contacts, DescribedScreens, type Screen } from '../common/back-office/screens';
import { SecurityFiles, SecurityTasks } from '../common/back-office/security-init';
import { ServiceGroups } from '../common/back-office/service-groups';
import { Staff } from '../common/back-office/staff';
import { SystemParameters } from '../common/back-office/system-parameters';
import { TradeControls } from '../common/back-office/trade-controls';
import { userDictionaries } from '../common/back-office/user-batches';
import { BasketTemplates } from '../common/basket-templates';
import { Partners } from '../common/bonds/partners';
import type { BusinessDay } from '../common/business-day';
import { ConditionOrders } from '../common/condition-orders';
import { DayRecords } from '../common/day-records';
import { DescribedBusinesses } from '../common/described-businesses';
import { EtfArbitrage } from '../common/etf-arbitrage';
import { Exchange } from '../common/exchange/exchange';
import { MoneyDesk } from '../common/exchange/money-desk';
import { noticeOf } from '../common/exchange/notices';
import type { Faults } from '../common/faults';
import { FunctionCards } from '../common/function-cards';
import { FundAgreements } from '../common/fund-agreements';
import { InvestmentCalendar } from '../common/investment-calendar';
import { Logs } from '../common/logs';
import { News } from '../common/news';
import { Overview } from '../common/overview';
import { Past } from '../common/past';
import { Prices } from '../common/prices';
import { KeptStocks } from '../common/quotes/kept-stocks';
import { Listing } from '../common/quotes/listing';
import { MarketData } from '../common/quotes/market-data';
import { Rankings } from '../common/quotes/rankings';
import { WholeMarket } from '../common/quotes/whole-market';
import { randomOf } from '../common/random';
import { ReceiptTasks } from '../common/receipts';
import { Securities } from '../common/securities';
import { seedProjects } from '../common/seed-projects';
import { Statements } from '../common/statements';
import { StrategyLimits } from '../common/strategy-limits';
import { StrategyPlatform } from '../common/strategy-platform';
import { TimerStrategies } from '../common/timer-strategies';
import { TradeBills } from '../common/trade-bills';
import { TradeTasks } from '../common/trade-tasks';
import { FirmWorkflows, nameOf } from '../common/workflows';
import { baseInfoFiles } from './base-info-files';
import { ClientSettings, savedSplits } from './client-settings';
import { CONFIRMATIONS, serveConfirmations } from './confirmation-service';
import { ContentDesk } from './content-desk';
import type { ContentServer } from './content-server';
import { DOWNLOAD, ExportTasks } from './export-tasks';
import { publishBanners, publishUpload } from './home-pictures';
import { importFiles } from './import-files';
import { createLoginKeys, Logins } from './logins';
import { publishPlugin } from './plugin-package';
import { Pushes } from './pushes';
import { publishSites } from './sites';
import { STRATEGY_FILES, serveStrategyFiles } from './strategy-files';
import { Updates } from './updates';

/** As the firm's list of quote servers has them. */
export interface QuoteSite {
  NAME: string;
  HOST: string;
  /**
   * Text here, while ServerPort in the firm's amaServers is a number.
   */
  PORT: string;
}

/** Who works at a terminal now. */
const onlineUsers = (logins: Logins): Screen => ({
  ...{ menuid: ADMIN_PAGE.ONLINE_USERS, title: '在线用户' },
  fields: [
    { name: 'userid', caption: '用户编号', isSearched: true },
    { name: 'username', caption: '用户名称', isSearched: true },
    { name: 'orgid', caption: '所属机构', dictitem: '@org', control: '3', isSearched: true },
    { name: 'site', caption: '站点' },
  ],
  // Read anew at each call, so the screen follows logins as they come and go. Rows aren't merged
  // by user: two logins with open lines give two rows.
  read: () =>
    logins.all().flatMap(({ user, line }) => {
      const { uid: userid, name: username, orgid } = user;
      // A login without a line, or with a closed one, gives an empty list, which flatMap drops.
      return line?.isOpen ? [{ userid, username, orgid, site: line.site }] : [];
    }),
});

/** What all sites of the practice firm share. */
export type Firm = Awaited<ReturnType<typeof createFirm>>;

/**
 * What differs between one practice firm and another. The two numbers may be left out; they then
 * reach seedProjects and Securities as undefined.
 */
export interface FirmOptions {
  /**
   * Shared by nearly all parts below. The firm also changes it: it sets isOpen, and endDay calls
   * its end().
   */
  clock: BusinessDay;
  /**
   * Login keys and the clients' settings are both given this folder.
   */
  folder: string;
  /**
   * Goes to the securities and to the exchange's random source.
   */
  seed: number;
  faults: Faults;
  content: ContentServer;
  projects?: number;
  securities?: number;
  /**
   * Not used while the firm is built, just handed on in the result; false if left out.
   */
  beginsAtHome?: boolean;
}

export async function createFirm({
  clock,
  folder,
  seed,
  faults,
  content,
  projects: count,
  beginsAtHome = false,
  securities: most,
}: FirmOptions) {
  // Not awaited yet: that happens where Logins is made, the first place that needs the keys.
  const keys = createLoginKeys(folder);
  const securities = new Securities(clock.now(), seed, most);
  const projects = seedProjects(count);
  // Reads `staff`, which is declared in the next statement. Organisations must not run this in its
  // constructor, as `staff` can't be read before its declaration has run.
  const organisations = new Organisations((orgid) => staff.users.some((user) => user.orgid === orgid));
  const staff = new Staff({
    ...{ projects, origin: content.origin },
    // A function because of a circle: screens needs logins, and logins needs staff.users. By the
    // time somebody asks for the menus, all three exist.
    described: () => screens.menus,
    organisations: () => organisations.rows(),
    // Like the menus, `pushes` comes later than staff and is looked up when accounts change.
    accountsChanged: ({ uid }, accounts) => pushes.tellAccounts(uid, accounts),
  });
  // The day is passed as a function, so that logins see the new one after endDay; a plain value
  // would stay at the day on which the firm was made.
  const logins = new Logins(await keys, staff.users, () => clock.today);
  const screens = new DescribedScreens(contacts, onlineUsers(logins));
  const pushes = new Pushes(clock, logins, faults);
  const prices = new Prices(clock, (code) => faults.limitOf(code));
  const workflows = new FirmWorkflows(projects);
  const fundAgreements = new FundAgreements(projects);
  const settings = new ClientSettings(folder);
  // The centre of the firm: orders from strategies and condition orders end in its place(), and
  // what changes comes out through publish.
  const exchange = new Exchange({
    ...{ clock, securities, prices, projects, random: randomOf(seed), workflows, fundAgreements },
    // A user without saved splits gets an empty list, so the exchange needn't handle a missing
    // one.
    splitsOf: (uid) => savedSplits(settings, uid) ?? [],
    // The changes themselves go out first, then the notices. Not every change has a notice, hence
    // the check before notify.
    publish(changes) {
      pushes.publish(changes);
      for (const notice of changes.map(noticeOf)) if (notice) pushes.notify(notice);
    },
  });
  // Added afterwards, because this screen needs the exchange, which didn't exist yet when screens
  // was made.
  screens.add(heldSecurities(exchange));
  const past = new Past({ clock, exchange, securities, prices });
  const dayRecords = new DayRecords(exchange, past);
  const logs = new Logs(exchange, dayRecords);
  // Set from outside, since dayRecords is itself built on the exchange and can't be given to its
  // constructor. `isMeant` stands after the spread, so it replaces one that `asked` may bring and
  // lets every record through; rows(0, count) then takes all that were found as a single page.
  exchange.risk.past = (asked) => {
    const found = dayRecords.find('instr', { ...asked, isMeant: () => true });
    return found.rows(0, found.count);
  };
  const tradeTasks = new TradeTasks(exchange, dayRecords);
  const tradeBills = new TradeBills(exchange, dayRecords);
  const timerStrategies = new TimerStrategies({
    ...{ clock, securities, exchange },
    // Pushes takes a list of rows, so the single order is wrapped in one.
    tell: (uid, order) => pushes.tellUser(uid, StrategyTimerInfo, [order]),
  });
  const strategies = new StrategyPlatform(
    clock,
    (uid, topic, rows) => pushes.tellUser(uid, topic, rows),
    (uid) => {
      // The order that a strategy places: 100 of 600000 on market 1, for account 1001, with the
      // last price as its limit. Account and security are fixed; just the user comes from the
      // caller.
      const security = { market: '1', stkcode: '600000' };
      // The `!` checks nothing at run time: the securities must contain 600000 on market 1, or
      // quote gets undefined.
      const price = prices.quote(securities.get('1', '600000')!).last;
      const line = { ...security, projectid: 1001, bsflag: bsFlagConst.ZQMR, pricemode: PriceMode.LIMIT_PRICE, price };
      const common = { instrsource: instrSource.strategy, instrtype: PB_GSDT_InstrType.Single };
      exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid, name: nameOf(uid) }, common);
    },
  );
  content.answer(STRATEGY_FILES, (request, response) => serveStrategyFiles(strategies, request, response));
  const exportTasks = new ExportTasks(clock, logins, pushes, () => exchange);
  // The three things that confirmations are made from, bundled once and reused for each request.
  const confirmed = { clock, past, exchange };
  content.answer(CONFIRMATIONS, (request, response) => serveConfirmations(confirmed, request, response));
  content.answer(DOWNLOAD, (request, response) => exportTasks.serve(request, response));
  const baskets = new BasketTemplates(securities);
  // place is wrapped in a function, not passed bare, so that it is still called on the exchange
  // and keeps its `this`.
  const conditions = new ConditionOrders({
    ...{ clock, prices, securities, place: (...order) => exchange.place(...order) },
    membersOf: (indexid, { uid }) => baskets.membersOf(indexid, uid),
    // An account that the exchange doesn't know has nothing available, so the answer is 0 and not
    // undefined.
    available: (projectid) => exchange.accounts.get(projectid)?.available ?? 0,
  });
  // Seeded before onChange is called, so the listener that pushes to terminals isn't in place yet
  // while these orders are put in.
  conditions.seed(1001, { uid: 100_001, name: nameOf(100_001) });
  conditions.onChange((order) => pushes.tellCondition(order));
  const listing = new Listing(securities);
  const market = new MarketData(clock, prices, listing);
  const money = new MoneyDesk(exchange);
  /** Terminals have another account now. */
  const accountChanged = (projectid: number) => pushes.tellChange('asset', projectid, PB_LBM.CACHE_ASSET);
  const operatedAccounts = new OperatedAccounts({
    projects,
    moment: () => exchange.moment(),
    // The desk knows several kinds of password; here the kind is fixed to the one for trading.
    isPassword: (project, password) => money.isPassword(project, AccountPassword.trade, password),
    changed: accountChanged,
  });
  const overview = new Overview({ clock, exchange, listing, market, moves: money.moves });
  // By account, and filled on first demand by keptStocksOf. The map itself isn't returned, so that
  // method is the one way to it.
  const keptStocks = new Map<string, KeptStocks>();
  const files = baseInfoFiles(content, securities);
  const templates = await importFiles(content);
  const plugin = await publishPlugin(content);
  // Of market 1 just the codes that begin with 600: 600000 is taken, 601398 is not.
  const shares = securities.of(({ market, code }) => market === '1' && code.startsWith('600'));
  const news = new News(clock, shares, content.origin);
  const sites = publishSites(content, news);
  // Terminals are told the number of the item, not its text.
  news.onItem(({ infoid }) => pushes.tellAll('smartinfo', [{ infoid }]));
  const calendar = new InvestmentCalendar({
    clock,
    securities,
    tell: (uid, topic, data) => pushes.tellUser(uid, topic, data),
  });
  const marketDays = new MarketDays(clock.now());
  // From here on the clock asks marketDays about each day. Whatever asked the clock earlier in
  // this function got the answer of its former isOpen.
  clock.isOpen = (day) => marketDays.isOpen(day);
  // One entry for each project, so a fundid that two projects share comes twice.
  const serviceGroups = new ServiceGroups(() => projects.map(({ fundid }) => fundid));
  const dictionaries = new FirmDictionaries(userDictionaries);
  const parameters = new SystemParameters(
    () => organisations.rows(),
    (dictitem) => {
      // Codes come from one of three places, tried in this order. Role numbers are turned into
      // text, like the codes of the lists. A list written out in the item itself is cut at ";" and
      // then at "|": "1|是;2|否" gives "1" and "2", and blanks around a code are trimmed.
      if (dictitem === '@role') return staff.roles.map(({ roleid }) => String(roleid));
      // a list of its own, "1|是;2|否"
      if (dictitem.includes('|')) return dictitem.split(';').map((one) => one.split('|')[0]!.trim());
      // What is left must be the name of a dictionary.
      return dictionaries.codesOf(dictitem);
    },
  );
  /** What users have to say. */
  const feedback: { uid: number; content: string }[] = [];
  /** Where terminals get live quotes; known once the servers listen. */
  const quoteSites: QuoteSite[] = [];
  // This and the other lists here have to be filled in place. The returned object holds these very
  // arrays, so a new array put in their stead wouldn't reach those who already hold the old one.
  const level2Sites: QuoteSite[] = [];
  const amaServers: { ServerIp: string; ServerPort: number }[] = [];
  /** Numbers of the compliance checks whose orders were sent. */
  const complianceTraces: string[] = [];
  /** What terminals have written down. */
  const clientLog: TradeRow[] = [];
  /** What users have signed. */
  const agreements: { agree_id: string; signer: string; reserve: string }[] = [];
  /** Nobody is logged in any more: terminals log in again, and load what is new. */
  const beginAnew = () => {
    // Pushes was built on logins, so it goes first, while they are still there.
    pushes.beginAnew();
    logins.forget();
  };
  // The order matters: first the old day is written down and the clock moves, then the parts that
  // count by day begin anew, and the sessions end last. It uses dayEnd and securityFiles from
  // below, so it can't run before createFirm has got that far.
  const endDay = () => {
    exchange.endDay(() => {
      // Both records must be taken before clock.end(): clock.today is the key under which the past
      // keeps the day, and afterwards it would name another one.
      past.record(clock.today, past.today());
      dayRecords.record();
      clock.end();
    });
    conditions.beginDay();
    dayEnd.beginDay();
    securityFiles.beginDay();
    // Last, so that terminals which log in again find the new day already prepared.
    beginAnew();
  };
  // Again a circle: dayEnd can call endDay, and endDay calls dayEnd.beginDay().
  const dayEnd = new FirmDayEnd({ clock, exchange, faults, endDay, beginAnew });
  const securityFiles = new SecurityFiles(dayEnd, securities);
  // The type Firm is derived from this object, so a field added or renamed here changes what
  // handlers can take from it. The inner spreads merely group fields; if a name came twice, the
  // later one would win.
  return {
    clock,
    logins,
    plugin,
    settings,
    pushes,
    securities,
    prices,
    projects,
    workflows,
    exchange,
    timerStrategies,
    conditions,
    exportTasks,
    strategies,
    fileService: content.origin,
    etfArbitrage: new EtfArbitrage({ clock, prices, securities }),
    ...{ money, overview, past, dayRecords, logs, tradeTasks, tradeBills },
    contentDesk: new ContentDesk(
      (id, filename, body) => publishUpload(content, id, filename, body),
      () => clock.now(),
      publishBanners(content),
    ),
    featured: new FeaturedLists(() => clock.now()),
    functionCards: new FunctionCards(content.origin),
    files,
    templates,
    baskets,
    partners: new Partners(),
    productShares: new Map<number, { fundshare: number; extfundvalue: number }>(),
    statements: new Statements(clock, exchange.accounts),
    receipts: new ReceiptTasks(projects.map(({ projectid }) => projectid)),
    described: new DescribedBusinesses(),
    ...{
      dictionaries,
      organisations,
      parameters,
      marketDays,
      serviceGroups,
      cronJobs: new CronJobs(),
      businessTimes: new BusinessTimes(),
    },
    ...{ screens, staff },
    combinations: new Combinations(projects),
    accountDesk: new AccountDesk(projects),
    accountChanged,
    operatedAccounts,
    etfFees: new EtfFees(
      () => organisations.rows(),
      (market, stkcode) => isETFStkType(securities.get(market, stkcode)?.stktype ?? ''),
    ),
    strategyLimits: new StrategyLimits(() => organisations.rows()),
    tradeControls: new TradeControls(() => organisations.rows()),
    listing,
    market,
    rankings: new Rankings(clock, prices, market),
    wholeMarket: new WholeMarket(clock, prices, listing, market),
    // Gives the same object for an account on later calls, so what is kept there stays. An account
    // that is asked for the first time gets an empty one. endDay doesn't clear them.
    keptStocksOf(account: string): KeptStocks {
      const kept = keptStocks.get(account) ?? new KeptStocks();
      keptStocks.set(account, kept);
      return kept;
    },
    updates: new Updates(content, faults),
    ...{ quoteSites, level2Sites, amaServers },
    ...{ news, sites, calendar, feedback, beginsAtHome },
    ...{ complianceTraces, agreements, fundAgreements, clientLog },
    ...{ dayEnd, securityFiles, securityTasks: new SecurityTasks() },
    /** The next trading day begins. Every session ends with its day. */
    endDay,
  };
}
