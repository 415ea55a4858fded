/*
 * Answers for the daily interface files of the two markets and for the timed tasks that load them.
 * One table of kinds feeds both classes. SecurityFiles checks a request to load a kind, then hands
 * the steps and a standing object to the firm's work, and its rows are read from those same
 * standings. SecurityTasks starts its own list from the table and lets it be changed by hand. The
 * classes share nothing but the table, so a task's pass_flag doesn't follow a load.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { FINISH_FLAG, WORK_STATE } from '../../../base/core/common/vocabulary/codes';
import { marketType } from '../../../base/core/common/vocabulary/codes/markets';
import type { Securities } from '../securities';
import type { FirmDayEnd, Standing, WorkPart } from './day-end';

// How the firm's securities get into its systems each morning: from files of the exchanges, by hand or by tasks.

const { sh, sz } = marketType;
/**
 * Loads, standings and tasks find their kind by pathid, so it must stay unique. Where isKept is
 * false, as for 103, a load has to bring the file's content with it.
 */
const kinds: readonly { pathid: number; pathid_s: string; market: string; file: string; isKept: boolean }[] = [
  { pathid: 101, pathid_s: '上海证券基础信息', market: sh, file: 'cpxx0101.txt', isKept: true },
  { pathid: 102, pathid_s: '上海债券信息', market: sh, file: 'zqxx0101.txt', isKept: true },
  { pathid: 103, pathid_s: '上海ETF清单', market: sh, file: 'etf0101.txt', isKept: false },
  { pathid: 201, pathid_s: '深圳证券基础信息', market: sz, file: 'securities.xml', isKept: true },
  { pathid: 202, pathid_s: '深圳ETF清单', market: sz, file: 'pcf.xml', isKept: true },
  { pathid: 203, pathid_s: '深圳债券信息', market: sz, file: 'bonds.dbf', isKept: true },
];

export class SecurityFiles {
  /**
   * By pathid. A kind without an entry counts as open, at 0 percent.
   */
  private readonly standings = new Map<number, Standing>();

  constructor(
    private readonly work: Pick<FirmDayEnd, 'work'>,
    private readonly securities: Securities,
  ) {}

  beginDay(): void {
    this.standings.clear();
  }

  kinds(): TradeRow[] {
    return kinds.map(({ pathid, pathid_s, market }, index) => ({ xh: index + 1, pathid, pathid_s, market }));
  }

  rows(): TradeRow[] {
    return kinds.map(({ pathid, market, file, isKept }) => {
      const { status = FINISH_FLAG.open, percent = 0, state = '', remark = '' } = this.standings.get(pathid) ?? {};
      // Done gives '0' and failed '2'; every other status, open included, falls through to '1'.
      const passflag = { [FINISH_FLAG.done]: '0', [FINISH_FLAG.failed]: '2' }[status] ?? '1';
      const more = { pathtype: '0', fileflag: '1', valid: isKept ? '1' : '0' };
      const isRunning = state === WORK_STATE.running;
      return {
        pathid,
        market,
        path: `/interface/${file}`,
        passflag,
        percent,
        isrunning: isRunning ? '1' : '0',
        remark,
        ...more,
      };
    });
  }

  /** From what the terminal sends, or the file that the firm has. */
  load(params: TradeRow, funcid: number): readonly WorkPart[] | string {
    const kind = kinds.find(({ pathid }) => pathid === Number(params['pathid']));
    if (!kind || kind.market !== textOf(params['market'])) return `接口不存在：${textOf(params['pathid'])}`;
    const content = textOf(params['filecontent']);
    const isSent = textOf(params['initmode']) === '3';
    // Content must come with initmode 3 and with no other mode; either one alone is refused.
    if (isSent !== Boolean(content)) return 'initmode与文件内容不符';
    // Counts characters of the text as it was sent, not decoded bytes. Without content filelen
    // must still be 0, as a missing one becomes NaN and never matches.
    if (content.length !== Number(params['filelen'])) return '文件长度不符';
    if (!isSent && !kind.isKept) return '服务器上没有该文件';
    // A kind that was loaded before keeps its object. The map and the work hold the same one, so
    // rows shows whatever is written to it.
    const standing = this.standings.get(kind.pathid) ?? { status: FINISH_FLAG.open };
    if (standing.state === WORK_STATE.running) return '该接口正在初始化';
    this.standings.set(kind.pathid, standing);
    const count = this.securities.of(({ market }) => market === kind.market).length;
    // Four characters are told as three bytes, so 1000 characters read as 750.
    const from = isSent ? `已收到文件${Math.floor((content.length * 3) / 4)}字节` : '已读取服务器文件';
    return this.work.work(funcid, [from, `证券${count}只`, `${kind.pathid_s}初始化完成`], standing, () => {});
  }
}

