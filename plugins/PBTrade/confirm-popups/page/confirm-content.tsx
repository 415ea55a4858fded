import { WorkflowButton, WorkflowStore } from '@ob/renderer';
import type { TopInfo } from '@ob/trade';
import { PBDicts, systemClock, type TradeRow, textOf } from '@ob/trade';
import { Button, isOnMovedRow, PopupRows, TextField, toast } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { Confirmation, ConfirmLine } from '../common/confirmation';
import type { PopupConfig } from '../common/popup-config';
import { accountNames } from '../common/row-values';
import { firstRemark, starTip } from '../common/tips';
import { ConfirmGrid, remarkOf } from './confirm-grid';
import { NeverAgain } from './never-again';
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

/** In ms. By then the grid shows a changed row. */
const DRAWN = 100;

/** Every confirmation: what it shows and offers comes from its description. */
export const ConfirmContent = observer(function ConfirmContent(props: ConfirmContentProps) {
  const { config, confirmation, tips, topInfo, children } = props;
  const { trial, trialFault, refusal, warning, lines, doubt } = confirmation;
  const isWaiting = trial === 'pending';
  const rows = confirmation.chosen.map(({ row }) => row);
  const wrong = tips || warning;
  const told = wrong || confirmation.termsTips || (!confirmation.isPlaced && remarkOn(config, rows));
  const groups = config.flatten ? [] : lines.map(({ row }) => config.group?.(row)).filter((group) => group?.group);
  const shown = lines.length + new Set(groups.map((group) => group!.id)).size;
  return (
    <div className="confirm-content" onMouseDownCapture={(event) => leaveMoved(event, lines)}>
      <TopInfoTable dataSource={topInfo} />
      {children}
      <PopupRows count={shown} sums>
        <ConfirmGrid config={config} confirmation={confirmation} />
      </PopupRows>
      <WholeRemark config={config} confirmation={confirmation} />
      {/* whatever else there is to say, this is read first */}
      {doubt && <p className="doubt">{doubt}</p>}
      <div className="say">
        <RequestStatusTip type={trial} tips={trial === 'fail' ? trialFault : ''} autoHiden={trial === 'success'} />
        {refusal && <span className={isWaiting ? 'wait' : 'refusal'}>{refusal}</span>}
        <span className={wrong ? 'tips wrong' : 'tips'}>{told !== refusal && told}</span>
      </div>
    </div>
  );
});

/** Verdicts have just moved the rows: what is typed after this press would go into another one's field. */
function leaveMoved({ nativeEvent: event }: MouseEvent, lines: readonly ConfirmLine[]): void {
  const field = (event.target as Element).closest('.GridRow input');
  const areMoved = lines.some(({ isLast, isUnfit }) => isLast && !isUnfit);
  if (!field || !areMoved || !isOnMovedRow({ currentTarget: field, timeStamp: event.timeStamp })) return;
  event.preventDefault();
  toast({ type: 'warning', content: '列表刚刚变动，请再点一次' });
}

/** What is said of the row that the user looks at, else of the first that can't go out, where its cell cuts it off. */
const WholeRemark = observer(({ config, confirmation }: Pick<ConfirmContentProps, 'config' | 'confirmation'>) => {
  const { lines, current } = confirmation;
  const told = (line?: ConfirmLine) => (line ? remarkOf(config, line, lines.indexOf(line)) : '');
  const line = told(current) ? current : lines.find(({ isHeld }) => isHeld);
  const remark = told(line);
  const place = useRef<HTMLParagraphElement>(null);
  const [isCut, setCut] = useState(false);
  useEffect(() => {
    const content = place.current!.parentElement!;
    const look = () => {
      const cells = [...content.querySelectorAll(`.GridCell.${PBDicts.FN_REMARK}`)];
      const cell = cells.find(({ textContent }) => textContent === remark);
      setCut(remark !== '' && (!cell || cell.scrollWidth > cell.clientWidth));
    };
    const drawn = systemClock.after(DRAWN, look);
    const seeing = new ResizeObserver(look);
    seeing.observe(content);
    return () => {
      drawn.dispose();
      seeing.disconnect();
    };
  }, [remark]);
  const { fundname, projectname } = accountNames(tradeCacheStore, line?.row['projectid']);
  const whose = line && lines.length > 1 ? `${fundname}/${projectname} ${textOf(line.row['stkcode'])}` : '';
  return (
    <p ref={place} className={line?.isHeld ? 'whole red' : 'whole'} hidden={!isCut}>
      {whose && <span className="whose">{whose}</span>}
      {remark}
    </p>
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
  return (
    <>
      {hasRemind && <NeverAgain {...{ popupKey, settingHandler }} />}
      <ConfirmTools {...{ confirmation, hasRemark, hasTransfer }} />
    </>
  );
});

interface ConfirmToolsProps extends Pick<PopupConfig, 'hasRemark' | 'hasTransfer'> {
  confirmation: Confirmation;
}

/** Who gets it next, what is said to the firm, and the risk rules once more. */
export const ConfirmTools = observer(function ConfirmTools(props: ConfirmToolsProps) {
  const { confirmation, hasRemark, hasTransfer } = props;
  return (
    <>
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
