/*
 * Shows the facts of a fund account, or of one of its shareholder accounts picked from a list. Two
 * effects drive it: a new fund account clears the list and asks for its cards, and a new `key`
 * loads the details of whatever is now shown. Answers may come late, so each path checks that its
 * question is still the current one before it sets state. The columns come from the form
 * definition of the function asked, and are remembered outside the component.
 */
import { agCacheStore, api } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, Select, Veil } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { cachesOf } from '../../common/dictionaries';
import type { LbmoutField } from '../../forms/common/definitions';
import { questionFault } from '../../forms/common/universal-query';
import { Facts } from '../../forms/page/facts';
import { dictionaries, formDefinitionApi } from '../../page/admin-host';
import { askRows } from '../../page/requests';
import { type AccountNode, detailFacts, detailFunction, detailParams, titleOf } from '../common/account-detail';

/** What describes the details of each kind, for as long as the window lives. */
const described = new Map<number, readonly LbmoutField[]>();

/**
 * The dictionaries that the columns name are fetched before the columns are handed out, so the
 * facts aren't drawn ahead of them. An empty definition isn't remembered, so that a retry asks for
 * it again.
 */
async function columnsOf(funcid: number): Promise<readonly LbmoutField[]> {
  const known = described.get(funcid);
  if (known) return known;
  const info = await formDefinitionApi.getFormActionInfo(funcid);
  const columns = info?.lbmout[String(funcid)] ?? [];
  await agCacheStore.getCacheConfigData(cachesOf(columns.map(({ dictitem }) => dictitem)));
  if (columns.length) described.set(funcid, columns);
  return columns;
}

/**
 * A blank `fault` means none. `columns` outlive a change of account, while `row` is emptied when a
 * load begins.
 */
interface Detail {
  readonly columns: readonly LbmoutField[];
  readonly row: TradeRow;
  readonly fault?: string;
  readonly isLoading?: boolean;
}

/** Beijing's cards have the numbers of Shenzhen's. */
const cardKey = ({ market, secuid }: TradeRow): string => `${textOf(market)}:${textOf(secuid)}`;

/** The account with the money of an asset unit, or one of its shareholder accounts. */
export function AccountDetail({ asset }: { asset: TradeRow | undefined }) {
  const [cards, setCards] = useState<readonly TradeRow[]>([]);
  const [cardsFault, setCardsFault] = useState('');
  const [chosen, setChosen] = useState('');
  const [detail, setDetail] = useState<Detail>({ columns: [], row: {} });
  // Counts the loads; the one with the highest number is the only one that may write `detail`.
  const asked = useRef(0);
  const { fundacct = '', fundaccttype = '' } = asset ?? {};
  // Looked up in the present cards, so once the list is cleared this falls back to the fund
  // account even if an old choice were still set.
  const card = cards.find((one) => cardKey(one) === chosen);
  const node: AccountNode = card ? { ...card, tableLayer: '2' } : { fundacct, fundaccttype, tableLayer: '1' };
  // Names the account that is shown, and is blank without one. The effect below hangs on it,
  // because `node` is a new object at each render.
  const key = card ? chosen : textOf(fundacct);

  const load = useEffectEvent(async () => {
    const turn = ++asked.current;
    const funcid = detailFunction(node);
    setDetail((now) => ({ ...now, row: {}, isLoading: true }));
    // Awaited even without an account: the names of the facts can then stand there with nothing
    // beside them.
    const columns = await columnsOf(funcid);
    const isAsked = Boolean(key);
    const answer = isAsked
      ? await api.callLBMAsync(funcid, detailParams(node), { alertErr: false, isQuery: true })
      : undefined;
    // If the user picks card B while card A is still loading, A holds turn 1 and the counter is at
    // 2, so A's answer is dropped. The veil stays until B's comes.
    if (turn !== asked.current) return;
    // Missing columns outweigh what the answer says, since without them there is nothing to show
    // the row by.
    const fault = columns.length ? (answer ? questionFault(answer) : '') : '账号定义加载失败';
    // Replaces the whole state, which also ends `isLoading`.
    setDetail({ columns, row: (answer?.data as TradeRow[] | undefined)?.[0] ?? {}, fault });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another account is another question
  useEffect(() => void load(), [key]);

  // Clears first and asks afterwards, so the cards of the last account can't be picked under the
  // new one. Without a fund account it stops there.
  const findCards = useEffectEvent(async (isCurrent: () => boolean) => {
    setCards([]);
    setCardsFault('');
    setChosen('');
    if (!fundacct) return;
    const params = { market: '', secuid: '', fundacct };
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_SHARE_HOLDER_ACCOUNT, params);
    if (!isCurrent()) return;
    setCards(rows);
    setCardsFault(fault && `股东账号查询失败：${fault}`);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each account has its own
  useEffect(() => {
    // Each run of the effect has its own flag. The cleanup sets it when the account changes or the
    // component goes, and findCards then drops its answer.
    let isLeft = false;
    void findCards(() => !isLeft);
    return () => {
      isLeft = true;
    };
  }, [fundacct]);

  const nameOf = ({ market, secuid }: TradeRow) =>
    `${dictionaries.getDictSubItemName('920114', market)}股东 ${textOf(secuid)}`;
  return (
    <div className="account-detail">
      {cardsFault && (
        <p className="form-box-fault" role="alert">
          {cardsFault}
        </p>
      )}
      {cards.length > 0 && (
        <Select
          aria-label="账号"
          value={chosen}
          options={[
            { value: '', label: `资金账号 ${textOf(fundacct)}` },
            ...cards.map((one) => ({ value: cardKey(one), label: nameOf(one) })),
          ]}
          onChange={setChosen}
        />
      )}
      <Veil
        loading={detail.isLoading === true}
        tip="加载中..."
        stale={
          detail.fault && (
            <>
              {detail.fault}
              <Button size="s" onClick={() => void load()}>
                重试
              </Button>
            </>
          )
        }
      >
        <Facts title={titleOf(node)} facts={detailFacts(detail.columns, detail.row, dictionaries)} />
      </Veil>
    </div>
  );
}
