/*
 * Shows what a fund pays its dividends as and lets the user ask for another way. The edit button
 * swaps the text for a select, whose choice goes to the firm as one request. When that succeeds,
 * the new way is noted in `asked`, which outlives the component, so a cell that is drawn again
 * still shows it.
 */
import { api, CacheStore } from '@ob/renderer';
import { PBDicts as F, type TradeRow, toldOf } from '@ob/trade';
import { Icon, Select, toast } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import {
  dividendOutcome,
  dividendRequest,
  dividendText,
  dividendWays,
  firstChoice,
  hasDividendWay,
  waitingWay,
} from '../common/dividend-way';

/** What was asked for here. Records tell it only when the fund's company has confirmed it. */
const asked = new Map<string, { readonly before: unknown; readonly now: string }>();
const keyOf = (row: TradeRow) => `${row[F.FN_PROJECTID]}:${row[F.FN_STKCODE]}`;
/**
 * The note counts only while the row has the value it had at the time of asking. As soon as the
 * record brings another, the record is shown.
 */
const wayOf = (row: TradeRow) => {
  const own = asked.get(keyOf(row));
  return own && own.before === row[F.FN_DIVIDENDWAY] ? own.now : row[F.FN_DIVIDENDWAY];
};

/** What becomes of the dividends of a fund, and another choice. */
export function DividendWay({ row }: { row: TradeRow }) {
  const [isEdited, setEdited] = useState(false);
  const [isSending, setSending] = useState(false);
  const choice = useRef<HTMLSpanElement>(null);
  // the click that wants another way shows what there is
  useEffect(() => {
    // The input exists only after the select has been rendered, so the click waits for an effect.
    if (isEdited) choice.current?.querySelector('input')?.click();
  }, [isEdited]);
  const value = wayOf(row);
  if (!hasDividendWay(row)) return '-';
  const choose = async (way: string) => {
    setEdited(false);
    setSending(true);
    const [funcid, params] = dividendRequest(row, CacheStore.asset(row[F.FN_PROJECTID])?.fundacct, way);
    const told = toldOf(await api.callLBMAsync(funcid, params));
    const isDone = told.errcode === 0;
    // `before` takes the row's own value and not the shown one, because `wayOf` compares it with
    // the row.
    if (isDone) asked.set(keyOf(row), { before: row[F.FN_DIVIDENDWAY], now: waitingWay(value, way) });
    setSending(false);
    toast({ type: isDone ? 'success' : 'error', content: dividendOutcome(row, way, told) });
  };
  if (isEdited) {
    return (
      <span ref={choice}>
        <Select
          autoFocus
          aria-label="分红方式"
          placeholder="请选择分红方式"
          options={[...dividendWays]}
          value={firstChoice(value)}
          onChange={(way) => void choose(way)}
          onBlur={() => setEdited(false)}
        />
      </span>
    );
  }
  return (
    <span className="dividend-way">
      {dividendText(value)}
      <button type="button" aria-label="修改分红方式" disabled={isSending} onClick={() => setEdited(true)}>
        <Icon name="edit" size={12} />
      </button>
    </span>
  );
}
