/*
 * Turns the state of the firm into the tables a terminal keeps: securities, accounts, staff,
 * parameters, dictionaries and market days. Most handlers take one part of the firm, pass it to a
 * row builder and wrap the result in `sets`. Those about accounts first go through `projectsOf`,
 * which keeps to the user's own projects, and securities asked for by market or code go through
 * `fits`. What does not match is left out of the answer; only an unknown cache name is refused.
 */
import type { BaseInfoFilesAnswer } from '../../../base/backend/common/base-info/files';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { SYS_PARAMS } from '../../../base/core/common/vocabulary/sys-params';
import { rowsToObjects } from '../../../base/schema/common/convert';
import { algorithmDescriptions, allDescriptions } from '../../common/algorithms';
import { departmentsOf } from '../../common/back-office/staff-records';
import { jobs } from '../../common/back-office/user-batches';
import {
  assetRowFor,
  combRows,
  fundAccountLink,
  fundAccountRow,
  fundRows,
  shareholderRows,
} from '../../common/base-info/accounts';
import { businessErrorRows, monitoredRows, reitsRows, secretaryRows, watchedRows } from '../../common/base-info/lists';
import { algorithmRows, auctionRows } from '../../common/base-info/parameters';
import { bondTable, futuresTable, isOption, isStock, optionTable, stockTable } from '../../common/base-info/securities';
import { hasBondInfo } from '../../common/bonds/terms';
import { hongKongRates } from '../../common/exchange/currency';
import { quotasOf } from '../../common/exchange/subscriptions';
import { level2Account, quoteLevels } from '../../common/level2-accounts';
import { momentAt } from '../../common/moment';
import type { Security } from '../../common/securities';
import { type Project, projectIds } from '../../common/seed-projects';
import { siteParameters } from '../../common/web-menus';
import { type Handlers, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

/** What a terminal loads after the login. Large sets lie on the content server too. */
export const baseInfoHandlers: Handlers = {
  [PB_LBM.BASE_INFO_CDN_CONFIG](_call, { files }) {
    // This answer has a shape of its own, so it is returned as a whole `body` and not as sets. The
    // list of files is asked for anew at each call.
    const body: BaseInfoFilesAnswer = { errorCode: '0', errorMsg: '', data: { enabled: true, files: files() } };
    return { body };
  },

  [PB_LBM.QUERY_STOCK_INFO]: ({ params }, { securities }) => ({
    sets: [stockTable(securities.of((security) => isStock(security) && fits(security, params)))],
  }),
  [PB_LBM.QUERY_BOND_INFO]: ({ params }, { securities }) => ({
    sets: [bondTable(securities.of((security) => hasBondInfo(security) && fits(security, params)))],
  }),
  // The pairs of market and code arrive packed as a table in `batchstk`. Pairs that name no
  // security, or one without bond data, drop out, so there may be fewer rows than were asked for;
  // the order of the request is kept.
  [PB_LBM.QUERY_BONDINFO]({ params }, { securities }) {
    const wanted = rowsToObjects(params.batchstk).map(({ market, stkcode }) =>
      securities.get(textOf(market), textOf(stkcode)),
    );
    return {
      sets: [bondTable(wanted.filter((security) => security !== undefined && hasBondInfo(security)) as Security[])],
    };
  },
  [PB_LBM.QUERY_FUTURES_INFO]: ({ params }, { securities }) => ({
    sets: [futuresTable(securities.of((security) => security.stktype === 'f' && fits(security, params)))],
  }),
  // Unlike the queries above, this one reads no parameters and gives all options.
  [PB_LBM.QUERY_STOCKOPTION_INFO]: (_call, { securities }) => ({ sets: [optionTable(securities.of(isOption))] }),
  [PB_LBM.QUERY_STOCK_INFO_STOP_FLAG](_call, { securities }) {
    const suspended = securities.of(({ isSuspended }) => isSuspended);
    return { sets: [suspended.map(({ market, code }) => ({ market, stkcode: code, stopflag: 'T' }))] };
  },
  [PB_LBM.QUERY_STOCK_INFO_TYPE](_call, { securities }) {
    // Market and type are joined into one text because a Set compares objects by identity and
    // would keep duplicates. The destructuring below takes the first two characters apart again,
    // '1f' into '1' and 'f', so both parts must be one character long.
    const kinds = new Set(securities.all.map(({ market, stktype }) => `${market}${stktype}`));
    return { sets: [[...kinds].map(([market, stktype]) => ({ market, stktype, trdid: '0', trdname: '正常交易' }))] };
  },

  /** What there is by name, or the rows of one. */
  [PB_LBM.GET_SYS_CACHE_CONFIG]({ params, session }, firm) {
    const projects = projectsOf(session, firm);
    // Each name leads to a caption and a function. The rows are built only when that function is
    // called, so listing the names costs no work on accounts or users. A new cache needs only an
    // entry here to be listed and answered.
    const caches: Readonly<Record<string, readonly [string, () => readonly object[]]>> = {
      '@org': ['机构', () => firm.organisations.rows()],
      '@role': ['角色', () => firm.staff.roles.map(({ roleid, rolename, orgid }) => ({ roleid, rolename, orgid }))],
      '@job': ['岗位', () => jobs],
      '@sysparam': ['系统参数', () => firm.parameters.named()],
      '@fund': ['产品', () => fundRows(projects)],
      '@asset': ['资产单元', () => projects.map(assetRowFor(session.user))],
      '@fundacct': [
        '资金账户',
        () => (session.user.isAdmin ? firm.accountDesk.accounts : projects.map(fundAccountRow)),
      ],
      '@broker': ['经纪商', () => firm.accountDesk.brokers],
      '@brokerorg': ['营业部', () => firm.accountDesk.branches],
      '@fundacctlink': ['资产单元与资金账户', () => projects.map(fundAccountLink)],
      '@comb': ['组合', () => [...firm.combinations.all, ...combRows(projects)]],
      '@dept': ['部门', () => departmentsOf(firm.organisations.rows())],
      '@user': [
        '用户',
        () =>
          firm.staff.users.map(({ uid, account, name, orgid }) => ({
            userid: uid,
            usercode: account,
            username: name,
            orgid,
          })),
      ],
    };
    const name = textOf(params['cachename']);
    // Without a name the answer is the directory of caches, with their captions.
    if (!name)
      return { sets: [Object.entries(caches).map(([cachename, [cachecaption]]) => ({ cachename, cachecaption }))] };
    return caches[name] ? { sets: [caches[name][1]()] } : refuse(-1, `没有此缓存：${name}`);
  },
  // A projectid narrows the user's projects to one; one that is not his gives an empty set.
  [PB_LBM.CACHE_ASSET]: ({ params, session }, firm) => ({
    sets: [projectsOf(session, firm, params.projectid).map(assetRowFor(session.user))],
  }),
  [PB_LBM.ALL_RIGHT_ASSET]: ({ session }, firm) => ({
    sets: [projectsOf(session, firm).map(assetRowFor(session.user))],
  }),
  [PB_LBM.CACHE_FUND]: ({ session }, firm) => ({ sets: [fundRows(projectsOf(session, firm))] }),
  // Quotas are read from the exchange's account of each project, so every project shown must have
  // an account there.
  [PB_LBM.CACHE_STKHOLDER]: ({ session }, firm) => ({
    sets: [shareholderRows(projectsOf(session, firm), (id) => quotasOf(firm.exchange.accounts.get(id)!))],
  }),
  [PB_LBM.QUERY_WORK_FLOW_ONLINE]({ session }, firm) {
    // Users with at least one open line. The Set merges several logins of the same user, and
    // `rowsFor` asks it who is present.
    const there = new Set(firm.logins.all().flatMap(({ user, line }) => (line?.isOpen ? user.uid : [])));
    return { sets: firm.workflows.rowsFor(projectsOf(session, firm), session.user.uid, (uid) => there.has(uid)) };
  },
  /** Whom the firm chooses next. */
  [PB_LBM.QUERY_PROCESSOR]({ params }, { workflows }) {
    const { projectid, bsflags, markets, userid, transferlocation } = params;
    const way = {
      projectid: numberOf(projectid),
      bsflag: textOf(bsflags),
      market: textOf(markets),
      uid: numberOf(userid),
    };
    // The next step is asked for only where the project has a workflow. Without one, or when the
    // step names no users, the set is empty and nothing is refused.
    const step = workflows.of(way.projectid).length ? workflows.next(way, numberOf(transferlocation), 0) : undefined;
    const users = step && 'users' in step ? step.users : [];
    return { sets: [users.map(({ userid, username }) => ({ orderoperid: userid, username }))] };
  },

  // Joins the parameters stored for the user's organisation with those that depend on this server
  // or on the user. Each paramvalue built here is text, so lists and objects are written as JSON.
  // Object.entries turns the ids into strings, which is why they pass through Number again before
  // they are sent.
  [PB_LBM.SYS_PARAM]: (
    { session },
    { parameters, fileService, quoteSites, level2Sites, amaServers, beginsAtHome, past },
  ) => ({
    sets: [
      [
        ...parameters.valuesFor(session.user.orgid, session.user.isAdmin),
        { paramid: SYS_PARAMS.CloudSiteAddress, paramvalue: JSON.stringify({ site: quoteSites }) },
        { paramid: SYS_PARAMS.SPLIT_DATE, paramvalue: String(past.splitDate) },
        { paramid: SYS_PARAMS.HOMEPAGE_VISIBLE, paramvalue: beginsAtHome ? '1' : '0' },
        ...Object.entries({
          [SYS_PARAMS.QUOTE_EXCHANGE_CONFIG]: quoteLevels(session.user),
          [SYS_PARAMS.LEVEL2_LOGININFO]: level2Account(session.user.uid, 'ama'),
          [SYS_PARAMS.LV2PLUS_LOGININFO]: level2Account(session.user.uid, 'plus'),
          [SYS_PARAMS.LV2PLUS_WS_ADDRESS]: { site: level2Sites },
          [SYS_PARAMS.AMA_UMSINFO]: amaServers,
          [SYS_PARAMS.AMA_USERINFO]: level2Account(session.user.uid, 'ama'),
        }).map(([paramid, value]) => ({ paramid: Number(paramid), paramvalue: JSON.stringify(value) })),
        { paramid: SYS_PARAMS.OBOP_FILE_SERVICE_URL, paramvalue: fileService },
        { paramid: SYS_PARAMS.FILE_SERVICE_URL, paramvalue: fileService },
        ...siteParameters(fileService),
      ],
    ],
  }),
  [PB_LBM.QUERY_DICT]: (_call, { dictionaries }) => ({ sets: [dictionaries.rows()] }),
  [PB_LBM.QUERY_EXPIREDATE]: (_call, { marketDays }) => ({ sets: [marketDays.rows()] }),
  [PB_LBM.CONTINUOUS_AUCTION_TIME]: () => ({ sets: [auctionRows] }),
  [PB_LBM.DEFAULT_SHOW_ALGO_QUERY]: () => ({ sets: [algorithmRows] }),
  [PB_LBM.QUERY_UNIVERSAL_CONFIG]({ params }, { described }) {
    // DEBUG is tested first, so it wins even when simplify_algo_flag is set.
    if (params.config_type === 'DEBUG') return { sets: [described.rows()] };
    return {
      sets: [params.simplify_algo_flag === '1' ? allDescriptions() : algorithmDescriptions(textOf(params.config_type))],
    };
  },
  // Both markets get the same pair of rates, written with four decimals: 0.9 would be sent as
  // '0.9000'.
  [PB_LBM.QUERY_HK_EXCHANGE_RATE]: (_call, { clock }) => ({
    sets: [
      ['8', 'G'].map((market) => ({
        market,
        money_type: '2',
        // terminals warn of an older one
        sync_date: clock.today,
        buyrate: hongKongRates.buy.toFixed(4),
        salerate: hongKongRates.sale.toFixed(4),
      })),
    ],
  }),
  [PB_LBM.SYS_STATUS](_call, { clock }) {
    const { date: phydate, time } = momentAt(clock.now());
    // As a number the time loses its leading zero, so 93005 is padded to '093005'. Physical and
    // business date are the same day here.
    const systime = String(time).padStart(6, '0');
    return { sets: [[{ phydate, busidate: phydate, systime, status: '1' }]] };
  },

  [PB_LBM.QUERY_RISKREITS]: (_call, { securities }) => ({ sets: [reitsRows(securities)] }),
  [PB_LBM.MONITOR_STOCK_QUERY]: (_call, { securities, clock }) => ({ sets: [watchedRows(securities, clock.now())] }),
  [PB_LBM.ORDER_MONITOR_STOCK_QUERY]: (_call, { securities }) => ({ sets: [monitoredRows(securities)] }),
  [PB_LBM.PELLMAR_RISK_QUERY]: ({ session }, firm) => ({ sets: [secretaryRows(projectsOf(session, firm))] }),
  [PB_LBM.QUERY_BUSI_ERRCODE]: () => ({ sets: [businessErrorRows] }),
  [PB_LBM.QUERY_STATIC_FILE_INFO]: (_call, { templates }) => ({ sets: [[...templates()]] }),
};

/** A query may name a market, and codes in it separated by commas. */
function fits({ market, code }: Security, { market: wanted, stkcode }: TradeRow): boolean {
  // An empty filter fits everything. Codes are compared whole: '600000,600004' fits these two,
  // while '60000' fits neither, and a space after the comma would spoil the match. The market is a
  // single value.
  return (!wanted || market === textOf(wanted)) && (!stkcode || textOf(stkcode).split(',').includes(code));
}

function projectsOf({ user }: Session, { projects }: Firm, one?: unknown): Project[] {
  const own = new Set(projectIds(user.projects));
  // The user's own projects are the limit even when `one` is given; an empty or zero `one` means
  // all of them.
  return projects.filter(({ projectid }) => own.has(projectid) && (!one || projectid === Number(one)));
}
