import { WorkflowButton, WorkflowStore } from '@ob/renderer';
import { PBDicts, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, PopupRows, TextField } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { Confirmation } from '../common/confirmation';
import type { PopupConfig } from '../common/popup-config';
import { firstRemark, starTip } from '../common/tips';
import type { TopInfo } from '../common/top-info';
import { ConfirmGrid } from './confirm-grid';
import { RequestStatusTip } from './request-status-tip';
import { TopInfoTable } from './top-info';
import './confirm-content.css';

export interface ConfirmContentProps {
  config: PopupConfig;
  confirmation: Confirmation;
  /** What the form's rules said, and what else the user should read before he agrees. */
  tips: string;
  /** What holds for all rows. */
  topInfo: TopInfo;
  /** What the user chooses for all rows. */
  children?: ReactNode;
}

/** Every confirmation: what it shows and offers comes from its description. */
export const ConfirmContent = observer(function ConfirmContent(props: ConfirmContentProps) {
  const { config, confirmation, tips, topInfo, children } = props;
  const { trial, trialFault, refusal, warning, lines } = confirmation;
  const isWaiting = trial === 'pending';
  const rows = confirmation.chosen.map(({ row }) => row);
  const told = tips || warning || confirmation.termsTips || (!confirmation.isPlaced && remarkOn(config, rows));
  const groups = config.flatten ? [] : lines.map(({ row }) => config.group?.(row)).filter((group) => group?.group);
  const shown = lines.length + new Set(groups.map((group) => group!.id)).size;
  return (
    <div className="confirm-content">
      <TopInfoTable dataSource={topInfo} />
      {children}
      <PopupRows count={shown} sums>
        <ConfirmGrid config={config} confirmation={confirmation} />
      </PopupRows>
      <div className="say">
        <RequestStatusTip type={trial} tips={trial === 'fail' ? trialFault : ''} autoHiden={trial === 'success'} />
        {refusal && <span className={isWaiting ? 'wait' : 'refusal'}>{refusal}</span>}
        <span className="tips">{told !== refusal && told}</span>
      </div>
    </div>
  );
});

function remarkOn({ popupKey }: PopupConfig, rows: readonly TradeRow[]): string {
  return starTip(tradeCacheStore, popupKey, rows) || firstRemark(rows);
}

/** Beside the buttons: what holds for the next time, and what is said to the firm. */
export const ConfirmFooter = observer(function ConfirmFooter({
  config,
  confirmation,
}: Pick<ConfirmContentProps, 'config' | 'confirmation'>) {
  const { popupKey, settingHandler, hasRemind, hasRemark, hasTransfer } = config;
  const [isSilent, setSilent] = useState(settingHandler.getVal(popupKey)?.noLongerRemind ?? false);
  return (
    <>
      {hasRemind && (
        <Checkbox
          checked={isSilent}
          onChange={(isOn) => {
            setSilent(isOn);
            settingHandler.save(popupKey, 'noLongerRemind', isOn);
          }}
        >
          不再提醒
        </Checkbox>
      )}
      {hasTransfer && <TransferButton rows={confirmation.lines.map(({ row }) => row)} />}
      {hasRemark && (
        <label className="remark">
          投资备注：
          <TextField
            placeholder="请输入投资备注"
            value={confirmation.remark}
            onChange={({ target }) =>
              runInAction(() => {
                confirmation.remark = target.value;
              })
            }
          />
        </label>
      )}
      {confirmation.canTry && (
        <Button kind="link" disabled={confirmation.trial === 'pending'} onClick={() => confirmation.startTrial()}>
          风控试算
        </Button>
      )}
    </>
  );
});

/** Who handles the rows next, where that is the user's to say. */
export function TransferButton({ rows }: { rows: readonly TradeRow[] }) {
  const all = (field: string) => [...new Set(rows.map((row) => textOf(row[field])))];
  const isHandedOn = rows.some((row) => {
    const asset = tradeCacheStore.asset(row[PBDicts.FN_PROJECTID]) as TradeRow | undefined;
    const [bsflag, market] = [row[PBDicts.FN_BSFLAG], row[PBDicts.FN_MARKET]].map(textOf);
    return asset && WorkflowStore.hasNextProcessor({ asset, bsflag, market });
  });
  // whoever leaves the last field by the keyboard would land on it
  if (!isHandedOn) return null;
  return (
    <WorkflowButton
      {...{ tradeType: 'any', isShowTips: true, isInPopup: true }}
      getAssets={() => all(PBDicts.FN_PROJECTID).map((projectid) => ({ projectid }))}
      getBsflags={() => all(PBDicts.FN_BSFLAG).join()}
      getMarkets={() => all(PBDicts.FN_MARKET).join()}
    />
  );
}
