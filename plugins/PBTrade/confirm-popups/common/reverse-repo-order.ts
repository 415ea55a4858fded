import {
  Dict,
  PBDicts as F,
  formatMilliisecondToTime,
  numberOf,
  PriceMode,
  PriceType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { PopupLooks, RowChoice } from './popup-config';
import { accountNames, cellClass, priceTypeText, sideText } from './row-values';

// What strategies want lent today, until their user says so: he may choose another repo, price and amount for each.

const { LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
const modes = [LIMIT_PRICE, FOLLOW_PRICE].map((value) => ({
  ...{ value, label: textOf(Dict.price_mode[value]) },
  row: { pricemode: value },
}));
const types = Object.entries(Dict.bondPriceType).map(([value, label]) => ({ value, label, row: { pricetype: value } }));
const isFollowing = ({ pricemode, flagAlgo }: TradeRow) => !flagAlgo && textOf(pricemode) === FOLLOW_PRICE;

export const reverseRepoOrder: PopupLooks = {
  ...{ isOfMoney: true, hasRemind: false, hasRemark: false, hasTransfer: true, flatten: true },
  columns: [
    { title: 'logtime', label: '触发时间', width: 72 },
    { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', minWidth: 130 },
    { title: F.FN_BSFLAG_S, label: '交易方向', width: 72 },
    {
      ...{ title: F.FN_STKCODE, label: '逆回购代码', width: 156 },
      choice: {
        value: ({ market, stkcode }) => `${market}:${stkcode}`,
        options: ({ repos }) => (Array.isArray(repos) ? (repos as readonly RowChoice[]) : []),
      },
    },
    {
      ...{ title: F.FN_PRICETYPE, label: '价格模式', width: 92 },
      // an algorithm prices its orders itself
      choice: { value: ({ pricemode }) => textOf(pricemode), options: ({ flagAlgo }) => (flagAlgo ? [] : modes) },
    },
    {
      ...{ title: F.FN_INSTRPRICE, label: '价格', dataType: 'price', edits: 'price', width: 108 },
      choice: {
        value: ({ pricetype }) => textOf(pricetype) || PriceType.LAST_PRICE,
        options: (row) => (isFollowing(row) ? types : []),
      },
    },
    { title: F.FN_INSTRAMT, label: '金额(元)', dataType: 'money', edits: 'money', isSum: 'lent', width: 128 },
    { title: F.FN_T1INSASSETAVL, label: 'T+1可用资金', dataType: 'money', width: 116 },
    { title: F.FN_REMARK, label: '备注', minWidth: 130 },
  ],
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    const mode = textOf(row['pricemode']);
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), logtime: formatMilliisecondToTime(textOf(row['logtime']), false) },
      ...{ [F.FN_FUNDNAME_PROJECTNAME]: `${fundname}/${projectname}`, [F.FN_BSFLAG_S]: sideText(row['bsflag']) },
      ...{ [F.FN_STKCODE]: `${textOf(row['stkcode'])} ${textOf(row['stkname'])}` },
      [F.FN_PRICETYPE]: Dict.price_mode[mode as keyof typeof Dict.price_mode] ?? '',
      [F.FN_INSTRPRICE]: isFollowing(row) ? priceTypeText(row) : numberOf(row['price']) || 0,
      ...{ [F.FN_INSTRAMT]: numberOf(row['money']) || 0, [F.FN_REMARK]: textOf(row['remark']), digits: 3 },
      [F.FN_T1INSASSETAVL]: (cache.asset(row['projectid'])?.detail as TradeRow | undefined)?.[F.FN_T1INSASSETAVL],
    };
  },
  cssClassForCell: (field, view) => (field === F.FN_T1INSASSETAVL ? 'data' : cellClass(field, view)),
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};
