import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { answerFault, toldOf } from '../../backend/common/ask';
import { TIMED_OUT } from '../../backend/common/calls';
import { User } from '../../backend/page/backend';
import { type Day, writeDay } from '../../core/common/calendar';
import { splitList, type TradeRow, textOf } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { PB_MENU } from '../../core/common/vocabulary/menus';
import { host } from '../../host/page/host';
import { sendChange } from '../../renderer/page/send-change';
import { serverClock } from '../../renderer/page/server-clock';
import { MultipleCombobox } from '../../ui/page/fields/comboboxes';
import { DateField } from '../../ui/page/fields/date-field';
import { TextAreaField } from '../../ui/page/fields/text-area';
import { Button } from '../../ui/page/kit/button';
import { Switch } from '../../ui/page/kit/checks';
import { Dialog } from '../../ui/page/kit/dialog';
import { FormRow } from '../../ui/page/kit/form-row';
import { showLayer } from '../../ui/page/kit/layers';
import { SuggestField } from '../../ui/page/kit/select';
import { TextField } from '../../ui/page/kit/text-field';
import { toast } from '../../ui/page/kit/toast';
import {
  calendarReminderOptions,
  draftFaults,
  draftOf,
  type EventDraft,
  formatHms,
  isTimeOfDay,
  isWholeDay,
  lengthOf,
  newDraft,
  pickReminder,
  recordOf,
  timesOfDay,
  timeText,
} from '../common/event';
import { CALENDAR_TIME_OUT, investmentCalendar } from './calendar';
import { HighlightText } from './highlight-text';
import './calendar.css';

const titles = { add: '新建事件', edit: '编辑事件', detail: '事件详情' } as const;

export interface CalendarDialogOptions {
  type?: keyof typeof titles;
  title?: string;
  /** The event, or message, that it is about. */
  data?: TradeRow;
  /** Where a new one begins. */
  defaultDate?: Day;
}

let closeLast = () => {};

/** One at a time. */
export function showCalendarEventDialog(options: CalendarDialogOptions): void {
  closeLast();
  const close = showLayer(<CalendarEventDialog {...options} close={() => close()} />);
  closeLast = close;
}

function CalendarEventDialog({ type = 'add', title, close, ...about }: CalendarDialogOptions & { close(): void }) {
  const [mode, setMode] = useState(type);
  if (mode === 'detail') {
    return (
      <EventDetail title={title ?? titles.detail} data={about.data ?? {}} close={close} edit={() => setMode('edit')} />
    );
  }
  return <CalendarEventEditor title={mode === type && title ? title : titles[mode]} {...about} close={close} />;
}

interface DetailProps {
  title: string;
  data: TradeRow;
  close(): void;
  edit(): void;
}

