/*
 * Holds the popups around compliance control. Two of them ask about orders, those that could not
 * be judged and those that hit a rule, and resolve to true only if the user chooses to go on. The
 * other is a plain notice about controlled accounts, shown at most once a day through the function
 * that looks at ticked accounts. Hits pass through two steps: they are first mapped to the grid's
 * field names, then the grid turns status and message into coloured elements.
 */
import { CacheStore, firmToday, host } from '@ob/renderer';
import {
  businessProps,
  captionOf,
  Dict,
  PBDicts as F,
  formatMoneyDefault,
  PriceMode,
  riskDetailStatus,
  riskDetailStatusCn,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { extendConfig, type GridColumn, Icon, Popup, PopupRows } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { ComplianceAnswer } from '../common/compliance';
import { accountNames, cellClass, priceTypeText, shownPrice, stockName } from '../common/row-values';
import './confirm-content.css';

/**
 * The first button means yes, and so does the Enter key, which is reported as a word instead of an
 * index.
 */
const isYes = ({ idx }: { idx?: number | 'enter' }) => idx === 0 || idx === 'enter';

/** Orders that the compliance service could not judge. */
export async function EntrustErrorPopup(failed: readonly ComplianceAnswer[]): Promise<boolean> {
  const content = (
    <div className="compliance-failed">
      <b>
        <Icon name="warning" /> 查询风控委托接口入参异常
      </b>
      <p>以下代码查询风控委托接口入参异常, 请您确认是否继续下单?</p>
      <ul>
        {failed.map((row) => {
          // Answers carry only ids, so the names come from the cache.
          const { fundname, projectname } = accountNames(tradeCacheStore, row['projectid']);
          const name = stockName(tradeCacheStore, row);
          return (
            <li key={`${row['projectid']} ${row['stkcode']}`}>
              {fundname}/{projectname} {textOf(row['stkcode'])} {name} <span className="red">{row.msg}</span>
            </li>
          );
        })}
      </ul>
    </div>
  );
  const outcome = await Popup.standardConfirm({
    ...{
      title: '提示',
      className: 'popup-confirm entrustRiskTipPopup',
      defaultClass: 'OB-Popup',
      modal: true,
      content,
    },
    ...{ buttons: ['继续下单', '取消'], comesByItself: true, onBtnClick: () => true },
  });
  // Both conditions are needed: closing the popup in another way must not send the orders, and
  // button 1 is the refusal.
  return outcome.type === 'btnclick' && isYes(outcome);
}

/**
 * Every status outside this set counts as a warning, also one that is unknown or missing.
 */
const harmless = new Set<string>([riskDetailStatus.success, riskDetailStatus.noRisk]);

/** Orders that hit a compliance rule. */
export async function ComplianceRiskPopup(hits: readonly ComplianceAnswer[]): Promise<boolean> {
  // One hit that isn't harmless is enough for the warning line. The question with its two buttons
  // appears in either case.
  const isWarning = hits.some(({ pellmarStatus }) => !harmless.has(pellmarStatus));
  const content = (
    <div className="confirm-content">
      <PopupRows count={hits.length}>
        <RiskGrid
          {...{ name: 'pellmarRiskDetail', headers: columns, data: hits.map(rowOf), flatten: true }}
          {...{ selectable: true, sortable: true, keySupport: true, paginationVisible: false }}
        />
      </PopupRows>
      {isWarning && <div className="say refusal">您的交易指令涉及Pellmar交易风险提醒, 请您确认是否继续下单?</div>}
    </div>
  );
  const outcome = await Popup.showAsync({
    ...{ title: 'Pellmar交易风控', className: 'PellmarRiskTipPopup confirm-popup', defaultClass: 'OB-Popup' },
    style: { width: 1140 },
    ...{ modal: true, comesByItself: true, content, buttons: ['继续下单', '取消'], onBtnClick: () => true },
  });
  return outcome.type === 'btnclick' && isYes(outcome);
}

const columns: GridColumn[] = [
  { title: F.FN_Risk_DETAIL_STATUS, label: '合规状态', width: 72 },
  { title: F.FN_RISK_DETAIL_NAME, label: '合规规则', width: 100 },
  { title: F.FN_RISK_DETAIL_MSG, label: '提示信息', width: 190, minWidth: 90 },
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 150, minWidth: 90 },
  { title: F.FN_STKCODE, label: '证券代码', width: 70 },
  { title: F.FN_STKNAME, label: '证券名称', width: 76 },
  { title: F.FN_BSFLAG_S, label: '委托方向', width: 76 },
  { title: F.FN_INSTR_PRICE_TYPE_S, label: '价格类型', width: 110 },
  { title: F.FN_INSTRPRICE, label: '指令价格', dataType: 'price' },
  { title: F.FN_INSTRQTY, label: '数量', dataType: 'qty' },
  { title: F.FN_INSTRAMT, label: '金额', dataType: 'money' },
];

