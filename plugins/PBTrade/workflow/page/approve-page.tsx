import { host, Panel, useShortcuts } from '@ob/renderer';
import { ApproveResult, READING, storeEvent, systemClock, type TradeRow, textOf } from '@ob/trade';
import {
  Button,
  Checkbox,
  focusRows,
  isTickUnseen,
  ListPanel,
  listPages,
  newList,
  startOperation,
  TabStrip,
  Veil,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { shortcutOf } from '../../data/page/user';
import { cacheSource, LISTS_KEY, listHost } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { SamePress } from '../../rules/common/same-press';
import { type ApprovalKind, approvalKinds, kindsInOrder } from '../common/approval-kinds';
import { approvalList } from '../common/approval-lists';
import type { Answer } from '../common/approve';
import type { Hand } from '../common/hands';
import { approvalDesk, isTickedByDefault, tickByDefault, useBoard, useBoardRecords } from './approval-desk';
import { answerWithConfirm, isAskedAbout } from './approve-instructions';
import { AutoSwitch } from './auto-switch';
import { Distribution } from './distribution';
import { useInHand } from './in-hand';
import { InstrDetail } from './instr-detail';
import type { PostPageProps } from './instr-manage-page';
import { withDetails } from './instr-popup';

const instructions = cacheSource(() => tradeCacheStore.getInstr(), storeEvent.CalcInstrChange);
const captions: Readonly<Record<Hand, string>> = { waiting: '待审批', passed: '已通过', refused: '已拒绝' };
const hands = Object.keys(captions) as Hand[];
/** Where he was the last time. */
const LAST = 'instrApprove';
const lastOf = <T extends string>(name: string, all: readonly T[]): T =>
  all.find((one) => one === host.prefs.getPref(LAST)[name]) ?? all[0]!;

function pageOf(hand: Hand, kind: ApprovalKind) {
  const { handOf, catalogs } = approvalDesk();
  return listPages.get(`instr.approve.${hand}.${kind}`, () =>
    newList(withDetails(approvalList(listHost(instructions, []), handOf, hand, kind)), catalogs[hand]),
  );
}

/** All lists of what waits have the same filters. */
const searchOfWaiting = () =>
  approvalDesk().catalogs.waiting.getPageSearch(pageOf('waiting', 'st').list.filters as never);

/** Where approvers answer what others have placed: everything that is ticked, whichever list it stands in. */
export const ApprovePage = observer(function ApprovePage({ isShown }: PostPageProps) {
  const { board, handOf, opened: seen, catalogs } = approvalDesk();
  useBoardRecords(isShown);
  const [hand, setHand] = useState(() => lastOf('lastTabName', hands));
  const [kind, setKind] = useState(() => lastOf('lastInstrType', kindsInOrder));
  const [opened, setOpened] = useState<readonly string[]>([]);
  const [focused, setFocused] = useState<Readonly<Record<string, TradeRow | undefined>>>({});
  const rows = useRef<HTMLElement>(null);
  const key = `${hand}.${kind}`;
  if (!opened.includes(key)) setOpened([...opened, key]);
  useEffect(() => {
    if (hand === 'waiting') seen.add(kind);
    host.prefs.savePart(LAST, ['lastTabName'], hand);
    host.prefs.savePart(LAST, ['lastInstrType'], kind);
  }, [hand, kind, seen]);
  useLayoutEffect(() => {
    const search = searchOfWaiting();
    const look = () => board.look(isShown && hand === 'waiting' ? kind : undefined, (row) => search.onFilter(row));
    look();
    const listening = catalogs.waiting.event.on('update', look);
    return () => listening.dispose();
  }, [board, catalogs, isShown, hand, kind]);
  const goToRows = useEffectEvent(() =>
    rows.current?.querySelector<HTMLElement>('section:not([hidden]) > .list-panel .TbodyWrap')?.focus(),
  );
  useShortcuts({ [LISTS_KEY]: () => focusRows(rows.current) });
  useEffect(() => {
    // who goes along the tabs by keys is still on his way
    if (isShown && !document.activeElement?.matches(':focus-visible')) goToRows();
  }, [isShown]);
  const chosen = focused[key];
  // the record as it is now: lists keep theirs in place
  const row = chosen && (tradeCacheStore.getInstr(textOf(chosen['kid'])) ?? chosen);
  const inHand = useInHand(handOf, row);
  return (
    <div className="instr-manage">
      <header>
        <Hands value={hand} onChange={setHand} />
        <small className="hotkey">{LISTS_KEY}</small>
        {hand === 'waiting' && <Answers />}
        <AutoSwitch name="instAutoApprove" />
      </header>
      <section ref={rows} className="rows">
        <Kinds hand={hand} value={kind} onChange={setKind} />
        {opened.map((one) => {
          const [ofHand, ofKind] = one.split('.') as [Hand, ApprovalKind];
          return (
            <Panel key={one} hidden={one !== key}>
              <ListPanel
                page={pageOf(ofHand, ofKind)}
                {...(ofHand === 'waiting' && { ticks: board.ticks[ofKind], autoChecked: board.isTicked })}
                tools={<SyncButton />}
                onFocus={(next) => setFocused((before) => ({ ...before, [one]: next }))}
                hasCurrent
              />
            </Panel>
          );
        })}
      </section>
      <aside>
        <Veil stale={pageOf(hand, kind).note}>
          {row ? (
            <InstrDetail row={row} inHand={handOf(row) === 'waiting' ? inHand : undefined} />
          ) : (
            <section className="instr-detail none">选中一条指令，查看其详情</section>
          )}
        </Veil>
        <Distribution />
      </aside>
    </div>
  );
});

function Hands({ value, onChange }: { value: Hand; onChange(hand: Hand): void }) {
  const { board } = useBoard();
  const tabs = hands.map((id) => ({
    ...{ id, name: captions[id] },
    label: (
      <>
        <b>{board.total(id)}</b>
        {captions[id]}
      </>
    ),
  }));
  return <TabStrip label="指令审批" {...{ tabs, value, onChange }} />;
}

const MOST = 99;

interface KindsProps {
  hand: Hand;
  value: ApprovalKind;
  onChange(kind: ApprovalKind): void;
}

function Kinds({ hand, value, onChange }: KindsProps) {
  const { board } = useBoard();
  const tabs = kindsInOrder.map((id) => {
    const count = board.counts[hand][id];
    return { id, label: approvalKinds[id], info: count > MOST ? `+${MOST}` : count || undefined };
  });
  return <TabStrip className="kinds" label="指令类别" {...{ tabs, value, onChange }} />;
}

/** Answers all that is ticked. */
function Answers() {
  const { board } = useBoard();
  const [presses] = useState(() => new SamePress(systemClock, READING));
  const [isTicked, setTicked] = useState(isTickedByDefault);
  const search = searchOfWaiting();
  const ticked = () => board.chosen((row) => search.onFilter(row));
  const count = ticked().length;

  async function answer(wanted: Answer, caption: string): Promise<void> {
    if (!startOperation('[InstrStockQry.doOrder]', `[指令管理-审批]${caption}`)) return;
    // a box may have been clicked in the row that had just come below the pointer
    const wantsQuestion = isAskedAbout(wanted) || isTickUnseen(document.body);
    const rows = ticked();
    const meant = board.meant(rows, wantsQuestion);
    if (!meant.rows.length) return;
    // between two presses that follow each other so soon nobody reads what has come, but he may have ticked what he knew
    const [known, among] = [meant.isAsked ? [] : meant.rows, rows].map((some) => some.map(({ kid }) => kid));
    if (!wantsQuestion && presses.isAgain(caption, known, among)) return;
    board.untick((await answerWithConfirm(meant.rows, wanted, meant.isAsked)) ?? []);
  }
  const pass = () => void answer(ApproveResult.PASS, '通过');
  const reject = () => void answer(ApproveResult.REJECT, '拒绝');
  const [passKey, rejectKey] = [shortcutOf('instr_approval_pass'), shortcutOf('instr_exec')];
  useShortcuts({ ...(passKey && { [passKey]: pass }), ...(rejectKey && { [rejectKey]: reject }) });
  return (
    <>
      <Button className="answer" kind="main" data-action="pass-instr" onClick={pass}>
        通过{inBrackets(passKey)} <small>({count})</small>
      </Button>
      <Button className="answer" data-action="reject-instr" onClick={reject}>
        拒绝{inBrackets(rejectKey)} <small>({count})</small>
      </Button>
      <Checkbox
        className="by-default"
        checked={isTicked}
        onChange={(next) => {
          setTicked(next);
          tickByDefault(next);
        }}
      >
        默认全选
      </Checkbox>
    </>
  );
}

const inBrackets = (key: string | undefined) => (key ? ` (${key})` : '');
