import type { ClientIdLoginStation, PreLoginRow } from '../../base/backend/common/login-answer';
import type { CenterName } from '../../base/core/common/vocabulary/enums';
import { PB_MENU } from '../../base/core/common/vocabulary/menus';
import { webMenuIds } from './web-menus';

// Everyone who may log in to the practice firm: one account of every kind that a login tells apart. All have the same
// password. The README lists them for people.

export const PRACTICE_PASSWORD = 'practice';

export interface SeedUser {
  uid: number;
  /** What the user types. */
  account: string;
  name: string;
  /** Where the account lives. */
  centres: readonly CenterName[];
  orgid: string;
  /** The firm's projects that the user trades: so many, counted from the first, or these. */
  projects: number | readonly number[];
  /** Of accounts with 12 digits: what the login centre says. */
  station?: ClientIdLoginStation;
  preLogin?: Partial<PreLoginRow>;
  mustChangePassword?: boolean;
  /** A session on some other machine is open when the servers start. */
  loggedInElsewhere?: boolean;
  /** The first login has to register the account. */
  unregistered?: boolean;
  roleids?: string;
  /** Trades for others, without the passwords of their accounts. */
  isAgent?: boolean;
  /** What the user does with instructions, by commas; "im" gives them, and so does "ia" where others approve. */
  posts?: string;
  /** What colleagues see while no terminal is logged in for the user. */
  presence?: 'busy' | 'offline';
  /** Works in the back office. */
  isAdmin?: boolean;
  /** Menus that most users do not have. */
  extraMenus?: readonly number[];
}

const north = ['northCentre'] as const;
const south = ['southCentre'] as const;
const both = [...north, ...south];
const colleague = { centres: north, orgid: '1001', projects: 300 };
const trader = { centres: north, orgid: '1001', projects: 12 };

/** Who keeps the firm's records places no instructions. */
const office = { ...colleague, centres: both, posts: 'oa', roleids: '1', isAdmin: true };

const { FAST_INST, SIMPLE_TRADE, T0_TRADE, T0_TRADE_STANDARD_LENDING, T0_TRADE_STANDARD_ALLIN } = PB_MENU;
const research = [PB_MENU.QUANTID, PB_MENU.QXRESEARCHId, ...webMenuIds];
const dayTrading = [FAST_INST, T0_TRADE, T0_TRADE_STANDARD_LENDING, T0_TRADE_STANDARD_ALLIN];

export const SEED_USERS: readonly (SeedUser & { projects: number })[] = [
  { ...trader, uid: 100001, account: '100001', name: '周明远', projects: 600, extraMenus: webMenuIds },
  { ...trader, uid: 100002, account: '100002', name: '林若溪', mustChangePassword: true },
  { ...trader, uid: 100003, account: '100003', name: '何子墨', loggedInElsewhere: true },
  { ...trader, uid: 100004, account: '100004', name: '沈嘉禾', preLogin: { igninfoload: '1' } },
  { ...trader, uid: 100005, account: '100005', name: '顾长风', preLogin: { processmode: '1', flashpush: '1' } },
  { ...trader, uid: 100006, account: '100006', name: '苏念安', projects: 0, preLogin: { tyuser: '1' } },
  { ...trader, uid: 100007, account: '100007', name: '陆一鸣', unregistered: true },
  { ...trader, uid: 100008, account: '100008', name: '叶知秋', extraMenus: [...dayTrading, SIMPLE_TRADE] },
  { ...trader, uid: 100009, account: '100009', name: '秦书言', projects: 300, posts: 'dealer' },
  { ...colleague, uid: 100010, account: '100010', name: '许观澜', posts: 'assessor' },
  { ...colleague, uid: 100011, account: '100011', name: '温如玉', posts: 'assessor', presence: 'busy' },
  { ...colleague, uid: 100012, account: '100012', name: '程万里', posts: 'dealer', presence: 'offline' },
  { ...colleague, uid: 100013, account: '100013', name: '宋时雨', posts: 'ia', extraMenus: research },
  { ...trader, uid: 100014, account: '100014', name: '江一帆', projects: 24, posts: 'im,assessor,dealer' },
  { ...trader, uid: 100015, account: '100015', name: '白露霜', projects: 24, preLogin: { flashpush: '1' } },
  { ...trader, uid: 100016, account: '100016', name: '白若川', isAgent: true },
  { ...trader, uid: 600001, account: '600001', name: '黎海生', centres: south, orgid: '2001', projects: 5 },
  { ...trader, uid: 100101, account: '101000000001', name: '华东一号', station: 'northCentre' },
  { ...trader, uid: 100102, account: '102000000001', name: '华南一号', centres: south, station: 'southCentre' },
  { ...trader, uid: 100103, account: '103000000001', name: '双中心一号', centres: both, station: 'select' },
  { ...trader, uid: 100104, account: '104000000001', name: '分区一号', centres: both, station: 'selectAtp' },
  {
    ...trader,
    uid: 8888,
    account: '8888',
    name: '系统管理员',
    centres: both,
    projects: 300,
    roleids: '8888',
    isAdmin: true,
  },
  { ...office, uid: 80012, account: '80012', name: '高明月' },
  { ...office, uid: 80013, account: '80013', name: '严守一' },
];

export const ORGANISATIONS = [
  { orgid: '1001', orgname: '上海机构业务部' },
  { orgid: '1002', orgname: '北京机构业务部' },
  { orgid: '2001', orgname: '深圳机构业务部' },
];
