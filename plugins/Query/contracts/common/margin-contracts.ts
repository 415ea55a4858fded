/*
 * Describes the list of margin contracts of one day. contractQuery supplies the form and the
 * pages; the columns and the functions that give their values are added here. Several columns go
 * by shared field names while the answer carries the figures under others, so values maps one to
 * the other and turns codes into captions on the way.
 */
import {
  accountValues,
  captionIn,
  columnTable,
  contractCellClass,
  contractType,
  Dict,
  PBDicts as F,
  type ListDescription,
  mul,
  numberOf,
  PB_LBM,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type ContractHost, contractQuery } from './contract-query';

// Contracts of credit accounts on a day: what was bought with a loan, or sold after it was borrowed.

const columns = columnTable([
  { label: '查询日期', title: F.FN_BUSIDATE, dataType: 'date' },
  { label: '合约开仓日期', title: F.FN_ORDERDATE, dataType: 'date' },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180 },
  { label: '合约编号', title: F.FN_CONTRACT_SNO },
  { label: '合约类型', title: F.FN_CONTRACT_TYPE },
  { label: '证券代码', title: F.FN_STKCODE },
  { label: '证券名称', title: F.FN_STKNAME },
  { label: '合约价格', title: F.FN_MATCHPRICE, dataType: 'price' },
  { label: '合约数量', title: F.FN_MATCHQTY, dataType: 'number' },
  { label: '合约金额', title: F.FN_MATCHAMT, dataType: 'money' },
  { label: '合约状态', title: F.FN_CONTRACT_STATUS },
  { label: '合约开仓费用', title: F.FN_FEE, dataType: 'money' },
  { label: '占用保证金', title: F.FN_PREMARGIN, dataType: 'money' },
  { label: '保证金比例', title: F.FN_MARGINRATE },
  { label: '合约总利息', title: F.FN_CONTRACT_INTEREST, dataType: 'money' },
  { label: '未归还总金额', title: F.FN_UNREPAID_CONTRACT_AMT, dataType: 'money' },
  { label: '未归还数量', title: F.FN_UNREPAID_CONTRACT_QTY, dataType: 'number' },
  { label: '未归还总利息', title: F.FN_UNREPAID_CONTRACT_INTEREST, dataType: 'money' },
  { label: '合约负债', title: F.FN_TOTAL_UNREPAID_CONTRACT_AMT, dataType: 'money' },
  { label: '归还截止日期', title: F.FN_END_DATE, dataType: 'date' },
  { label: '合约头寸', title: F.FN_CASH_TYPE },
  { label: '客户编号', title: F.FN_CUSTID_S },
  { label: '资金账户', title: F.FN_EX_FUNDACCT },
]);

/**
 * Compares the code of the contract type, so it needs the row as it was told and not one where the
 * caption has taken the code's place.
 */
const isOf = (type: string, row: TradeRow) => textOf(row[F.FN_CONTRACT_TYPE]) === type;

export function marginContracts(host: ContractHost): ListDescription<SharedFilterKey> {
  return {
    name: 'query.contract.margin',
    ...contractQuery(host, PB_LBM.DATAQUERY_CONTR_INFO_OBOP_RZRQ, '合约类型', Dict.compact_type_name),
    columns,
    values: {
      ...accountValues(host),
      [F.FN_ORDERDATE]: (row) => row['open_date'],
      [F.FN_CONTRACT_TYPE]: captionIn(Dict.compact_type_name, F.FN_CONTRACT_TYPE),
      [F.FN_CONTRACT_STATUS]: captionIn(Dict.contractStatusCn, F.FN_CONTRACT_STATUS),
      [F.FN_CASH_TYPE]: captionIn(Dict.cashType, F.FN_CASH_TYPE),
      // Price, quantity, amount, fee and margin have other names in the answer than in the
      // columns.
      [F.FN_MATCHPRICE]: (row) => row['contract_price'],
      [F.FN_MATCHQTY]: (row) => row['contract_qty'],
      [F.FN_MATCHAMT]: (row) => row['contract_amt'],
      [F.FN_FEE]: (row) => row['open_fee'],
      [F.FN_PREMARGIN]: (row) => row['margin'],
      // The rate comes as a fraction: 0.5 becomes 50.00%. What cannot be read as a number counts
      // as 0 and shows 0.00%.
      [F.FN_MARGINRATE]: (row) => `${mul(numberOf(row['margin_rate']) || 0, 100).toFixed(2)}%`,
      // a loan is given back in money, what was borrowed in securities
      [F.FN_UNREPAID_CONTRACT_AMT]: (row) =>
        isOf(contractType.securities, row) ? 0 : row[F.FN_TOTAL_UNREPAID_CONTRACT_AMT],
      // A loan shows a quantity of 0 and its own amount, borrowed securities the reverse; a type
      // that is neither shows both.
      [F.FN_UNREPAID_CONTRACT_QTY]: (row) => (isOf(contractType.financing, row) ? 0 : row[F.FN_UNREPAID_CONTRACT_QTY]),
      // The raw field of this name already feeds the column of the unpaid amount above, so the
      // debt is read from total_unrepaid_contract_debt. Swapping the two sources would show each
      // figure under the other's caption.
      [F.FN_TOTAL_UNREPAID_CONTRACT_AMT]: (row) => row['total_unrepaid_contract_debt'],
    },
    cellClass: contractCellClass,
    filters: [],
    sort: [],
    ...{ empty: '没有两融合约', exportName: '两融合约查询' },
  };
}
