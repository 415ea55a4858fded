import { mainRestart } from '@ob/renderer';
import { Popup, StandardIcon } from '@ob/ui';

const captions: Readonly<Record<string, string>> = {
  ...{ WKFileOrder: '文件单扫描', WKBasisMonitor: '期现差监控', WKHedgeManager: '期现对冲监控' },
  ...{ WKExportCVS: '文件导出', WKConditionOrder: '策略单扫描', WKConditionExport: '策略单导出' },
};

/** A task of the background does not start. */
export function onWorkerFailReload(_event: unknown, { name }: { name: string }): void {
  Popup.show({
    ...{ title: '提示', buttons: ['确定', '取消'], closable: false, force: true, icon: StandardIcon.error },
    comesByItself: true,
    content: `${captions[name] ?? name}线程启动失败，请重新登录`,
    async onBtnClick(press) {
      return press === 1 || (await mainRestart());
    },
  });
}
