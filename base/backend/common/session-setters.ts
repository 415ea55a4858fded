/*
 * Writes what is learned about a session into one shared record and passes part of it on to a
 * mirror for the other windows. The record is changed first and the mirror is told without
 * waiting, so local readers see the new value as soon as a method returns. Some values are merged
 * into the object already there, others replace it whole.
 */
import type { Client } from '../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../shared/common/procedures';
import { processLog } from '../../core/common/process-log';
import type { TradeRow } from '../../core/common/trade/row';
import { PB_MENU } from '../../core/common/vocabulary/menus';
import type { CommonParams, Menus, SessionRecord, UserInfo } from './session-record';

/** Where the session's values go so that other windows know them. */
export type SessionMirror = Client<UtilityProcedures>['user'];

/** Fills the session record, and tells the other windows. A value that is missing changes nothing. */
export abstract class SessionSetters {
  constructor(
    readonly user: SessionRecord,
    private readonly mirror?: SessionMirror,
  ) {}

  abstract emit(event: string, value?: unknown): void;

  bindPBGParams(values: Partial<CommonParams>): void {
    const { user } = this;
    Object.assign(user.PB_GPARAMS, values);
    // The test looks at the values just given, not at the merged parameters: a call that brings
    // only a menu number is merged and ends here.
    if (!Number(values.g_userid) || !values.g_sessionid) return;
    processLog.info(`[userId:${values.g_userid}] session bound`);
    const info = user.PB_USERINFO;
    if (info.ip) return;
    const [, ip = '', mac = ''] = /^IP\[([\d.]*)\]MAC\[([^\]]*)\]LIP/.exec(user.PB_GPARAMS.g_stationaddr) ?? [];
    info.ip = ip;
    info.mac ||= mac;
    this.tell('bindUserInfo', info);
  }

  bindUserinfo(info?: Partial<UserInfo>): void {
    if (!info) return;
    this.tell('bindUserInfo', Object.assign(this.user.PB_USERINFO, info));
  }

  bindAllMenu(menus: Menus): void {
    Object.assign(this.user.ALL_MENU, this.addFakeUserMenu(menus));
  }

  addAllMenuPid(menuid: number | string, pid: unknown): void {
    const menu = this.user.ALL_MENU[menuid];
    if (menu) menu['pid'] = pid;
  }

  /**
   * Merges, so a menu bound earlier stays even when the new set lacks it. The event goes out last,
   * so that listeners find the record filled.
   */
  bindUserMenu(menus?: Menus): void {
    if (!menus) return;
    Object.assign(this.user.PB_USERMENU, this.addFakeUserMenu(menus));
    processLog.info('[bindUserMenu] usermenu', Object.keys(this.user.PB_USERMENU).length);
    this.tell('bindUserMenu', this.user.PB_USERMENU);
    this.emit('bindUserMenu');
  }

  /**
   * An empty list leaves the earlier projects standing. The record keeps the bare pids, while the
   * mirror gets the whole rows.
   */
  bindCanTradePid(projects: readonly { pid: unknown }[] = []): void {
    if (!projects.length) return;
    this.user.PB_CANTRADEPID = projects.map(({ pid }) => pid);
    this.tell('bindCanTradePid', projects);
  }

  bindServerGroup(groups?: SessionRecord['VELTA_SERVER_GROUP']): void {
    if (groups) this.replace('VELTA_SERVER_GROUP', groups, 'bindServerGroup');
  }

  bindSysInitStatus(status?: TradeRow): void {
    if (status) this.replace('VELTA_SYS_INIT_STATUS', status, 'bindSysInitStatus');
  }

  bindPidCounts(counts?: Partial<SessionRecord['VELTA_PID_COUNTS']>): void {
    if (counts) this.tell('bindPidCounts', Object.assign(this.user.VELTA_PID_COUNTS, counts));
  }

  /**
   * Only undefined and null count as missing; a plain truth test would drop 0, which has to
   * replace an earlier filter.
   */
  bindFixUserFilter(filter?: unknown): void {
    if (filter !== undefined && filter !== null) this.replace('VELTA_FIX_USER_FILTER', filter, 'bindFixUserFilter');
  }

  bindUserOrg(organisations: SessionRecord['PB_USERORG'] = []): void {
    if (organisations.length) this.user.PB_USERORG = organisations;
  }

  bindTradeInfo(info?: TradeRow): void {
    Object.assign(this.user.VELTA_FIXED_INCOME_TRADE_INFO, info);
  }

  /** Menus that everyone has, whatever the back end grants. */
  addFakeUserMenu(menus: Menus): Menus {
    // The entries are written into the object passed in, which is also returned. This one keeps
    // its granted fields and gets only a caption, while the three below are replaced whole.
    const management = PB_MENU.MANAGEMENT_CENTER_WEB + 1;
    menus[management] = { ...menus[management], menucaption: '管理中心' };
    menus[PB_MENU.HOMEPAGE] = fixedMenu(PB_MENU.HOMEPAGE, 'HOME', '首页');
    menus[PB_MENU.DEFAULT] = fixedMenu(PB_MENU.DEFAULT, 'DEFAULT', '默认');
    menus[BUSINESS] = {
      ...{ libname: '', linkplugins: '0', menucaption: '业务办理', menuid: BUSINESS, menupos: '', menutype: '2' },
      ...{ pid: 99007010, targeturl: '' },
    };
    return menus;
  }

  private replace<K extends keyof SessionRecord>(member: K, value: SessionRecord[K], procedure: keyof SessionMirror) {
    this.user[member] = value;
    this.tell(procedure, value);
  }

  private tell(procedure: keyof SessionMirror, value: unknown): void {
    // Without a mirror the whole chain is skipped, the catch included. A failed call is only
    // logged, and the local record keeps its change.
    this.mirror?.[procedure].mutate(value).catch((error) => {
      processLog.error(`[PBAgent] ${procedure} did not reach the other windows`, error);
    });
  }
}

const BUSINESS = 9000000000;

function fixedMenu(menuid: number, menupos: string, menucaption: string): TradeRow {
  return { libname: '', menuid, menupos, menutype: '1', menucaption };
}
