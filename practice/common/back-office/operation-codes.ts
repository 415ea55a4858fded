import { Dict } from '../../../base/core/common/vocabulary/captions';
import { asset_path_type } from '../../../base/core/common/vocabulary/codes';

const { uf20, uft, ATP, uf20JG, hts } = asset_path_type;

/** What the pages of running the system call their codes. */
export const operationDictionaries = {
  // who pictures of the home page are for, and where else contents stand
  70033: { 1: '管理人', 2: '托管人', 3: '经纪商' },
  70034: { 0: '首页横幅', 1: '公告' },
  4: Dict.outMarketToCn,
  50004: Dict.order_status,
  50022: Dict.TradeBSFlag,
  50028: { [uf20]: 'UF20', [uft]: 'UFT', [ATP]: 'ATP', [uf20JG]: 'UF20机构', [hts]: 'HTS' },
  50034: { 0: '限价', ...Dict.price_type },
  50038: { 0: '投机', 1: '套利', 2: '套保' },
  70012: { 0: '未完成', 1: '已完成', 2: '失败' },
  70017: { 0: '未完成', 1: '已完成', 2: '失败' },
  70021: { 0: '文本文件', 1: 'DBF文件', 2: 'XML文件' },
  70030: { 0: '等待处理', 1: '处理中', 2: '处理成功', 3: '处理失败' },
  14000: { 0: '否', 1: '是' },
  80030: {
    ...{ zjtz: '资金调增', zjtj: '资金调减', qhzjtz: '期货资金调增', qhzjtj: '期货资金调减' },
    ...{ xyzjtz: '信用资金调增', xyzjtj: '信用资金调减' },
  },
  80032: { 0: '实时', 1: '日终' },
  900033: { 0: '人民币', 1: '美元', 2: '港币' },
};
