/*
 * Offers two repairs: reloading the securities table, and reloading the web pages embedded in the
 * terminal. The first is left to the shared `repair` object, whose observable state drives the
 * tips, the disabled button and the loader. The second works on the iframes in the document and
 * keeps only a busy flag here.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { Button } from '../../../ui/page/kit/button';
import { confirm } from '../../../ui/page/kit/confirm';
import { FormRow } from '../../../ui/page/kit/form-row';
import { toast } from '../../../ui/page/kit/toast';
import { Loader } from '../../../ui/page/kit/veil';
import type { HelpHost } from './help-entry';

/**
 * Milliseconds for which the frames stay on about:blank before they get their addresses back.
 */
const BLANK = 1000;

/** Loads anew what may have gone wrong on this machine. */
export const InfoRestoreUtils = observer(({ help }: { help: HelpHost }) => {
  const { repair } = help;
  const [isReloading, setReloading] = useState(false);
  // The repair outlives this tab, so its tips are cleared on leaving; otherwise they would still
  // stand there at the next visit.
  useEffect(() => () => repair.clearTips(), [repair]);

  async function restore(): Promise<void> {
    repair.clearTips();
    if (!repair.isNeeded()) return void toast({ type: 'info', content: '当前无需修复证券信息' });
    // The question comes up only if another terminal is open; declining it ends the repair before
    // anything is loaded.
    const isAgreed =
      !(await help.isMultiOpen()) || (await confirm({ message: '请关闭其他Ombrel客户端再进行证券信息修复' }));
    if (isAgreed) await repair.restoreStkInfo();
  }

  function reloadPages(): void {
    const frames = [...document.querySelectorAll<HTMLIFrameElement>('iframe.web-frame, .external > iframe')];
    // The addresses are noted before the frames are blanked, since src would give about:blank
    // afterwards. Frames without an address are passed over.
    const pages = frames.flatMap((frame) => (frame.src ? [{ frame, address: frame.src }] : []));
    if (!pages.length) return void toast({ type: 'info', content: '当前没有打开的Web页面' });
    setReloading(true);
    for (const { frame } of pages) help.loadFrame(frame, 'about:blank');
    // The timer isn't tied to this component: if the tab is closed in the meantime, the pages
    // still come back.
    setTimeout(() => {
      for (const { frame, address } of pages) help.loadFrame(frame, address);
      setReloading(false);
      toast({ type: 'success', content: 'Web页面已重新加载' });
    }, BLANK);
  }

  return (
    <div className="help-page setting-rows">
      <FormRow group label="证券信息表" error={repair.isFailed && repair.infoRestoreTips} hint={repair.infoRestoreTips}>
        <Button disabled={!help.isLoggedIn() || repair.isRestoring} onClick={() => void restore()}>
          修复
        </Button>
      </FormRow>
      <FormRow group label="Web页面修复">
        <Button busy={isReloading} onClick={reloadPages}>
          修复
        </Button>
      </FormRow>
      {repair.isRestoring && <Loader fullpage tip="数据修复中...请稍后" />}
    </div>
  );
});