/**
 * Turns an answer into a grid row. The answer is spread first, so the names, captions and
 * formatted amount replace what it brought along. The index is the key, which keeps two hits on
 * the same account and security apart, and a missing message becomes a dash.
 */
function rowOf(hit: ComplianceAnswer, index: number): TradeRow {
  const { fundname, projectname } = accountNames(tradeCacheStore, hit['projectid']);
  // An order at any price has no price of its own to show: its type is taken straight from the
  // dictionary and the price column reads 0.00.
  const isAnyPrice = hit['pricemode'] === PriceMode.ANY_PRICE;
  return {
    ...hit,
    ...{ kid: String(index), orderNum: index, msg: hit.msg || '-' },
    ...{ [F.FN_FUNDNAME]: fundname, [F.FN_FUNDNAME_PROJECTNAME]: `${fundname}/${projectname}` },
    [F.FN_STKNAME]: stockName(tradeCacheStore, hit),
    [F.FN_BSFLAG_S]: businessProps[textOf(hit['bsflag'])]?.text,
    [F.FN_INSTR_PRICE_TYPE_S]: isAnyPrice ? Dict.price_mode[PriceMode.ANY_PRICE] : priceTypeText(hit),
    [F.FN_INSTRPRICE]: isAnyPrice ? '0.00' : shownPrice(tradeCacheStore, hit),
    ...{ [F.FN_INSTRQTY]: hit['qty'], [F.FN_INSTRAMT]: formatMoneyDefault(hit['money'], 2) },
  };
}

const RiskGrid = extendConfig()({
  cssClassForCell: ({ label, row }) => cellClass(label, row),
  // Runs on rows that are mapped already and replaces two plain values by elements, so the raw
  // status has to be read before the result is built.
  dataForRow(row) {
    // A status without a caption gives an empty, uncoloured cell, not an error.
    const status = captionOf(riskDetailStatusCn, row[F.FN_Risk_DETAIL_STATUS]);
    // Also used as the title, so a message that the column cuts off can be read by hovering.
    const told = textOf(row[F.FN_RISK_DETAIL_MSG]);
    return {
      ...row,
      [F.FN_Risk_DETAIL_STATUS]: <span className={status?.color}>{status?.text}</span>,
      [F.FN_RISK_DETAIL_MSG]: (
        <span className={status?.color} title={told}>
          {told}
        </span>
      ),
    };
  },
});

const SHOWN = 'complianceInfoDay';

/** Once a day, when a user first ticks an account that is under compliance control. */
export function tellOfCompliance(projectids: readonly unknown[]): void {
  // The date is the stored value and not part of the key. Tomorrow's date differs from it, so the
  // notice may come again, and the new date overwrites the old one.
  const today = firmToday();
  // Both sides are compared as text, so that an id of 7 matches one of '7'.
  const ticked = new Set(projectids.map(textOf));
  const isControlled = CacheStore.data.pellmarRiskList.some(({ projectid }) => ticked.has(textOf(projectid)));
  // Ticking accounts that aren't controlled returns before anything is stored and so doesn't use
  // up the day's notice.
  if (!isControlled || host.privateStorage.getItem(SHOWN) === today) return;
  host.privateStorage.setItem(SHOWN, today);
  ComplianceInfoPopup();
}

/** Says that some of the user's accounts are under compliance control. */
export function ComplianceInfoPopup(): void {
  const { pellmarRiskList } = CacheStore.data;
  // Stays silent unless at least one account on the list is found in the trade cache.
  if (!pellmarRiskList.some(({ projectid }) => tradeCacheStore.asset(projectid))) return;
  Popup.show({
    ...{ title: '提示', className: 'PellmarRiskWhiteTipsPopup', defaultClass: 'OB-Popup', modal: true },
    ...{ buttons: ['确定'], onBtnClick: () => true },
    content: (
      <div className="compliance-info">
        <p>尊敬的客户:</p>
        <p>您正在使用"Pellmar"系统交易合规管控功能,当您在"Ombrel"系统以下菜单进行委托时,将实时收到弹窗提醒:</p>
        <p>单券指令: A股, 科创板/创业板, 融资融券, 两融合约, 两融担保, 大宗交易菜单</p>
        <p>债券交易: 匹配成交, 大宗交易菜单</p>
      </div>
    ),
  });
}
