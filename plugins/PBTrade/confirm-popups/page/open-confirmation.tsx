import {
  isHKMarket,
  LangUtil,
  onQuickKey,
  opTypeConst,
  sleep,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { isTickUnseen, type OpenPopup, Popup, ShowMessageBox, toast } from '@ob/ui';
import { autorun, reaction } from 'mobx';
import type { ReactNode } from 'react';
import { hkPriceSteps, tradeCacheStore } from '../../data/page/trade-data';
import type { RowOutcome } from '../../order-entry/common/contracts';
import type { OrderRow } from '../../rules/common/order-form';
import { isSelling } from '../../rules/common/sides';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { Confirmation, type ConfirmationHost, type RowTerms } from '../common/confirmation';
import type { PopupConfig } from '../common/popup-config';
import { keep } from '../common/send-order';
import { ConfirmContent, type ConfirmContentProps, ConfirmFooter } from './confirm-content';
import { canTryRisk } from './risk-setting';

const { Lang } = LangUtil;
/**
 * In ms. The page draws many times longer than it takes to send an order, and could keep the processor from whoever carries
 * that out of it.
 */
const LEAVING = 1;
/** What keeps an order back is read in full. */
const WIDTH = { order: 1280, placed: 1140 };

export interface ConfirmationRequest {
  readonly config: PopupConfig;
  readonly title: string;
  readonly rows: readonly TradeRow[];
  readonly tips?: string;
  /** That the firm may have the same already, as things stand. */
  readonly doubt?: () => string;
  /** What holds for all rows, above them. */
  readonly topInfo?: ConfirmContentProps['topInfo'];
  /** Tries a row against the risk rules, where its account has any. The trial starts as the confirmation opens. */
  readonly tryRow?: ConfirmationHost['tryRow'];
  /** What the user chooses for all rows. He does so beside the title, or above the rows where it takes more room. */
  readonly terms?: RowTerms;
  readonly header?: (confirmation: Confirmation) => ReactNode;
  readonly panel?: ReactNode | ((confirmation: Confirmation, close: () => void) => ReactNode);
  /** Beside the buttons, before what all confirmations have there. */
  readonly footer?: ReactNode;
  /** The rows are an offer: those go out for which the user typed a quantity. */
  readonly isOptional?: boolean;
  /** For rows that are made of instructions: what they come to when pushes have changed these. */
  readonly renewed?: ConfirmationHost['renewed'];
  /** What the button says. */
  readonly label?: string;
  /** What the user has to know of a row that he changed. Orders of forms have their rules for it. */
  readonly remarkOf?: ConfirmationHost['remarkOf'];
  readonly reckon?: ConfirmationHost['reckon'];
  readonly faultOf?: ConfirmationHost['faultOf'];
  /** What is there already, and is taken back or passed on: how the button looks, and what it says. */
  readonly placed?: { readonly kind?: 'danger'; readonly label?: string; readonly isOfTrades?: boolean };
  /** Asked once more before anything is done: false keeps the confirmation open. */
  allows?(rows: readonly TradeRow[]): Promise<boolean>;
  /** It closes when each row has its outcome: they go out one after the other, and take a while. */
  readonly isKeptOpen?: boolean | undefined;
  /** Enter belongs to the fields of its rows. */
  readonly disableEnter?: boolean;
  /** Nobody asked for it: the user goes on typing where he was, and no key of his means this one. */
  readonly comesByItself?: boolean;
  /** The user agreed to these rows, as he changed them. */
  confirmed(rows: readonly TradeRow[], remark: string): Promise<readonly RowOutcome[]>;
}

/** Asks about rows. Answers with what became of each, or nothing when the user did not agree. */
export function openConfirmation(request: ConfirmationRequest): Promise<readonly RowOutcome[] | undefined> {
  const { config, title, tips = '', doubt, topInfo = [], placed, allows, confirmed } = request;
  const { remarkOf = (row) => orderRulesRegistry.instr.common.addCalcRemark(row as OrderRow) } = request;
  const rows = config.initIndexarray?.(request.rows) ?? request.rows;
  const { terms, renewed, header, panel, label = Lang('Save') } = request;
  const tryRow = canTryRisk(rows.map(({ projectid }) => projectid)) ? request.tryRow : undefined;
  if (!config.dataForRow) {
    ShowMessageBox('提示', `${config.text}尚未开放`);
    return Promise.resolve(undefined);
  }
  const confirmation = new Confirmation(rows, {
    ...{ clock: systemClock, cache: tradeCacheStore, tryRow, terms, renewed, doubt, isPlaced: placed !== undefined },
    isOfTrades: placed?.isOfTrades,
    ...{ isOptional: request.isOptional, isUnpriced: config.isUnpriced, isOfMoney: config.isOfMoney },
    isDescribed: config.isDescribed,
    ...{ remarkOf, reckon: request.reckon, faultOf: request.faultOf },
    tickOf: ({ market, stkcode, price }) => hkPriceSteps.of(textOf(market), textOf(stkcode), price),
  });
  if (!placed && rows.some(({ market }) => isHKMarket(textOf(market)))) void hkPriceSteps.load();
  confirmation.startTrial();
  let close = () => {};
  let isGoingOut = false;
  const children = typeof panel === 'function' ? panel(confirmation, () => close()) : panel;
  return new Promise((resolve) => {
    const popup: OpenPopup = Popup.show({
      ...{ title, className: 'confirm-popup AdditionalOrder-Settings Instr_OrderConfim-wrap' },
      ...{ modal: !request.comesByItself, keepsFocus: request.comesByItself ?? false },
      style: { width: WIDTH[placed ? 'placed' : 'order'] },
      buttons: [{ label: placed?.label ?? label, kind: placed ? placed.kind : sideOf(rows) }, Lang('Abort')],
      isButtonDisabled: confirmation.refusal !== '',
      disableEnter: request.disableEnter ?? request.comesByItself ?? false,
      onEarly: () => confirmation.pressedEarly(),
      content: <ConfirmContent {...{ config, confirmation, tips, topInfo, children }} />,
      header: header?.(confirmation),
      footer: (
        <>
          {request.footer}
          <ConfirmFooter {...{ config, confirmation }} />
        </>
      ),
      onBtnClick(press) {
        if (press === 1) return true;
        // verdicts move rows to the end: the box that was clicked may be another one's
        if (isTickUnseen(popup.popupRef)) {
          toast({ type: 'warning', content: '列表刚刚变动，请核对勾选后再确认' });
          return false;
        }
        const { refusal, chosen, lines, remark } = confirmation;
        if (refusal) return false;
        const agreed = chosen.map(({ row }) => row);
        terms?.agreed();
        const send = () => {
          if (confirmation.lookAgain()) return false;
          const sent = confirmed(agreed, remark);
          const isChosen = new Set(chosen);
          const held = lines.filter((line) => !isChosen.has(line));
          const kept = held.flatMap(({ row, verdict, isEmpty }) =>
            keep([row], isEmpty ? '数量为0' : verdict?.reason || '未勾选'),
          );
          const leaving = sleep(systemClock, LEAVING).then(() => true);
          // what is said of them comes when this one is gone
          resolve(Promise.all([sent, leaving]).then(([outcomes]) => [...outcomes, ...kept]));
          if (!request.isKeptOpen) return leaving;
          isGoingOut = true;
          return sent.finally(() => (isGoingOut = false)).then(() => true);
        };
        if (!allows) return send();
        const choice = terms?.choice;
        return allows(agreed).then((isAllowed) => {
          if (!isAllowed || popup.isClosed) return false;
          if (terms?.choice === choice) return send();
          toast({ type: 'warning', content: '下单条件刚刚变动，请核对后再确认' });
          return false;
        });
      },
      // who leaves it meanwhile would take the rest for given up
      popupClosing: () => isGoingOut,
      popupWillClose() {
        stop();
        resolve(undefined);
      },
    });
    close = () => popup.close();
    const working = onQuickKey(() => confirmation.doubt && confirmation.askAnew());
    // what goes out itself is no news; of a sheet thousands come into doubt at once
    const look = throttle(() => void (isGoingOut || confirmation.lookAgain()), systemClock);
    const doubting = tradeCacheStore.untold.onDoubt(look);
    const ends = [
      () => working.dispose(),
      () => doubting.dispose(),
      autorun(() => popup.setOkBtnDisabled(confirmation.refusal !== '')),
      reaction(
        () => terms?.choice,
        () => confirmation.termsChanged(),
      ),
      reaction(
        () => confirmation.untried,
        (lines) => lines.length && confirmation.startTrial(lines),
      ),
    ];
    const following = tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) =>
      confirmation.follow(changed),
    );
    const stop = () => {
      following.dispose();
      for (const end of ends) end();
    };
    // another popup keeps it from opening
    if (popup.isClosed) {
      stop();
      resolve(undefined);
    }
  });
}

const { FundOrAssetManagementRedeem, MultiFundOrAssetManagementRedeem, BondAntiRepo, BondPledgeOut } = opTypeConst;
const likeSales = new Set<string>([
  ...[FundOrAssetManagementRedeem, MultiFundOrAssetManagementRedeem, BondAntiRepo, BondPledgeOut],
]);

/** The button has the colour of the one in the form. */
function sideOf(rows: readonly TradeRow[]): 'buy' | 'sell' {
  const opType = textOf(rows[0]?.['opType']);
  return isSelling(opType) || likeSales.has(opType) ? 'sell' : 'buy';
}
