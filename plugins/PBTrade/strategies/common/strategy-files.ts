import { answerFault, type Clock, PB_LBM, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import {
  type FileInfo,
  type FileOwner,
  type FileWork,
  fileCommand,
  fileOwner,
  fileStep,
  type PlatformHost,
} from './platform';

// Files of strategies and instances: they go to the file service one after the other, and the platform is told of each.

/** Of all files of one upload together. */
const LONGEST = 600_000;
const STOPPED = '用户终止上传';
const TOO_LONG = '网络超时';
const UNHEARD = '平台未应答，请以文件列表为准';
const MEGABYTE = 1_048_576;

export interface FileResult {
  readonly status: boolean;
  readonly name: string;
  readonly errmsg: string;
}

/** How an upload is getting on. */
export interface UploadStatus {
  readonly files: readonly FileInfo[];
  readonly finish: readonly FileResult[];
  /** Of the file that is on its way, in percent. */
  readonly exec: number;
  /** It took too long as a whole. */
  readonly timeout: boolean;
  /** Its user wants no more of it. */
  readonly isStopped: boolean;
}

export interface UploadTarget {
  readonly fileType: FileOwner;
  readonly orgid: string;
  readonly strategySno: number;
  readonly instanceSno: number;
  /** The files of an instance that is there already. */
  readonly isEdit?: boolean;
}

export interface FilesHost extends PlatformHost {
  readonly clock: Pick<Clock, 'after'>;
  /** Where the file service is, '' when the firm has none. */
  service(): string;
}

const nothing: UploadStatus = { files: [], finish: [], exec: 0, timeout: false, isStopped: false };

export class StrategyFileStore {
  status = nothing;
  /** What the platform allows an organisation. */
  strategyArgs: TradeRow = {};
  private work: FileWork | undefined;

  constructor(private readonly host: FilesHost) {
    makeObservable(this, { status: observableRef, strategyArgs: observableRef });
  }

  /** False when they can't be had; the user was told. */
  async getStrategyArgData(orgid: string): Promise<TradeRow[] | false> {
    const { errcode, errmsg, data, more } = await this.host.ask(PB_LBM.CMBL_KELVOSTRATEGYMANAGERPARAMYQUERY, {
      ...{ query_type: 'I', orgid },
    });
    if (errcode) {
      this.host.show('提示', answerFault({ errcode, errmsg }));
      return false;
    }
    const groups = new Map<string, TradeRow>();
    for (const row of [data, ...more].flat()) {
      const id = textOf(row['orgid']);
      groups.set(id, { ...groups.get(id), [textOf(row['param_key'])]: row['param_value'], orgid: id });
    }
    const sorted = [...groups.values()].sort((a, b) => Number(a['orgid']) - Number(b['orgid']));
    const [first = {}, second = {}] = sorted;
    sorted.splice(0, 1, { ...first, ...second, orgid: first['orgid'] });
    runInAction(() => {
      this.strategyArgs = sorted[0] ?? {};
    });
    return sorted;
  }

  /** What is wrong with the files that a user has chosen, or ''. */
  fileValidate(files: readonly FileInfo[], isConfig: boolean): string {
    const most = Number(this.strategyArgs['file_upload_num_pt'] ?? 50);
    if (files.length > most) return `超过文件数量上限(${most})`;
    const size = Number(this.strategyArgs['config_file_size_mbpf'] ?? 0);
    if (!isConfig || files.every((file) => file.file_size <= size * MEGABYTE)) return '';
    return `单个配置文件大小超过上限(${size}MB),请检查全部配置文件大小后重新上传`;
  }

  /** Files as they are on this machine. Rejects with a text for the user. */
  readFilesInfo(paths: readonly string[]): Promise<readonly FileInfo[]> {
    return paths.length ? this.host.work({ do: 'read', paths }).done : Promise.resolve([]);
  }

  /** What was heard of the files before these is over, and so is a wish to stop them. */
  begin(files: readonly FileInfo[]): void {
    runInAction(() => {
      this.status = { ...nothing, files };
    });
  }

  /** Announces an upload. Answers why it can't be, or ''. */
  async confirm(files: readonly FileInfo[], target: UploadTarget): Promise<string> {
    this.begin(files);
    const fault = answerFault(await this.requestServerConfirm(files, target, fileCommand.upload, fileStep.started));
    if (!fault) return '';
    await this.requestServerConfirm(
      files.map((file) => ({ ...file, remark: fault })),
      target,
      fileCommand.upload,
      fileStep.failed,
    );
    return fault;
  }

  /** Announces other files for an instance. Answers why they can't be, or ''. */
  async editConfirm(files: readonly FileInfo[], instanceSno: number, description: string): Promise<string> {
    this.begin(files);
    return answerFault(await this.manageInstanceFiles(files, instanceSno, description, fileStep.started));
  }

  manageInstanceFiles(
    files: readonly FileInfo[],
    instance_sno: number,
    description: string,
    op_status: string,
    patience?: number,
  ) {
    const params = { cmd: fileCommand.modify, op_status, instance_sno, kelvo_instance_file_list: files };
    const more = { instance_description: description };
    return this.host.send(PB_LBM.CMBL_KELVOINSTANCEFILEMANAGER, { ...params, ...more }, patience);
  }

  /** True when every file is there. */
  async fileUpload(target: UploadTarget): Promise<boolean> {
    const limit = this.host.clock.after(LONGEST, () => {
      this.set({ timeout: true });
      this.work?.stop();
    });
    const { files } = this.status;
    const hasBlank = ({ file_name }: FileInfo) => /\s/.test(file_name);
    for (const file of files.filter(hasBlank)) {
      const reason = `文件[${file.file_name}]的文件名含有空格`;
      await this.fail(file, target, target.isEdit ? reason : `${reason}，请删除空格后重新上传`, true);
    }
    for (const file of files.filter((one) => !hasBlank(one))) await this.uploadOne(file, target);
    limit.dispose();
    return !this.status.timeout && this.status.finish.every(({ status }) => status);
  }

  stopUpload(): void {
    this.set({ isStopped: true });
    this.work?.stop();
  }

  /** Answers the files that are still there, each with the reason. */
  async remove(files: readonly TradeRow[], target: UploadTarget): Promise<FileResult[]> {
    const answer = await this.requestServerConfirm(files, target, fileCommand.remove, fileStep.started);
    const { errcode, data } = answer;
    // an answer that speaks of no file speaks of all of them
    const faults = errcode
      ? files.map(({ file_name }) => ({ file_name, errmsg: errcode === TIMED_OUT ? UNHEARD : answerFault(answer) }))
      : data;
    return faults.map((row) => ({ status: false, name: textOf(row['file_name']), errmsg: textOf(row['errmsg']) }));
  }

  /** What a folder has under the names of these files, where it isn't the same. */
  async replacedIn(folder: string, files: readonly TradeRow[]): Promise<string[]> {
    const paths = files.filter(isNamed).map(({ file_name }) => `${folder}/${textOf(file_name)}`);
    const there = await this.host.work({ do: 'read', paths, mayMiss: true }).done;
    const isSame = (one: FileInfo) =>
      files.some(({ file_name, file_md5 }) => file_name === one.file_name && file_md5 === one.file_md5);
    return there.filter((one) => !isSame(one)).map(({ file_name }) => file_name);
  }

  /** Into a folder, one after the other. Answers those that aren't there, each with the reason. */
  async downLoadFile(files: readonly TradeRow[], target: UploadTarget, folder: string): Promise<FileResult[]> {
    const faults: FileResult[] = [];
    runInAction(() => {
      this.status = nothing;
    });
    for (const file of files) {
      const name = textOf(file['file_name']);
      const url = this.createDownloadURL([file], target);
      const path = `${folder}/${name}`;
      const fault = this.status.isStopped ? '已终止' : isNamed(file) ? '' : '文件名有误';
      const errmsg = fault || (await this.run({ do: 'download', url, path }));
      const result = { status: !errmsg, name, errmsg };
      if (errmsg) faults.push(result);
      this.set({ finish: [...this.status.finish, result] });
    }
    return faults;
  }

  createDownloadURL(files: readonly TradeRow[], { orgid, strategySno }: UploadTarget): string {
    const paths = files.map(
      ({ file_name }) => `kelvo/resources/orgid_${orgid}/sid_${strategySno}/resource/${textOf(file_name)}`,
    );
    const path = encodeURIComponent(paths.join('|'));
    return `${this.host.service()}/files?${queryOf({ orgid, sid: strategySno })}&file_path=${path}&type=0`;
  }

  /** Tells the platform what becomes of files. */
  private requestServerConfirm(files: readonly TradeRow[], target: UploadTarget, cmd: string, op_status: string) {
    const { fileType, strategySno: strategy_sno, instanceSno: instance_sno } = target;
    return fileType === fileOwner.strategy
      ? this.host.send(PB_LBM.CMBL_KELVOSTRATEGYFILEMANAGER, {
          ...{ cmd, op_status, strategy_sno, kelvo_strategy_file_list: files.map(asTold) },
        })
      : this.host.send(PB_LBM.CMBL_KELVOINSTANCEFILEMANAGER, {
          ...{ cmd, op_status, instance_sno, kelvo_instance_file_list: files.map(asTold) },
        });
  }

  private async uploadOne(file: FileInfo, target: UploadTarget): Promise<void> {
    const { fileType: type, orgid, strategySno: sid, instanceSno: insid } = target;
    const url = `${this.host.service()}/files?${queryOf({ type, orgid, sid, insid })}`;
    const path = `${file.file_local_dir}/${file.file_name}`;
    const { file_size: size, file_md5: md5 } = file;
    const fault = this.ended() || (await this.run({ do: 'upload', path, url, size, md5 }));
    if (fault) return this.fail(file, target, this.ended() || fault);
    if (target.isEdit) return this.finish(file, '');
    // what the platform doesn't know no strategy finds
    const told = await this.requestServerConfirm([file], target, fileCommand.upload, fileStep.done);
    if (told.errcode === TIMED_OUT) return this.finish(file, UNHEARD);
    this.finish(file, answerFault(told) || textOf(told.data[0]?.['errmsg']));
  }

  private ended(): string {
    return this.status.isStopped ? STOPPED : this.status.timeout ? TOO_LONG : '';
  }

  private async run(job: Parameters<FilesHost['work']>[0]): Promise<string> {
    if (!this.host.service()) return '文件服务地址未配置';
    this.set({ exec: 0 });
    this.work = this.host.work(job, (exec) => this.set({ exec }));
    const fault = await this.work.done.then(
      () => '',
      (error: Error) => error.message,
    );
    this.work = undefined;
    return fault;
  }

  private async fail(file: FileInfo, target: UploadTarget, remark: string, isAlwaysTold = false): Promise<void> {
    if (isAlwaysTold || !target.isEdit) {
      await this.requestServerConfirm([{ ...file, remark }], target, fileCommand.upload, fileStep.failed);
    }
    this.finish(file, remark);
  }

  private finish({ file_name: name }: FileInfo, errmsg: string): void {
    this.set({ finish: [...this.status.finish, { status: !errmsg, name, errmsg }] });
  }

  private set(change: Partial<UploadStatus>): void {
    runInAction(() => {
      this.status = { ...this.status, ...change };
    });
  }
}

/** A name is no path, whoever has given it. */
const isNamed = ({ file_name }: TradeRow) => Boolean(file_name) && !/[\\/]|^\.\.?$/.test(textOf(file_name));

const queryOf = (params: Readonly<Record<string, string | number>>): string =>
  Object.entries(params)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&');

/** The fields of the platform's own record. */
const asTold = ({
  file_name,
  file_size,
  file_md5,
  file_local_dir,
  remark,
  file_name_urlencode,
}: TradeRow): TradeRow => ({
  ...{ file_name, file_size, file_md5, remark: textOf(remark), file_local_dir: textOf(file_local_dir) },
  file_name_urlencode: file_name_urlencode ?? encodeURIComponent(textOf(file_name)),
});

/** Files that haven't got there, and those that nobody knows of when the time was up. */
export function failuresOf({ files, finish, timeout }: UploadStatus): FileResult[] {
  const failed = finish.filter(({ status }) => !status);
  const left = files.filter((file) => !finish.some(({ name }) => name === file.file_name));
  const missing = timeout ? left.map(({ file_name: name }) => ({ status: false, name, errmsg: '' })) : [];
  return [...missing, ...failed].map((one) => ({ ...one, errmsg: one.errmsg || TOO_LONG }));
}
