/*
 * Opens popups, confirmations and messages in many variants and records how each was answered.
 * Handlers report through `note`, and the `answers` output shows the entries in the order they
 * came. Some dialogs open at once from a button; others appear after a delay while the user may
 * still be typing in the quantity field. That field logs 下单 when it gets Enter itself, so the log
 * tells whether a key press reached the field or a dialog.
 */
import { useState } from 'react';
import { READING } from '../../../../../base/core/common/presses';
import { changedByItself } from '../../../../../base/ui/page/kit/dialog-keys';
import {
  Button,
  Checkbox,
  confirm,
  MessageApi,
  MessageFC,
  Modal,
  Popup,
  RadioGroup,
  ShowMessageBox,
  Snack,
  StandardIcon,
  TextField,
  Toast,
  toast,
} from '../../../../../base/ui/page/ui-package';
import { Row } from '../row';

export const title = '弹窗与消息';

const orders = ['云舟量化一号', '云舟量化二号', '澄海稳健增强', '北辰多策略A'];

export default function Popups() {
  const [answers, setAnswers] = useState<string[]>([]);
  // Joins its arguments with a space, so `note('撤单', 1)` logs "撤单 1". The updater form matters
  // because many calls come from timers and awaits that outlive the render they were created in.
  const note = (...text: unknown[]) => setAnswers((before) => [...before, text.join(' ')]);

  /** Its text comes when it stands there. */
  function askWithText(): void {
    // Stays false unless the first button is pressed. `popupWillClose` reads it when it runs, so
    // closing by another way logs 重启 false.
    let isMeant = false;
    Popup.show({
      ...{ title: '协议', buttons: ['确认', '取消'], popupWillClose: () => note('重启', isMeant) },
      onBtnClick(press) {
        isMeant = press === 0;
        return true;
      },
    });
    changedByItself(false);
  }

  function confirmOrder(): void {
    const popup = Popup.show({
      title: <OrderTitle />,
      className: 'flush',
      content: <OrderRows />,
      footer: (
        <>
          <Checkbox checked={false} onChange={() => {}}>
            不再提醒
          </Checkbox>
          <TextField placeholder="请输入投资备注" aria-label="投资备注" />
        </>
      ),
      buttons: [{ label: '确认', kind: 'buy' }, '取消'],
      onBtnClick(press) {
        note('下单', press);
        // Enter is answered with false when nothing had been logged before this popup was opened.
        // `answers` is the array of the render that opened it, so the line just noted does not
        // count, and a second Enter in the same popup gets false again.
        return press !== 'enter' || answers.length > 0;
      },
    });
    // Needs the handle returned by `show`, so it can only come afterwards. The confirm button is
    // off for the first 600 ms.
    popup.setOkBtnDisabled(true);
    setTimeout(() => popup.setOkBtnDisabled(false), 600);
  }
  function ask(): void {
    Popup.show({
      title: '撤单',
      content: '撤销勾选的 3 笔委托？',
      buttons: ['确认', '取消'],
      async onBtnClick(press) {
        note('撤单', press);
        // 1 is the position of 取消 in `buttons`. It ends here, with no pause and no second
        // question.
        if (press === 1) return true;
        // Keeps the first popup's answer pending for 300 ms before the second question is even
        // asked.
        await new Promise((resolve) => setTimeout(resolve, 300));
        const { type, idx } = await Popup.standardConfirm({
          icon: StandardIcon.warn,
          contentTitle: '其中 1 笔已部分成交',
          content: '撤销后剩余数量不再成交。',
        });
        note('再问', type, idx);
        // The outer answer follows the inner one: true for the first button or Enter, false for
        // anything else.
        return idx === 0 || idx === 'enter';
      },
    });
  }
  return (
    <>
      <Row what="弹窗">
        <Button onClick={confirmOrder}>下单确认</Button>
        <Button onClick={ask}>撤单</Button>
        <Button onClick={() => ShowMessageBox('提示', '可用资金不足，请调整委托数量。')}>消息框</Button>
        <Button
          onClick={() =>
            Popup.show({
              title: '盘口',
              modal: false,
              resizable: { defaultSize: { width: 300, height: 180 } },
              offsetX: 300,
              content: '在旁边继续操作页面。',
              buttons: ['知道了'],
              onBtnClick: (press) => {
                note('盘口', press);
                return true;
              },
            })
          }
        >
          非模态
        </Button>
        <Button
          onClick={() =>
            Popup.show({
              ...{ title: '到时委托', modal: false, keepsFocus: true, buttons: ['下单', '取消'] },
              onBtnClick: (press) => {
                note('到时委托', press);
                return true;
              },
            })
          }
        >
          自行出现
        </Button>
        <Button
          onClick={() =>
            Popup.show({
              ...{ title: '提交', buttons: ['提交'] },
              // The third argument of `setTimeout` is passed to `resolve`, so the promise yields
              // true after 300 ms.
              onBtnClick: () => new Promise((resolve) => setTimeout(resolve, 300, true)),
            })
          }
        >
          应答后关闭
        </Button>
        <Button
          onClick={() =>
            setTimeout(async () => note('继续', await confirm({ message: '是否继续下单？' })), READING + 100)
          }
        >
          询问较慢
        </Button>
        <TextField
          aria-label="数量"
          onChange={({ target }) => {
            // `comesByItself` is false for the value 1 and true for 3, where the timer passes it
            // as an extra argument. Both ask the same question, so the two behaviours can be
            // compared.
            const ask = async (comesByItself = false) =>
              note('重启', await confirm({ message: '系统出现异常，是否重启？', comesByItself }));
            // The values are matched exactly, and a timer is not cancelled when typing goes on.
            // Typing 12 passes through 1, so the question still appears 200 ms after that first
            // digit.
            if (target.value === '1') setTimeout(ask, 200);
            const warn = () =>
              Popup.show({
                ...{ title: '重启', buttons: ['重启'], comesByItself: true },
                onBtnClick() {
                  // The same text as a confirmed `ask` produces, so both dialogs leave the same
                  // entry in the log.
                  note('重启 true');
                  return true;
                },
              });
            if (target.value === '3') setTimeout(ask, 400, true);
            if (target.value === '4') setTimeout(warn, 400);
            if (target.value === '2') setTimeout(askWithText, 200);
          }}
          onKeyDown={({ key }) => key === 'Enter' && note('下单')}
        />
        <Button onClick={() => Modal.explain({ title: '说明', content: '点击旁边关闭。' })}>说明</Button>
      </Row>
      <Row what="消息">
        {(['success', 'error', 'warn', 'info'] as const).map((type) => (
          <Button key={type} onClick={() => MessageApi.show({ type, content: `消息 ${type}`, duration: 5000 })}>
            {type}
          </Button>
        ))}
        <Button onClick={() => Toast.show({ content: '已复制', duration: 3000 })}>Toast</Button>
        <Button onClick={() => Snack.show({ type: 'success', message: '已刷新', style: { top: '65px' } })}>
          Snack
        </Button>
        <Button onClick={() => toast({ content: '留到关闭为止', duration: 0 })}>toast</Button>
      </Row>
      <div style={{ display: 'grid', gap: 6, maxWidth: 520 }}>
        <MessageFC type="warn" content="行情连接中断，价格可能已过时" />
        <MessageFC type="error" content="风控未通过：股票仓位将超过合同上限 20%" closable />
      </div>
      <output id="answers">{answers.join('; ')}</output>
    </>
  );
}

function OrderTitle() {
  // The choice lives in this component because the popup is given the title element once, when it
  // is shown. State held in `Popups` would not reach an element already handed over.
  const [kind, setKind] = useState('follow');
  return (
    <span style={{ display: 'flex', alignItems: 'center', gap: 20 }}>
      下单确认
      <RadioGroup
        joined
        label="价格类型"
        value={kind}
        onChange={setKind}
        options={[
          { value: 'market', label: '市价' },
          { value: 'limit', label: '限价' },
          { value: 'follow', label: '跟盘价' },
        ]}
      />
    </span>
  );
}

/**
 * The quantity comes from the position: 700, 1400, 2100 and 2800 for the four names. Names serve
 * as row keys and must be unique.
 */
function OrderRows() {
  return (
    <table className="show-orders">
      <tbody>
        {orders.map((name, index) => (
          <tr key={name}>
            <td>{name}</td>
            <td className="name">600519 瑞兰酒业</td>
            <td>1,482.60</td>
            <td>{(index + 1) * 700}</td>
            <td className="pass">通过</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
