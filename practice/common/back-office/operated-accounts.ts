/*
 * Two separate states of an account are kept on the host's own Project objects and changed there
 * in place: agency, by keep and forget, and isFrozen, by unfreeze. Each change leaves a trace in
 * this instance, a note or a step, and then tells the host through changed. Refused requests
 * change nothing and come back with the reason. Lists are built afresh from the projects at each
 * call.
 */
import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { assetRow, clientOf, fundAccountOf } from '../base-info/accounts';
import type { Moment } from '../moment';
import type { Project } from '../seed-projects';

// Accounts as operators keep them: which of them agents trade without a password, and which are frozen.

export interface Operator {
  readonly uid: number;
  readonly name: string;
}

interface OperatedHost {
  readonly projects: readonly Project[];
  moment(): Moment;
  isPassword(project: Project, password: string | undefined): boolean;
  /** Terminals have another account now. */
  changed(projectid: number): void;
}

export class OperatedAccounts {
  /** Who gave the firm a password last, and when. */
  private readonly notes = new Map<number, TradeRow>();
  /** What was frozen and freed, the last first. */
  private readonly steps: TradeRow[] = [];

  constructor(private readonly host: OperatedHost) {}

  /** Those whose password the firm keeps. Nothing asked for means all. */
  free({ orgid, fundacct }: TradeRow): TradeRow[] {
    const [orgs, accounts] = [splitList(orgid), splitList(fundacct)];
    return this.host.projects
      .filter(({ agency }) => agency !== 'none')
      .map((project) => this.row(project))
      .filter(
        (row) =>
          (!orgs.length || orgs.includes(textOf(row['orgid']))) &&
          (!accounts.length || accounts.includes(textOf(row['fundacct']))),
      );
  }

  /** Those that may get one. */
  offered(): TradeRow[] {
    return this.host.projects.filter(({ agency }) => agency === 'none').map((project) => this.row(project));
  }

  /** Keeps a password. Answers why it doesn't. */
  keep(fundacct: unknown, password: string | undefined, isNew: boolean, by: Operator): string {
    const project = this.find(fundacct);
    if (!project) return `资金账号不存在：${textOf(fundacct)}`;
    // Both mismatches are refused: isNew for an account that isn't 'none', and a later change for
    // one that is. An account whose agency is 'frozen' passes as a change, and set then makes it
    // 'open', which also clears its remark in row.
    if (isNew !== (project.agency === 'none')) return isNew ? '该账号已是免密账号' : '该账号不是免密账号';
    if (!password) return '免密交易密码不能为空';
    // The password goes no further than this check; what remains of it here is the agency 'open'.
    if (!this.host.isPassword(project, password)) return '柜台交易密码错误';
    this.set(project, 'open', by);
    return '';
  }

  forget(fundacct: unknown, by: Operator): string {
    const project = this.find(fundacct);
    if (!project || project.agency === 'none') return '该账号不是免密账号';
    this.set(project, 'none', by);
    return '';
  }

  /** Of those that are asked for, the frozen ones. */
  frozen(accounts: unknown): TradeRow[] {
    // These are projectids, not fund accounts as in free, and an empty list yields no rows instead
    // of all.
    const asked = new Set(splitList(accounts));
    return this.host.projects
      .filter(({ projectid, isFrozen }) => isFrozen && asked.has(String(projectid)))
      .map((project) => {
        const { projectid, projectname, fundid, fundname } = project;
        const account = { fundacct: fundAccountOf(project), exfundacct: fundAccountOf(project) };
        return { projectid, projectname, fundid, fundname, ...account, custid: clientOf(project), isFreeze: '1' };
      });
  }

  /** What became of each. */
  unfreeze(accounts: unknown, by: Operator): TradeRow[] {
    return splitList(accounts).map((projectid) => {
      const project = this.host.projects.find((one) => String(one.projectid) === projectid);
      const errmsg = !project ? '资产单元不存在' : project.isFrozen ? '' : '资产单元未冻结';
      // One id that fails doesn't stop the rest: each gets its own row, in the order asked.
      if (!project || errmsg) return { projectid, errorcode: -1, errmsg };
      project.isFrozen = false;
      const { date, time } = this.host.moment();
      const step = { fundacct: fundAccountOf(project), opertype: '解冻', operdate: date, opertime: time };
      // Put in front, so that stepsOf, which only filters, also answers the latest first.
      this.steps.unshift({ ...step, operid: by.uid, opername: by.name, remark: '' });
      this.host.changed(project.projectid);
      return { projectid, errorcode: 0, errmsg: '' };
    });
  }

  /** What was done with an account. */
  stepsOf(fundacct: unknown): TradeRow[] {
    return this.steps.filter((step) => textOf(step['fundacct']) === textOf(fundacct));
  }

  private find(fundacct: unknown): Project | undefined {
    return this.host.projects.find((project) => fundAccountOf(project) === textOf(fundacct));
  }

  private set(project: Project, agency: Project['agency'], by: Operator): void {
    const { date, time } = this.host.moment();
    project.agency = agency;
    // One note per project, replaced each time. forget comes through here as well, so the note may
    // name who ended the arrangement, and offered shows it.
    this.notes.set(project.projectid, { mm_upd_operid: by.uid, mm_upd_date: date, mm_upd_time: time });
    // Comes last, so a host that reads the account in response finds the new agency and note.
    this.host.changed(project.projectid);
  }

  private row(project: Project): TradeRow {
    const { projectid, orgid, fundacct, exfundacct, pathtype, mm_status } = assetRow(project);
    // The blanks come first so that a note overrides them; an account without a note still has all
    // three columns.
    const told = { mm_upd_operid: '', mm_upd_date: '', mm_upd_time: '', ...this.notes.get(project.projectid) };
    const status = project.isFrozen ? '1' : '0';
    // Agency 'frozen' is not isFrozen: such an account can show status '0' together with this
    // remark.
    const remark = project.agency === 'frozen' ? '柜台密码已变更' : '';
    return { projectid, orgid, fundacct, exfundacct, pathtype, status, mm_status, remark, ...told };
  }
}