/** Loads what is due by itself. */
export class SecurityTasks {
  /**
   * Times are HHMMSS as numbers, five minutes apart: 73000, 73500, up to 75500 for the sixth. A
   * seventh kind would get 76000, which is no time, and would find no pass_flag in the list.
   */
  private readonly tasks: TradeRow[] = kinds.map(({ pathid, pathid_s, market }, index) => ({
    ...{ taskid: index + 1, taskname: pathid_s, market, pathid, begintime: 73000 + index * 500, endtime: 91000 },
    // one went wrong today, one isn't used any more
    ...{ pass_flag: ['1', '1', '2', '0', '4', '0'][index], status_ext: index === 5 ? '0' : '1', stopflag: '0' },
    remark: index === 2 ? '文件不存在' : '',
  }));

  rows({ market, taskname }: TradeRow): TradeRow[] {
    return this.tasks.filter(
      (task) =>
        (!textOf(market) || task['market'] === market) && textOf(task['taskname']).includes(textOf(taskname).trim()),
    );
  }

  change(params: TradeRow): string {
    const at = this.tasks.findIndex(({ taskid }) => taskid === Number(params['taskid']));
    const action = textOf(params['action']);
    if (action === 'D' && at >= 0) this.tasks.splice(at, 1);
    if (action === 'D') return at < 0 ? '任务不存在，可能已被删除' : '';
    if (action !== 'A' && action !== 'U') return `操作类型${action}有误`;
    const kind = kinds.find(({ pathid }) => pathid === Number(params['pathid']));
    if (!kind) return `业务类别不存在：${textOf(params['pathid'])}`;
    const times = [textOf(params['begintime']), textOf(params['endtime'])];
    // Six digits are needed: 073000 passes, 73000 doesn't. The result is compared with undefined
    // because a missing time is '' and has to be refused, too.
    const wrong = times.find((time) => !/^([01]\d|2[0-3])[0-5]\d[0-5]\d$/.test(time));
    if (wrong !== undefined) return `时间格式应为HHMMSS：${wrong}`;
    const [begintime, endtime] = times.map(Number) as [number, number];
    if (!(begintime < endtime)) return '开始时间必须早于截止时间';
    const { market, pathid } = kind;
    const given = {
      taskname: textOf(params['taskname']),
      market,
      pathid,
      begintime,
      endtime,
      remark: params['remark'],
    };
    if (action === 'U' && at < 0) return '任务不存在，可能已被删除';
    // The task's number, pass_flag and stopflag stay as they were.
    if (action === 'U') Object.assign(this.tasks[at]!, given, { status_ext: params['status_ext'] });
    else {
      // One above the highest, or 1 for an empty list. When the last task is deleted, its number
      // is given again.
      const taskid = Math.max(0, ...this.tasks.map((task) => Number(task['taskid']))) + 1;
      this.tasks.push({ taskid, ...given, pass_flag: '0', status_ext: '1', stopflag: '0' });
    }
    return '';
  }

  switchAll(stopflag: string): string {
    if (stopflag !== '0' && stopflag !== '1') return `stopflag有误：${stopflag}`;
    for (const task of this.tasks) task['stopflag'] = stopflag;
    return '';
  }
}
