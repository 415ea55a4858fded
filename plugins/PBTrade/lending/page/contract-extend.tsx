import { firmClock } from '@ob/renderer';
import { accountNameOf, PBDicts as F, formatQty, type TradeRow, textOf, withPercentSign, writeDay } from '@ob/trade';
import {
  Button,
  DateField,
  ExportPopup,
  extendConfig,
  followOutcomes,
  GridEditCell,
  MessageFC,
  NumberField,
  Popup,
  PopupRows,
  RadioGroup,
  Select,
  toast,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';
import { rowHost } from '../../lists/page/list-host';
import {
  adjustmentOptions,
  type ExtendLine,
  extendMessage,
  extendStates,
  LendingExtendSettings,
} from '../common/contract-extend';
import type { LendingSummary } from '../common/lending-service';
import { EditGrid, NumberCell } from './edit-grid';
import { agrees, countExtension, days, note, service } from './lending-desk';

const NAME = '批量券源展期';

/** Lets contracts end later. Answers which of them have gone out: the lender has taken them, or nobody knows. */
export function openExtend(rows: readonly TradeRow[]): Promise<readonly TradeRow[]> {
  const settings = new LendingExtendSettings({ service, days }, rows);
  note('[批量券源展期申请弹窗][open]');
  countExtension('showPopup');
  return new Promise((resolve) => {
    let isBusy = false;
    let sent: readonly TradeRow[] = [];
    let summary: LendingSummary | undefined;
    let isLeaving = false;
    const popup = Popup.show({
      ...{ title: NAME, modal: true, className: 'lending-popup', style: { width: 1330 } },
      ...{ buttons: ['提交', '取消'], isButtonDisabled: true },
      content: <Settings settings={settings} onChange={() => popup.setOkBtnDisabled(settings.hasErrors)} />,
      async onBtnClick(press) {
        note(`[批量券源展期申请][click]${isBusy ? '重复提交' : ''}`);
        if (press === 1) return true;
        if (isBusy || settings.hasErrors) return false;
        isBusy = true;
        try {
          // some may have been typed just now
          await settings.queryAllRates();
          // or while that was asked
          if (settings.hasErrors) return false;
          const question = '部分合约费率有调整，展期成功后将按新费率执行，是否继续?';
          if (settings.hasRateNotes && !(await agrees('提示', question))) return false;
          const fault = await settings.whyNot((text) => agrees('提示', text), firmClock);
          if (fault) toast({ type: 'warning', content: fault });
          if (fault !== '') return false;
          countExtension('doOrder');
          // what is typed until the answer comes isn't what went out
          sent = settings.lines.map(sentRowOf);
          const sending = settings.submit();
          followOutcomes(NAME, sent.length, sending);
          summary = await sending;
        } finally {
          isBusy = false;
        }
        isLeaving = true;
        return true;
      },
      popupClosing() {
        if (isBusy) return true;
        if (isLeaving || !settings.checkDataHasChanges()) return false;
        void agrees('券源展期', '数据已进行修改，确定退出券源展期？').then((isAgreed) => {
          isLeaving = isAgreed;
          if (isAgreed) popup.close();
        });
        return true;
      },
      popupWillClose() {
        note('[批量券源展期申请弹窗][close]');
        if (summary) showLendingResults({ sent, resultMap: summary, fileName: NAME });
        resolve(rows.filter((_row, at) => summary && summary.failReason[at]?.state !== 'refused'));
      },
    });
  });
}

const ofContract = [
  { title: 'clientId_s', label: '产品账户', width: 140 },
  { title: F.FN_CASH_COMPACT_ID, label: '合约编号', width: 92 },
  { title: 'stock_code', label: '证券代码', width: 68 },
  { title: 'stock_name', label: '证券名称', width: 76 },
  { title: 'demandNum', label: '展期数量', width: 76 },
] as const;
const columns = [
  ...ofContract,
  { title: 'dueDate', label: '原到期日', width: 84 },
  { title: 'durationNum', label: '展期期限', width: 92 },
  { title: 'compactExpiredDate', label: '新到期日', width: 124 },
  { title: F.FN_REFOCCUPED_RATE, label: '合约费率', width: 64 },
  { title: 'newRatePercent_s', label: '展期费率', width: 64 },
  { title: 'acceptAdjustment', label: '服从调剂', width: 72 },
  { title: 'expiredDate', label: '申请有效期', width: 138 },
  { title: 'remark', label: '备注', width: 180 },
] as const;

const viewOf = (row: TradeRow): TradeRow => ({
  ...{ kid: row['kid'], clientId_s: accountNameOf(rowHost.account(row['projectid'])) },
  [F.FN_CASH_COMPACT_ID]: textOf(row[F.FN_CASH_COMPACT_ID]).replace(/(.{4})(?=.)/g, '$1 '),
  ...{ stock_code: row['stkcode'], stock_name: row['stkname'], dueDate: writeDay(textOf(row[F.FN_VALID_DATE])) },
  demandNum: formatQty(row[F.FN_LEFT_COMPACT_AMOUNT]),
  [F.FN_REFOCCUPED_RATE]: withPercentSign(row[F.FN_REFOCCUPED_RATE]),
});

interface SettingsProps {
  settings: LendingExtendSettings;
  onChange(): void;
}

const Settings = observer(function Settings({ settings, onChange }: SettingsProps) {
  const rows = useMemo(() => settings.lines.map(({ row }) => viewOf(row)), [settings]);
  const cells = useMemo(() => {
    const cell = (Cell: typeof Days) => (kid: string) => {
      const line = settings.lines.find((one) => one.kid === kid);
      return line && <Cell key={kid} {...{ settings, line, onChange }} />;
    };
    return {
      ...{ durationNum: cell(Days), compactExpiredDate: cell(EndDay), acceptAdjustment: cell(Adjustment) },
      ...{ newRatePercent_s: cell(NewRate), expiredDate: cell(ValidUntil), remark: cell(Notes) },
    };
  }, [settings, onChange]);
  const message = settings.getErrorMsg();
  return (
    <>
      <ForAll {...{ settings, onChange }} />
      <EditGrid name="LendingExtendSettings" {...{ columns, rows, cells }} />
      {message && <MessageFC type="warn" content={message} />}
    </>
  );
});

const kinds = [
  { value: 'extendDay', label: '展期期限' },
  { value: 'newDate', label: '新到期日' },
] as const;

/** What is set for all contracts at once. */
const ForAll = observer(function ForAll({ settings, onChange }: SettingsProps) {
  const { selectType, extendDay, newDate, acceptAdjustment, expiredDate } = settings.topInfoState;
  const isByDays = selectType === 'extendDay';
  async function apply(): Promise<void> {
    const proposed = settings.propose();
    const closed = proposed.filter(({ moved }) => moved);
    const isMoved = closed.length > 0 && (await agreesToMove(closed));
    await settings.batchApply(proposed, isMoved);
    onChange();
  }
  return (
    <div className="lending-options">
      <RadioGroup
        label="展期方式"
        options={kinds}
        value={selectType}
        onChange={(value) => settings.setTop({ selectType: value })}
      />
      {isByDays ? (
        <NumberField
          aria-label="展期期限"
          className="days"
          placeholder="[1,182]天范围内"
          unit="天"
          decimals={0}
          maxLength={3}
          autoFocus
          value={extendDay}
          onChange={(text) => settings.setTop({ extendDay: text })}
          onKeyDown={(event) => {
            // it sets the rows; where they are set, it sends them as everywhere else
            if (event.key !== 'Enter' || event.repeat || settings.topFault || settings.isSet) return;
            event.preventDefault();
            event.stopPropagation();
            void apply();
          }}
        />
      ) : (
        <DateField
          aria-label="新到期日"
          value={newDate}
          isDisabled={(day) => !days.isTradeDay(day) || day <= days.today()}
          onChange={(day) => settings.setTop({ newDate: day })}
        />
      )}
      <span>服从调剂</span>
      <Select
        aria-label="服从调剂"
        className="short"
        options={adjustmentOptions}
        value={acceptAdjustment}
        onChange={(value) => settings.setTop({ acceptAdjustment: value })}
      />
      <span>申请有效期</span>
      <DateField
        aria-label="申请有效期"
        value={expiredDate}
        isDisabled={(day) => day < days.today()}
        onChange={(day) => settings.setTop({ expiredDate: day })}
      />
      <Button disabled={settings.topFault !== ''} title={settings.topFault} onClick={() => void apply()}>
        批量设置
      </Button>
    </div>
  );
});

type Closed = ReturnType<LendingExtendSettings['propose']>;
const closedColumns = [
  { title: 'clientId_s', label: '产品/账户', width: 195 },
  { title: F.FN_CASH_COMPACT_ID, label: '合约编号', width: 140 },
  { title: 'remark', label: '备注', width: 380 },
] as const;

/** The new days are none of trade. */
async function agreesToMove(closed: Closed): Promise<boolean> {
  const rows = closed.map(({ line, moved }) => ({
    ...viewOf(line.row),
    remark: `展期到期日为非交易日，需延后至后续最近的交易日期${writeDay(moved!)}`,
  }));
  const { idx } = await Popup.showAsync({
    ...{ title: '提示', modal: true, className: 'lending-popup', style: { width: 760 }, buttons: ['是', '否'] },
    comesByItself: true,
    onBtnClick: () => true,
    content: (
      <>
        <p className="lending-message">
          以下产品账户的展期到期日为非交易日，是否延后至后续最近的交易日期，请您确认核实。
        </p>
        <EditGrid name="NonTradeDateConfirm" columns={closedColumns} rows={rows} cells={{}} />
      </>
    ),
  });
  return idx === 0 || idx === 'enter';
}

interface CellProps {
  settings: LendingExtendSettings;
  line: ExtendLine;
  onChange(): void;
}

const nameOf = ({ row }: ExtendLine) => `${textOf(row['stkname'])} ${textOf(row[F.FN_CASH_COMPACT_ID])}`;

const Days = observer(function Days({ settings, line, onChange }: CellProps) {
  return (
    <NumberCell
      label={`${nameOf(line)} 展期期限`}
      value={line.durationNum}
      decimals={0}
      maxLength={3}
      unit="天"
      invalid={line.durationNum !== '' && settings.notesOf(line).some(({ field }) => field === 'durationNum')}
      onChange={(text) => {
        settings.extendDateOnChange(line, text);
        onChange();
      }}
      onLeave={() => void settings.queryRate(line)}
    />
  );
});

const EndDay = observer(function EndDay({ settings, line, onChange }: CellProps) {
  const change = async (day: string) => {
    settings.newDateOnChange(line, day);
    const moved = settings.movedDate(day);
    const question = `展期到期日为非交易日，是否延后至后续最近的交易日期\n${moved && writeDay(moved)}`;
    if (moved && (await agrees('提示', question))) settings.newDateOnChange(line, moved);
    onChange();
    await settings.queryRate(line);
  };
  return (
    <GridEditCell>
      <DateField
        aria-label={`${nameOf(line)} 新到期日`}
        value={line.compactExpiredDate}
        onChange={(day) => void change(day)}
      />
    </GridEditCell>
  );
});

const Adjustment = observer(function Adjustment({ settings, line }: CellProps) {
  return (
    <GridEditCell>
      <Select
        aria-label={`${nameOf(line)} 服从调剂`}
        options={adjustmentOptions}
        value={line.acceptAdjustment}
        onChange={(value) => settings.change(line, { acceptAdjustment: value })}
      />
    </GridEditCell>
  );
});

const ValidUntil = observer(function ValidUntil({ settings, line, onChange }: CellProps) {
  return (
    <GridEditCell>
      <DateField
        aria-label={`${nameOf(line)} 申请有效期`}
        value={line.expiredDate}
        onChange={(day) => {
          settings.change(line, { expiredDate: day });
          onChange();
        }}
      />
    </GridEditCell>
  );
});

const NewRate = observer(function NewRate({ line }: CellProps) {
  return <span className={line.hasOtherRate ? 'yellow' : ''}>{withPercentSign(line.rate)}</span>;
});

const Notes = observer(function Notes({ settings, line }: CellProps) {
  const notes = line.durationNum ? settings.notesOf(line) : [];
  return (
    <span
      className={notes.some(({ type }) => type === 'error') ? 'red' : 'yellow'}
      title={notes.map(({ msg }) => msg).join('；')}
    >
      {notes.map(({ msg }) => msg).join('；')}
    </span>
  );
});

const resultColumns = [
  { title: 'result', label: '结果', width: 76 },
  ...ofContract,
  { title: 'refoccuped_rate', label: '合约费率', width: 72 },
  { title: 'newRatePercent_s', label: '展期费率', width: 72 },
  { title: 'durationNum', label: '展期期限', width: 72 },
  { title: 'compactExpiredDate', label: '新到期日', width: 88 },
  { title: 'acceptAdjustment', label: '服从调剂', width: 68 },
  { title: 'expiredDate', label: '申请有效期', width: 88 },
  { title: 'remark', label: '备注', width: 320 },
] as const;

const colours = { 申请成功: 'green', 申请失败: 'red', 结果未知: 'yellow' } as Readonly<Record<string, string>>;
const ResultGrid = extendConfig()({
  cssClassForCell({ label, row }) {
    if (label === 'result') return `${colours[textOf(row['result'])]} text-left`;
    if (label === 'remark') return 'red text-left';
    return label === 'stock_name' ? 'yellow1 text-left' : 'text-left';
  },
});

interface Results {
  readonly sent: readonly TradeRow[];
  readonly resultMap: LendingSummary;
  readonly fileName: string;
}

const sentRowOf = (line: ExtendLine): TradeRow => ({
  ...{ ...viewOf(line.row), durationNum: line.durationNum, newRatePercent_s: withPercentSign(line.rate) },
  compactExpiredDate: writeDay(line.compactExpiredDate),
  expiredDate: line.expiredDate && writeDay(line.expiredDate),
  acceptAdjustment: adjustmentOptions.find(({ value }) => value === line.acceptAdjustment)?.label,
});

/** What became of each contract. It can be kept as a file. */
function showLendingResults({ sent, resultMap, fileName }: Results): void {
  const rows = sent.map((row, at): TradeRow => {
    const { failReason = '', state = 'unknown' } = resultMap.failReason[at] ?? {};
    return { ...row, result: extendStates[state], remark: failReason };
  });
  const shown = resultColumns.map((column) => ({ ...column }));
  Popup.show({
    ...{
      title: fileName,
      modal: true,
      className: 'lending-popup',
      style: { width: 1180 },
      buttons: ['导出', '关闭'],
    },
    disableEnter: true,
    content: (
      <>
        <PopupRows count={rows.length}>
          <ResultGrid
            name={`ResultPopup_${rows.length}`}
            headers={shown}
            data={rows}
            {...{ flatten: true, sortable: true, selectable: true, paginationVisible: false }}
          />
        </PopupRows>
        <MessageFC {...extendMessage(resultMap)} autoClose={false} />
      </>
    ),
    onBtnClick(press) {
      if (press === 1) return true;
      ExportPopup.show({ files: [{ fileName, columns: shown, getData: () => rows }] });
      return false;
    },
  });
}
