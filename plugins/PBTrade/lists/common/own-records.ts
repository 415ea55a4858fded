import { filterAwaitList, filterOper, PBDicts, type RowTest, type TradeRow, textOf } from '@ob/trade';

const MOST = 5000;

/**
 * The records of a user: who had to act on them, acted or refused. The lists of who did what are long texts, which many
 * records share, and there are records by the hundred thousand.
 */
export function takesPart(uid: unknown): RowTest {
  const known = new Map<string, boolean>();
  const id = textOf(uid);
  return (row) => {
    if (filterAwaitList(row, uid)) return true;
    const text = textOf(row[PBDicts.FN_INSTR_OPERATE_LIST]);
    if (!text.includes(id)) return false;
    let takes = known.get(text);
    if (takes === undefined) {
      takes = filterOper(row, uid);
      if (known.size >= MOST) known.clear();
      known.set(text, takes);
    }
    return takes;
  };
}

/** The orders of an instruction alone, or of every instruction with its number: those of a whole basket. */
export function isOrderOf(instr: TradeRow, isWholeBasket = false): RowTest {
  const [field, key] = isWholeBasket
    ? [PBDicts.FN_INSTRSNO, instr[PBDicts.FN_INSTRSNO]]
    : [PBDicts.FN_INSTRKID, instr['kid']];
  return (order) => textOf(order[field]) === textOf(key);
}
