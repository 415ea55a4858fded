/*
 * Fetches the option notices and the bulletins, announces them in the reminder strip and shows
 * them in popups. One service object holds the latest notice tables: the announcement counts from
 * them, the popup picks its first tab by them, and each board refreshes them before it takes its
 * part. The user can silence the announcement for the day, which is kept in his preferences.
 * Bulletins go their own way, from one query straight to a marquee and from there to a popup.
 */
import { firmToday, host, reminderStrip, User } from '@ob/renderer';
import {
  formatTimeOfDay,
  PB_LBM,
  processLog,
  queriedSource,
  systemClock,
  type Told,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Checkbox, classes, ListPanel, ListTabs, Popup, RefreshBtn } from '@ob/ui';
import { useState } from 'react';
import { syncAccounts } from '../../data/page/sync-accounts';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { MarqueeRunner } from '../../messages/page/marquee';
import { isSilenced, type NoticeTables, noticeTables, noticeTypes, optionNotices } from '../common/option-notices';
import './option-notices.css';

const BULLETINS = 'bulletins';
const GROUP = 'stockOption';
const SILENCED = 'stkOptNoticeNoRemind';
/** What the counters have of notices, when accounts are synchronised. */
const NOTICES = 536_870_912;

/**
 * A function and not a constant, so that the user is read anew at each use.
 */
const userId = () => textOf(User.PB_GPARAMS.g_userid);
const isSilent = () => isSilenced(host.prefs.getPref(GROUP)[SILENCED], userId(), firmToday());

/** Daily notices to who trades options, and the counters' board. */
class StockOptionNoticeService {
  /**
   * Replaced as a whole by take and by ask, and not changed in place here.
   */
  tableDatas: NoticeTables = new Map();
  /** For whom and when it was announced: once a day. */
  private shown = '';

  /** Each time that the page of options is opened. */
  async queryNoticeInfo(): Promise<void> {
    const answer = await ask(PB_LBM.STOCKOPTION_NOTICE, {});
    // Ends before shown is written, so after a failure the next opening of the page tries again.
    if (!this.take(answer)) return;
    // User and day together, so that another user or the next day counts as not yet announced.
    const now = `${userId()} ${firmToday()}`;
    // Silence is tested before shown is written, so a user who takes it back can still be told at
    // the next opening on that day.
    if (this.shown === now || isSilent()) return;
    this.shown = now;
    // A type with 3 rows adds its label and 3 条. One with no rows, or without a table, adds
    // nothing.
    const counts = noticeTypes.flatMap(({ field, label }) => {
      const count = this.tableDatas.get(field)?.length;
      return count ? [`${label} ${count} 条`] : [];
    });
    // a dialog would take the keys of an order that is being typed
    reminderStrip.show({
      ...{ id: 'option-notices', icon: 'info', rank: 1, title: '期权通知', text: counts.join('，') },
      onOpen: () => this.showNoticeInfo(),
      onClose() {},
    });
  }

  /**
   * Serves the boards. Unlike take, it throws on an error, so that a list can show its failure.
   * The ask called inside is the imported function and not this method.
   */
  async ask(): Promise<Told> {
    const answer = await ask(PB_LBM.STOCKOPTION_NOTICE, {});
    if (answer.errcode) throw new Error(answer.errmsg);
    // also when there are none any more
    this.tableDatas = noticeTables(answer) ?? new Map();
    return answer;
  }

  showNoticeInfo(): void {
    Popup.show({
      ...{ title: '提示', className: 'stockOptionNoticeInfoPopup flush', style: { width: 900 }, buttons: ['关闭'] },
      content: <StockOptionNoticePopup />,
      footer: <NoRemind />,
      onBtnClick: () => true,
    });
  }

  /**
   * Independent of the notices: a failure is only logged, and without bulletins no strip appears.
   */
  async showBulletinBoard(): Promise<void> {
    const { errcode, errmsg, data } = await ask(PB_LBM.BULLETIN_BOARD, { querytype: 1 });
    if (errcode) return processLog.error('[StockOptionNotice] no bulletins', errcode, errmsg);
    if (!data.length) return;
    reminderStrip.show({
      ...{ id: BULLETINS, icon: 'paper', title: '公告信息', stays: 60_000, onClose() {} },
      action: <BulletinRunner bulletins={data} />,
    });
  }

  /**
   * True only if the answer brought tables, which is what lets queryNoticeInfo go on to announce
   * them.
   */
  private take(answer: Told): boolean {
    const tables = answer.errcode ? undefined : noticeTables(answer);
    if (answer.errcode) processLog.error('[StockOptionNotice]', answer.errcode, answer.errmsg);
    // what was told before holds on
    if (tables) this.tableDatas = tables;
    return tables !== undefined;
  }
}

