import { type FundAccountInfo, recordsIn, textOf } from '@ob/trade';
import type { CloseMarketTime, ExportConfig, ExportFlag, ExportSettings } from './live-exports';

// What users choose for the export files, and what is wrong with it.

export const exportFlags: readonly { flag: ExportFlag; caption: string; isUsual: boolean }[] = [
  { flag: 'assetFlag', caption: '资产', isUsual: true },
  { flag: 'holdFlag', caption: '持仓', isUsual: true },
  { flag: 'orderFlag', caption: '委托', isUsual: true },
  { flag: 'matchFlag', caption: '成交', isUsual: true },
  { flag: 'newstkFlag', caption: '新股', isUsual: true },
  { flag: 'credit.contractFlag', caption: '两融合约', isUsual: false },
  { flag: 'algoFlag', caption: '算法', isUsual: false },
  { flag: 'special.contractFlag', caption: '专项缺口', isUsual: false },
  { flag: 'collateralFlag', caption: '担保品', isUsual: false },
];

/** What is exported of a product. */
export type ExportUser = Readonly<{ fundId: string; fundName: string } & Record<ExportFlag, boolean>>;

/** One for each product that may be exported; what was chosen for others is dropped. */
export function creatFundSettingArr(
  funds: readonly Pick<FundAccountInfo, 'fundid' | 'fundname'>[],
  stored: unknown,
  checkFundAutoExport: (fundid: unknown) => boolean,
): ExportUser[] {
  const rows = recordsIn(stored);
  const known = new Map(rows.map((row) => [textOf(row['fundId']), row]));
  const allowed = funds.filter(({ fundid }) => checkFundAutoExport(fundid));
  return allowed.map(({ fundid, fundname }) => {
    const own = known.get(textOf(fundid));
    const flags = exportFlags.map(({ flag, isUsual }) => [flag, isUsual && !own ? true : own?.[flag] === true]);
    return { fundId: textOf(fundid), fundName: textOf(fundname), ...Object.fromEntries(flags) } as ExportUser;
  });
}

export const exportConfigIsAllFalse = (users: readonly ExportUser[]) =>
  users.every((user) => exportFlags.every(({ flag }) => !user[flag]));

export const byFund = (users: readonly ExportUser[]): ExportSettings['exportUserConfig'] =>
  Object.fromEntries(users.map(({ fundId, fundName: _, ...flags }) => [fundId, flags]));

export type ExportTime = 'after' | 'realTime';

/** As it is stored: one of the two is chosen. */
export type ExportStore = ExportSettings['exportStore'];

/** Files follow what happens. */
export const isLive = ({ exportStore, exportConfig }: ExportSettings) =>
  exportStore.exportTime.realTime.isCheck && exportConfig.handle === 'start';

/** Files are written at closing times. */
export const isTimed = ({ exportStore, exportConfig }: ExportSettings) =>
  exportStore.exportTime.after.isCheck && Boolean(exportConfig.closeMarketTime?.length);

export const NO_FOLDER = '请选择导出文件夹';
export const NO_FLAG = '请至少勾选一个产品的一类数据';

/** Why nothing can be exported, or ''. */
export function exportFault({ filePath }: ExportConfig, users: readonly ExportUser[]): string {
  if (!filePath.trim()) return NO_FOLDER;
  return exportConfigIsAllFalse(users) ? NO_FLAG : '';
}

/** Also with the pulse, whose shortest interval the firm sets, in milliseconds. */
export function startFault(config: ExportConfig, users: readonly ExportUser[], shortest: number): string {
  const fault = exportFault(config, users);
  if (fault || !config.hasExportTime || Math.trunc(Number(config.exportInterval)) >= shortest) return fault;
  return `最小脉冲间隔为${Math.ceil(shortest / 1000)}秒`;
}

/** Figures alone count, and one of them is a short way to write two. */
export function wholeTime({ hh, mm }: CloseMarketTime): CloseMarketTime {
  const [hour = '', minute = ''] = [hh, mm].map((part) => part.replace(/\D/g, '').replace(/^\d$/, '0$&'));
  return { hh: hour, mm: minute };
}

/** Why a time of day is none, or ''. One that is left empty is no time, and no fault. */
export function timeFault({ hh, mm }: CloseMarketTime): string {
  if (!hh && !mm) return '';
  if (!hh || !mm) return '请填写完整的时间';
  const isTime = /^\d\d$/.test(hh) && /^\d\d$/.test(mm) && Number(hh) < 24 && Number(mm) < 60;
  return isTime ? '' : '请输入正确的时间';
}
