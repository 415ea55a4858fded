import type { TradeRow } from '../../core/common/trade/row';
import { Popup } from '../../ui/page/popup/popup';
import { messageLines } from '../common/message-list';
import type { RowHost } from '../common/row-host';
import './message-detail.css';

/** All that one message says. */
export function showMessageDetail(host: Pick<RowHost, 'account'>, row: TradeRow): void {
  Popup.show({
    ...{ title: '消息', className: 'MsgQryDetail', style: { width: 460 }, buttons: ['关闭'], onBtnClick: () => true },
    content: (
      <dl>
        {messageLines(host, row).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    ),
  });
}
