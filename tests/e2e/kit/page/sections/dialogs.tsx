/*
 * Renders one row of buttons that ask questions or open an order dialog, and prints what came back
 * in the `answers` output. The question loop, the start/stop button and the dialog all report
 * through `note`, so the output is a single log in the order things happened. The order dialog is
 * mounted only while `isOpen` is true, so its choices start afresh at each opening.
 */
import { useState } from 'react';
import { Button, confirm, Dialog, FormRow, Select, TextField } from '../../../../../base/ui/page/kit';
import { Row } from '../row';

export const title = '对话框';

const kinds = ['限价', '市价', '跟盘价'].map((label) => ({ value: label, label }));

export default function Dialogs() {
  const [answers, setAnswers] = useState<string[]>([]);
  const [isOpen, setOpen] = useState(false);
  const [isRunning, setRunning] = useState(false);
  // Uses the updater form because `askTwice` goes on calling the `note` of the render it started
  // in; spreading `answers` there would drop its own first entry.
  const note = (text: string) => setAnswers((before) => [...before, text]);

  async function askTwice(): Promise<void> {
    for (const question of ['撤销 3 笔委托？', '全部卖出？']) {
      // The await sits inside the loop, so the second question is asked only once the first has
      // its answer.
      note(`${question}${(await confirm({ message: question })) ? '是' : '否'}`);
    }
  }
  return (
    <Row what="提问">
      <Button onClick={() => void askTwice()}>连续两问</Button>
      <Button onClick={() => setOpen(true)}>表单</Button>
      <Button
        onClick={() => {
          note(isRunning ? '已停止' : '已启动');
          setRunning(!isRunning);
        }}
      >
        {isRunning ? '停止' : '启动'}
      </Button>
      <output id="answers">{answers.join(' ')}</output>
      {isOpen && <OrderDialog onClose={() => setOpen(false)} onDone={note} />}
    </Row>
  );
}

function OrderDialog({ onClose, onDone }: { onClose(): void; onDone(text: string): void }) {
  const [kind, setKind] = useState('限价');
  const [isBusy, setBusy] = useState(false);
  const [isAsking, setAsking] = useState(false);
  return (
    <Dialog
      title="下单"
      busy={isBusy}
      onClose={onClose}
      onConfirm={() => {
        // Confirming marks the dialog busy and logs, for example, 发送限价. It does not call
        // `onClose`, so the dialog stays mounted.
        setBusy(true);
        onDone(`发送${kind}`);
      }}
    >
      <FormRow label="价格类型">
        <Select options={kinds} value={kind} onChange={setKind} />
      </FormRow>
      <FormRow label="备注">
        <TextField />
      </FormRow>
      <Button onClick={() => setAsking(true)}>说明</Button>
      {isAsking && (
        <Dialog title="说明" onClose={() => setAsking(false)}>
          跟盘价按最新价委托。
        </Dialog>
      )}
    </Dialog>
  );
}
