/*
 * Brings records from a file into a page that the firm describes. `show` fetches the import
 * definition, checks that the tables its fields refer to are loaded, finds the action whose form
 * adds inputs, and then opens the popup. From there the state of the rows in `open.rows` decides
 * what the buttons do, whether the popup may close and whether the caller's `done` runs. `isLeft`
 * ties the two together: closing sets it, and the import can read it through a callback.
 */
import { sendChange } from '@ob/renderer';
import { ADMIN_LBM, IMPORT_STATE, processLog, type TradeRow, textOf } from '@ob/trade';
import { confirm, ImportPanel, openImport, Popup, ShowMessageBox } from '@ob/ui';
import { cachesOf } from '../../common/dictionaries';
import { captionsOf, dictionaries, formDefinitionApi, PBACacheStore } from '../../page/admin-host';
import type { LbminField } from '../common/definitions';
import { type FormPageConfig, getFormConfigByFormaction, getImportExportConfigCode } from '../common/form-config';
import { type ImportSettings, importOf } from '../common/import-records';

interface ImportOfPage {
  readonly code: number;
  readonly inputs: readonly LbminField[];
  done(): unknown;
}

const whole = { tryUpOneDataset: false, keepDatasetWithEmpty: true } as const;

/** Records of a file for a page that the firm describes. It also says which columns the file has, and what takes them. */
export class UniversalImport {
  private static instance: UniversalImport | undefined;
  static getInstance(): UniversalImport {
    UniversalImport.instance ??= new UniversalImport();
    return UniversalImport.instance;
  }

  /** `done`: the firm may have other records than before. */
  async show(page: FormPageConfig, done: () => unknown): Promise<void> {
    const code = getImportExportConfigCode(page);
    processLog.info(`[QXPBAdmin][UniversalImport][导入弹窗][open][code:${code}]`);
    const config = await this.getBizConfig(code);
    if (!config) return;
    const [settings, fields] = config;
    if (!settings || !fields.length) return void ShowMessageBox('提示', `<${code}> 没有定义完整`);
    const names = cachesOf(fields.map(({ dictitem }) => dictitem));
    const loaded = await PBACacheStore.getCacheConfigData(names);
    const missing = names.filter((name) => !loaded[name]);
    // whatever a file names from there would be said not to exist
    if (missing.length)
      return void ShowMessageBox('提示', `${await captionsOf(missing)}加载失败，暂不能导入，请稍后重试`);
    // Compared as numbers, since either side may come as text: '7' and 7 match. Without such an
    // action the popup has no additional inputs.
    const filler = page.formaction.find(({ callid }) => Number(callid) === Number(settings.callid));
    const inputs = filler ? getFormConfigByFormaction(filler, page).lbmin : [];
    this.showPopup(settings, fields, { code, inputs, done });
  }

  /** Nothing when the firm refused to say it, which the user has read by then. */
  async getBizConfig(code: number): Promise<readonly [ImportSettings | undefined, readonly TradeRow[]] | undefined> {
    const params = { code, sno: '0' };
    const { errcode, data } = await formDefinitionApi.callLBMAsync(ADMIN_LBM.EXPORT_CONFIG_QUERY, params, whole);
    if (errcode) return undefined;
    // The first set carries the settings in its first row, the second the fields. A missing or
    // empty first set gives undefined and a missing second one [], both of which `show` reports as
    // incomplete.
    const [[settings] = [], fields = []] = data as TradeRow[][];
    return [settings as ImportSettings | undefined, fields];
  }

  showPopup(settings: ImportSettings, fields: readonly TradeRow[], { code, inputs, done }: ImportOfPage): void {
    const title = textOf(settings.caption) || '导入';
    let isLeft = false;
    const spec = importOf(`admin-${code}`, settings, fields, {
      ...{ dicts: dictionaries, inputs, isLeft: () => isLeft },
      async call(funcid, params) {
        const { errcode, errmsg, data } = await sendChange(funcid, params, whole);
        return { errcode, errmsg, data: data as TradeRow[][] };
      },
    });
    const open = openImport(spec, { hasNoButton: true });
    const count = (...states: string[]) =>
      open.rows.rows.filter((row) => states.includes(textOf(row[IMPORT_STATE]))).length;
    const isUploading = () => count('sending') > 0;
    // Rows with an unknown result count too, since they may have reached the firm. If no row got
    // that far, `done` isn't called.
    const tellChange = () => count('done', 'unknown') > 0 && done();
    let mayLeave = false;
    Popup.show({
      title,
      className: 'Standard admin-import',
      resizable: { defaultSize: { width: 860, height: 560 } },
      buttons: ['确定', '取消'],
      content: <ImportPanel spec={open} supportType={['csv', 'xls', 'xlsx']} />,
      async onBtnClick(press) {
        if (press === 1) {
          // Kept outside this handler because `popupClosing` is asked as well: once the user has
          // agreed, it no longer answers true for a running upload.
          mayLeave = !isUploading() || (await confirm({ title, message: '数据上传中, 是否退出？' }));
          return mayLeave;
        }
        if (!open.rows.rows.length) return true;
        if (isUploading()) {
          ShowMessageBox(title, '请等待数据上传完毕');
          return false;
        }
        await open.rows.send([]);
        // The popup may have been closed during the wait above, so this is looked at only now.
        // With 6 rows done, 1 unknown, 1 refused and 2 ready, the message says 6 imported, 1 to be
        // checked, 1 without success and 2 not sent.
        if (isLeft) {
          const unknown = count('unknown');
          const others = `${unknown ? `${unknown}条结果未知，请先核对；` : ''}${count('refused')}条未成功，${count('ready')}条未发送`;
          ShowMessageBox(title, `导入已停止：${count('done')}条已导入，${others}`);
          tellChange();
          return true;
        }
        const hasFailed = open.rows.rows.some((row) => row[IMPORT_STATE] !== 'done');
        if (hasFailed) ShowMessageBox(title, `${title}出现错误, 请查看操作信息`);
        // Stays open even after full success, so that the user can read what became of the rows.
        return false;
      },
      popupClosing: () => isUploading() && !mayLeave,
      popupWillClose() {
        isLeft = true;
        // While rows are still being sent the counts aren't final; then the call is left to the
        // code that follows `send`.
        if (!isUploading()) tellChange();
      },
    });
  }
}