const EventDetail = observer(function EventDetail({ title, data, close, edit }: DetailProps) {
  const store = investmentCalendar;
  const begin = textOf(data['begindate']);
  const end = textOf(data['enddate']);
  const products = splitList(data['projectids']);
  const lines: [string, ReactNode][] = [
    ['标题', <HighlightText key="title" data={textOf(data['title'])} highLight />],
    ['类型', store.typeName(data)],
    ['日期', begin && (end > begin ? `${writeDay(begin)} 至 ${writeDay(end)}` : writeDay(begin))],
    ['时间', data['endtime'] ? timeText(data) : data['begintime'] ? formatHms(data['begintime']) : ''],
    ['收到', data['msgid'] ? `${writeDay(textOf(data['createdate']))} ${formatHms(data['createtime'])}` : ''],
    ['提醒', isWholeDay(data) ? '' : reminderText(data)],
    ['产品', products.map((id) => store.productName(id)).join('、')],
    ['内容', textOf(data['abstract'])],
  ];
  const menuid = store.menuOf(data);
  const isElsewhere = menuid !== PB_MENU.INVESTMENT_CALENDAR && User.hasMenu(menuid);
  const go = () => {
    close();
    void host.router.navigateTo(menuid);
  };
  const isOwn = textOf(data['source']) === '3' && textOf(data['userid']) === textOf(User.PB_USERINFO.uid);
  return (
    <Dialog
      title={title}
      onClose={close}
      cancelText="关闭"
      footer={
        <>
          {isOwn && !data['msgid'] && <Button onClick={edit}>编辑</Button>}
          {isElsewhere && <Button onClick={go}>前往{host.menus.caption(menuid)}</Button>}
        </>
      }
    >
      <dl className="calendar-detail">
        {lines.map(
          ([caption, value]) =>
            value && (
              <div key={caption}>
                <dt>{caption}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
    </Dialog>
  );
});

function reminderText(event: TradeRow): string {
  const modes = textOf(event['notify_mode']).split(',');
  return calendarReminderOptions.flatMap(({ value, label }) => (modes.includes(value) ? [label] : [])).join('、');
}

interface EditorProps extends Pick<CalendarDialogOptions, 'data' | 'defaultDate'> {
  title: string;
  close(): void;
}

/** What the user writes into his calendar. It stays open until the firm has it. */
function CalendarEventEditor({ title, data, defaultDate, close }: EditorProps) {
  const [draft, setDraft] = useState<EventDraft>(() =>
    data ? draftOf(data, serverClock.now()) : newDraft(serverClock.now(), defaultDate),
  );
  const [fault, setFault] = useState('');
  const [isBusy, setBusy] = useState(false);
  // nothing is said of what isn't filled in yet, until somebody wants to save it
  const [isTried, setTried] = useState(false);
  const days = lengthOf(data);
  const faults = draftFaults(draft, days);
  const told = isTried ? faults : {};
  const change = (values: Partial<EventDraft>) => {
    setDraft({ ...draft, ...values });
    setFault('');
  };
  const products = investmentCalendar.products;
  async function save(): Promise<void> {
    setTried(true);
    if (Object.keys(faults).length) return;
    setBusy(true);
    const { uid, orgid } = User.PB_USERINFO;
    const record = recordOf(draft, { uid, orgid }, data);
    const timeout = CALENDAR_TIME_OUT;
    const answer = await sendChange(PB_LBM.INVESTMENTCALENDAR_EVENT_HANDLE, record, { timeout });
    const { errcode, errmsg } = toldOf(answer);
    setBusy(false);
    // it may be there all the same, and a second one would be, too
    if (errcode === TIMED_OUT) return setFault('没有应答，事件可能已经保存，请先在日历中查看');
    if (errcode) return setFault(`未能保存：${answerFault({ errcode, errmsg })}`);
    toast({ type: 'success', content: data ? '事件已修改' : '事件已创建' });
    close();
  }
  return (
    <Dialog title={title} confirmText="保存" busy={isBusy} onConfirm={() => void save()} onClose={close}>
      <div className="calendar-editor">
        <FormRow label="标题" error={told.title}>
          <TextField
            value={draft.title}
            maxLength={100}
            invalid={Boolean(told.title)}
            onChange={({ target }) => change({ title: target.value })}
          />
        </FormRow>
        <FormRow label="日期" error={told.day} hint={days > 0 && `共 ${days + 1} 天，结束日期随之移动`}>
          <DateField value={draft.day} keepsValue showToday onChange={(day) => change({ day })} />
        </FormRow>
        <FormRow group label="时间" error={told.time}>
          <span className="times">
            <Switch label="全天" checked={draft.isWhole} onChange={(isWhole) => change({ isWhole })}>
              全天
            </Switch>
            <CustomTimePicker
              label="开始时间"
              disabled={draft.isWhole}
              value={draft.begin}
              onChange={(begin) => change({ begin })}
            />
            至
            <CustomTimePicker
              label="结束时间"
              disabled={draft.isWhole}
              value={draft.end}
              onChange={(end) => change({ end })}
            />
          </span>
        </FormRow>
        {!draft.isWhole && (
          <FormRow label="提醒" error={told.reminders}>
            <MultipleCombobox
              options={calendarReminderOptions}
              value={calendarReminderOptions.filter(({ value }) => draft.reminders.includes(value))}
              onSelect={(options) => {
                const values = options.map(({ value }) => value);
                const picked = values.find((value) => !draft.reminders.includes(value));
                change({ reminders: picked ? pickReminder(draft.reminders, picked) : values });
              }}
            />
          </FormRow>
        )}
        <FormRow label="产品">
          <MultipleCombobox
            options={products}
            value={products.filter(({ value }) => draft.projectids.includes(value))}
            placeholder="不限产品"
            clearable
            onSelect={(options) => change({ projectids: options.map(({ value }) => value) })}
          />
        </FormRow>
        <FormRow label="内容" error={fault}>
          <TextAreaField value={draft.content} maxLength={500} onChange={(content) => change({ content })} />
        </FormRow>
      </div>
    </Dialog>
  );
}

const suggestions = timesOfDay.map((time) => ({ value: time, label: time }));

interface TimePickerProps {
  label: string;
  value: string;
  disabled: boolean;
  onChange(time: string): void;
}

/** A time of day, as typed, or one of the half hours. */
function CustomTimePicker({ label, value, disabled, onChange }: TimePickerProps) {
  return (
    <SuggestField
      aria-label={label}
      placeholder="09:30"
      {...{ value, suggestions, disabled, onChange }}
      invalid={!disabled && !isTimeOfDay(value)}
    />
  );
}
