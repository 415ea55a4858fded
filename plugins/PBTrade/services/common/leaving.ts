import { LangUtil } from '@ob/trade';

export interface Leaving {
  readonly closeSystem: boolean;
  readonly isAgreed?: boolean;
}

/** What goes on in the background, and ends with the user's session. */
export interface RunningWork {
  readonly hedges: number;
  readonly chases: number;
  /** Pieces of large orders in options that are still to go out. */
  readonly pieces: number;
  /** Rows of sheets that are being sent. */
  readonly rows: number;
  /** Orders that go out one after the other, as pledged bonds that are taken back. */
  readonly queued: number;
  /** Orders that were sent. They don't end with the session, and nobody hears of them then. */
  readonly unanswered: number;
  /** Users' own strategies, which run at the firm; nothing when it doesn't say how many. */
  readonly strategies: number | undefined;
  /** Files of orders, and of tasks. */
  readonly imports: FileWork;
  readonly tasks: FileWork;
}

export interface FileWork {
  readonly waiting: number;
  readonly processing: number;
  readonly isScanning: boolean;
}

export interface LeaveQuestion {
  readonly title: string;
  readonly text: string;
  /** Kinds of work that go on, each with the lines that say how much. */
  readonly rows: readonly { name: string; counts: readonly string[] }[];
}

/** Nothing where the user has agreed already, and nothing runs. */
export function leaveQuestion(
  { closeSystem, isAgreed }: Leaving,
  { hedges, chases, pieces, rows: sheets, queued, unanswered, strategies, imports, tasks }: RunningWork,
): LeaveQuestion | undefined {
  const rows = [
    { name: '期现单', counts: hedges ? [`${hedges}条`] : [] },
    { name: '自动追单', counts: chases ? [`${chases}条`] : [] },
    { name: '期权拆单', counts: pieces ? [`待发送${pieces}笔`] : [] },
    { name: '批量下单', counts: queued ? [`待发送${queued}笔`] : [] },
    { name: '表格导入', counts: sheets ? [`正在处理${sheets}条`] : [] },
    { name: '文件单扫描', counts: imports.isScanning ? ['自动扫描中'] : [] },
    { name: '委托导入', counts: countsOf(imports) },
    { name: '策略单扫描', counts: tasks.isScanning ? ['自动扫描中'] : [] },
    { name: '策略单导入', counts: countsOf(tasks) },
  ].filter(({ counts }) => counts.length);
  if (isAgreed && !rows.length) return undefined;
  const text = closeSystem ? '确定要退出当前系统?' : '确定要退出当前用户?';
  const left = [
    strategies && `${strategies}个策略实例在策略平台运行，退出后继续交易。`,
    strategies === undefined && '策略实例是否在运行未知，在运行的退出后继续交易。',
    unanswered && `${unanswered}笔指令已发出，尚无应答，退出后仍可能成交。`,
  ].filter(Boolean);
  return {
    title: closeSystem ? '系统退出' : LangUtil.Lang('LoginOut'),
    text: left.join('') + (rows.length ? '您后台现有以下指令在运行中, 是否对所有进程进行终止？' : text),
    rows,
  };
}

const countsOf = ({ waiting, processing }: FileWork) =>
  waiting || processing ? [`未处理${waiting}条`, `正在处理${processing}条`] : [];