export const stockOptionNoticeService = new StockOptionNoticeService();

function StockOptionNoticePopup() {
  // Chosen once, when the popup opens: the first type that has rows, or settle if none has. A
  // later refresh doesn't move the user to another tab.
  const [active, setActive] = useState(
    () => noticeTypes.find(({ field }) => stockOptionNoticeService.tableDatas.get(field)?.length)?.field ?? 'settle',
  );
  return (
    <ListTabs
      {...{ label: '期权通知', value: active, onChange: setActive }}
      tabs={noticeTypes.map((type) => ({
        ...{ id: type.field, label: type.label },
        content: (toolbar) => <StockOptionNoticeBoard {...{ type, toolbar }} />,
      }))}
    />
  );
}

function StockOptionNoticeBoard({ type, toolbar }: { type: (typeof noticeTypes)[number]; toolbar: Element | null }) {
  const page = tradePage(`noticeInfo_${type.field}`, () =>
    optionNotices(type, {
      ...rowHost,
      source: queriedSource(async () => {
        // The answer covers all types, so each board's query renews the shared tables and then
        // takes only its own part.
        await stockOptionNoticeService.ask();
        // A copy, so the list can't change the service's array. A type without a table gives an
        // empty list.
        return [...(stockOptionNoticeService.tableDatas.get(type.field) ?? [])];
      }, systemClock),
      stock: (market, stkcode) => tradeCacheStore.stock(market, stkcode),
    }),
  );
  const refresh = async () => {
    // Comes before the reload, so that the query finds what the synchronisation has brought.
    await syncAccounts({ tradeType: 'stockOption', datafilter: NOTICES });
    page.reload();
  };
  return <ListPanel {...{ page, toolbar }} tools={<RefreshBtn onClick={() => void refresh()} />} />;
}

/** For this user and this day alone. */
function NoRemind() {
  // Passed uncalled, so the preference is read once at mounting. After that the state follows the
  // checkbox.
  const [isOff, setOff] = useState(isSilent);
  return (
    <Checkbox
      checked={isOff}
      onChange={(next) => {
        // Stored under the user's id, and as a day rather than a flag, because isSilenced is given
        // the current day to hold against it.
        host.prefs.savePart(GROUP, [SILENCED, userId()], next ? firmToday() : '');
        setOff(next);
      }}
    >
      当日不再提醒
    </Checkbox>
  );
}

/** Their titles run through. The one that is pressed is read. */
function BulletinRunner({ bulletins }: { bulletins: readonly TradeRow[] }) {
  // One handler serves the whole marquee: closest finds the title around the pressed spot by its
  // data-sno. A press beside the titles finds none, and then the first bulletin is opened.
  const open = ({ target }: { target: EventTarget }) => {
    const sno = target instanceof Element && target.closest('[data-sno]')?.getAttribute('data-sno');
    const first = bulletins.find((one) => textOf(one['sno']) === sno) ?? bulletins[0];
    // The strip goes as soon as one bulletin is opened; the popup lists them all, so the others
    // stay within reach.
    reminderStrip.close(BULLETINS);
    Popup.show({
      ...{ title: '公告信息', className: 'stockOptionNoticeInfoPopup flush', style: { width: 760 }, buttons: [] },
      content: <BulletinDetail {...{ bulletins, first }} />,
    });
  };
  return (
    <MarqueeRunner speed={40} onClick={open}>
      {bulletins.map(({ sno, msgtitle }) => (
        <span key={textOf(sno)} className="bulletin" data-sno={textOf(sno)}>
          {textOf(msgtitle)}
        </span>
      ))}
    </MarqueeRunner>
  );
}

function BulletinDetail({ bulletins, first }: { bulletins: readonly TradeRow[]; first: TradeRow | undefined }) {
  // Holds the row itself. The active mark compares by identity, which works because first comes
  // out of the same array.
  const [selected, select] = useState(first);
  const time = ({ opertime }: TradeRow) => formatTimeOfDay(textOf(opertime), false);
  return (
    <div className="bulletins">
      <ul>
        {bulletins.map((one) => (
          <li key={textOf(one['sno'])}>
            <button type="button" className={classes(one === selected && 'active')} onClick={() => select(one)}>
              {textOf(one['msgtitle'])}
              <small>发布时间 ：{time(one)}</small>
            </button>
          </li>
        ))}
      </ul>
      {selected && (
        <article>
          <h4 title={textOf(selected['msgtitle'])}>{textOf(selected['msgtitle'])}</h4>
          <small>
            发布时间 ：{textOf(selected['begindate'])} {time(selected)}
          </small>
          <p>{textOf(selected['msginfo'])}</p>
        </article>
      )}
    </div>
  );
}
