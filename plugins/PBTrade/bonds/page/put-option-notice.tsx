import { firmToday } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Modal, StandardIcon } from '@ob/ui';
import type { ReactNode } from 'react';
import { Config } from '../../confirm-popups/page/config';
import { NeverAgain } from '../../confirm-popups/page/never-again';
import { tradeCacheStore } from '../../data/page/trade-data';
import { isPutOptionOpen, type PutOptionKind } from '../common/put-option';

// What has to be known before a bond goes back to its issuer or becomes shares.

const { settingHandler } = Config.pageConf.bondDoOrder;

interface NeverNotifyProps {
  contentTitle: ReactNode;
  popupKey: PutOptionKind;
}

/** A notice that the user can do without from now on. The settings bring it back. */
export function NeverNotify({ contentTitle, popupKey }: NeverNotifyProps) {
  return (
    <>
      {contentTitle}
      <p className="NeverNotify">
        <NeverAgain {...{ popupKey, settingHandler }} />
      </p>
    </>
  );
}

const texts: Readonly<Record<PutOptionKind, { title: string; open: string; closed: string }>> = {
  putBack: {
    title: '回售提醒',
    open: '申报后所回售的债券即被冻结，回售款到账前可以撤销。',
    closed: '该债券目前不在回售申报期内',
  },
  convertible: {
    title: '转股提醒',
    open: '债券转股后不能撤销，不足一股的部分以现金支付。',
    closed: '该债券目前不在转股期内',
  },
};

/** `idx` of the button that was pressed: 0 goes on. */
export async function putOptionNotice({ isAvailable, type }: { isAvailable: boolean; type: PutOptionKind }) {
  const { title, open, closed } = texts[type];
  if (!isAvailable) {
    return Modal.standardConfirm({
      ...{ title, template: 'infoWithIconTitle', icon: StandardIcon.warn, contentTitle: closed },
      contentBody: '申报可能被拒绝，是否继续？',
      comesByItself: true,
    });
  }
  if (settingHandler.getVal(type)?.noLongerRemind) return { idx: 0 };
  return Modal.standardNotice({ title, content: <NeverNotify contentTitle={open} popupKey={type} /> });
}

export async function goesOn({ type, input }: { type: PutOptionKind; input: TradeRow }): Promise<boolean> {
  const bond = tradeCacheStore.bond(textOf(input['market']), textOf(input['stkcode']));
  const { idx } = await putOptionNotice({ isAvailable: isPutOptionOpen(bond, type, firmToday()), type });
  return idx === 0 || idx === 'enter';
}
