import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import type { Clock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { type TradeRow, textOf } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { requestUrl } from '../../base/core/node/request-url';
import { type ExportRecord, exportStates } from '../../base/exports/common/export-records';
import type { Exchange } from '../common/exchange/exchange';
import { projectIds } from '../common/seed-projects';
import { sendJson } from './http';
import type { Logins, Session } from './logins';
import type { Pushes } from './pushes';

/** A file takes so many milliseconds. */
const WRITING = 3000;
export const DOWNLOAD = '/obop/download';

/** What can be exported, by the interface that answers it, from the day's books. */
const contents: Readonly<Record<number, (exchange: Exchange) => Iterable<TradeRow>>> = {
  [PB_LBM.ATP_TRADE_ORDER_TODAY_EXPORT]: ({ orders }) => orders.values(),
  [PB_LBM.ATP_TRADE_MATCH_TODAY_EXPORT]: ({ matches }) => matches.values(),
  [PB_LBM.ATP_MARGIN_CONTRACT_EXPORT]: ({ credit }) => credit.contracts.values(),
  [PB_LBM.HTS_TRADE_ORDER_TODAY_EXPORT]: ({ orders }) => orders.values(),
  [PB_LBM.HTS_TRADE_MATCH_TODAY_EXPORT]: ({ matches }) => matches.values(),
  [PB_LBM.HTS_MARGIN_CONTRACT_EXPORT]: ({ credit }) => credit.contracts.values(),
};

/** The firm's own exports: files that it packs for a user, and keeps for him alone. */
export class ExportTasks {
  private readonly records = new Map<number, ExportRecord[]>();
  private readonly files = new Map<string, { uid: number; text: string }>();
  private last = 0;

  constructor(
    private readonly clock: Clock,
    private readonly logins: Logins,
    private readonly pushes: Pushes,
    private readonly exchange: () => Exchange,
  ) {}

  /** Of today, the newest first. Each user has begun some in the morning. */
  of(session: Session): readonly ExportRecord[] {
    if (!this.records.has(session.user.uid)) {
      this.add(session, PB_LBM.ATP_TRADE_MATCH_TODAY_EXPORT, '历史成交', { remark: '数据量超过上限，请缩小日期范围' });
      this.finish(session, this.add(session, PB_LBM.ATP_MARGIN_CONTRACT_EXPORT, '两融合约'), false);
      this.create(session, { export_interface_id: PB_LBM.ATP_TRADE_ORDER_TODAY_EXPORT, file_name: '当日委托' });
    }
    return this.records.get(session.user.uid)!;
  }

  /** Why it isn't begun, or ''. */
  create(session: Session, task: TradeRow): string {
    const [id, name] = [Number(task['export_interface_id']), textOf(task['file_name'])];
    if (!contents[id]) return `export_interface_id不支持导出：${task['export_interface_id']}`;
    if (!name) return 'file_name不能为空';
    const record = this.add(session, id, name);
    this.clock.after(WRITING, () => this.finish(session, record, true));
    return '';
  }

  private add({ user }: Session, id: number, name: string, { remark = '' } = {}): ExportRecord {
    const now = new Date(this.clock.now());
    const record = {
      ...{
        msgid: `${id}-${++this.last}`,
        file_name: `${name}_${formatDate('yyyyMMddhhmmss', now)}`,
        file_suffix: 'csv',
      },
      ...{ file_path: '', export_status: remark ? exportStates.failed : exportStates.running, remark },
      create_time: formatDate('hhmmss', now),
    };
    this.records.set(user.uid, [record, ...(this.records.get(user.uid) ?? [])]);
    return record;
  }

  private finish(session: Session, record: ExportRecord, isTold: boolean): void {
    const { uid, projects } = session.user;
    const own = new Set(projectIds(projects));
    const rows = [...contents[Number.parseInt(record.msgid, 10)]!(this.exchange())];
    const lines = rows.filter(({ projectid }) => own.has(Number(projectid))).map((row) => Object.values(row).join());
    const file_path = `/exports/${uid}/${record.msgid}`;
    this.files.set(file_path, { uid, text: [Object.keys(rows[0] ?? {}).join(), ...lines, ''].join('\r\n') });
    const done = { ...record, file_path, export_status: exportStates.done };
    this.records.set(
      uid,
      this.records.get(uid)!.map((one) => (one.msgid === record.msgid ? done : one)),
    );
    if (isTold) this.pushes.sendJson(session, 'msg.notice', [done]);
  }

  /** Files are only for those who had them made, and are logged in. */
  async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const query = requestUrl(request)?.searchParams;
    const session = this.logins.session(query?.get('auth'));
    const path = query?.get('file_path') ?? '';
    const file = this.files.get(path);
    if (!session) return sendJson(response, 401, { errorMsg: '会话无效' });
    if (file?.uid !== session.user.uid) return sendJson(response, 404, { errorMsg: '文件不存在' });
    const archive = new ZipFile();
    archive.addBuffer(Buffer.from(file.text), `${path.split('/').at(-1)}.csv`);
    archive.end();
    response.writeHead(200, { 'content-type': 'application/zip' }).end(await buffer(archive.outputStream));
  }
}
