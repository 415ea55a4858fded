/*
 * Offers an input for a participant's code that looks up matches while the user types, and can add
 * a match to the address book. Each keystroke goes to the form first; then the text is either
 * recognised as a code already found, which may bring the other codes along, or sent off as a new
 * search.
 */
import { PB_LBM, processLog } from '@ob/trade';
import { type ControlProps, SuggestField, toast } from '@ob/ui';
import { type ReactNode, useRef, useState } from 'react';
import { ask } from '../../data/page/trade-data';
import { broughtAlong, findParticipants, type Participant, type ParticipantKind } from '../common/participants';
import type { OtherSide } from './address-book';
import { change } from './change';

interface ParticipantFieldProps extends ControlProps<string> {
  side: OtherSide;
  kind: ParticipantKind;
  suffix?: ReactNode;
}

/** A code of the other side. What is typed finds those who have it, or a name like it; any code may stand there. */
export function ParticipantField({ side, kind, onChange, ...field }: ParticipantFieldProps) {
  const [found, setFound] = useState<readonly Participant[]>([]);
  // The text typed last. Answers can arrive out of order: if "12" is answered after "123" was
  // typed, the comparison below drops it.
  const latest = useRef('');
  const type = (text: string) => {
    onChange(text);
    // A picked suggestion and a code typed in full both arrive as text, so equality with a found
    // code covers both.
    const picked = found.find(({ code }) => code === text);
    latest.current = text;
    const { market, ordered = '' } = side;
    if (picked) {
      // If the form has dealer "A1" as `ordered`, a participant of dealer "B2" leaves the other
      // fields alone; the code itself is already in the form.
      if (['', picked.dealer].includes(ordered)) side.take(broughtAlong(side.known, picked, field.name));
      return;
    }
    // Clears old suggestions when there is nothing to search for, or no market to search in.
    if (!text.trim() || !market) return setFound([]);
    findParticipants(ask, { market, kind, text: text.trim() }).then(
      (all) => latest.current === text && setFound(all),
      (fault) => processLog.error('[ParticipantField] none could be looked up', kind, fault),
    );
  };
  return (
    <SuggestField
      {...field}
      listWidth={360}
      onChange={type}
      suggestions={found.map((one) => ({
        ...{ value: one.code, label: one.code, keys: one.name },
        detail: (
          <span className="participant">
            {one.name}
            <button
              type="button"
              tabIndex={-1}
              onClick={(event) => {
                // The button sits inside a suggestion; without this the click would travel on to
                // it and could pick it as well.
                event.stopPropagation();
                void addPartner(one);
              }}
            >
              添加到通讯录
            </button>
          </span>
        ),
      }))}
    />
  );
}

async function addPartner({ entry }: Participant): Promise<void> {
  // Goes through `change`, which sends once: a repeated request might add the partner twice.
  const { errcode, errmsg } = await change(PB_LBM.EDIT_TRADE_PARTNER, { action_type: 1, ...entry });
  // An error without a message is told as no answer; the user is sent to look in the book, since
  // the partner may be there after all.
  if (errcode) toast({ type: 'warning', content: `未添加到通讯录：${errmsg || '没有应答，请打开通讯录核对'}` });
  else toast({ type: 'success', content: `已添加到通讯录：${entry.partyName}` });
}
