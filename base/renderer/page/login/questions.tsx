/*
 * Turns the login's open question into the dialog that fits its kind. The login holds the one
 * question there is; the dialogs keep only what the user is typing or choosing and give it back
 * through the question's answer or a method of the login. None of them closes itself: it goes when
 * the login's question changes.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { CenterName } from '../../../core/common/vocabulary/enums';
import { Button, Dialog, FormRow, RadioGroup, TextField } from '../../../ui/page/kit';
import { type Login, type LoginQuestion, missingFileNotice } from '../../common/login/login';
import type { PageContext } from '../page-context';

/**
 * Picks the member of the union with that kind, so each dialog sees just the fields its question
 * has.
 */
type Question<Kind> = Extract<LoginQuestion, { kind: Kind }>;

/** What the login asks in between. */
export const Questions = observer(({ login, context }: { login: Login; context: PageContext }) => {
  const { question } = login;
  // No question at all falls through to the default and draws nothing.
  switch (question?.kind) {
    case 'centre':
      return <CentreChooser question={question} />;
    case 'multiLogin':
      // its yes ends what runs in the session elsewhere
      return (
        <Dialog title="提示" height={200} comesByItself onConfirm={login.loginAnyway} onClose={login.closeQuestion}>
          {question.message}
        </Dialog>
      );
    case 'newPassword':
      return <NewPassword question={question} login={login} />;
    case 'problem':
      return (
        <Dialog title="提示" height={200} onConfirm={login.closeQuestion}>
          {question.message}
          {question.message === missingFileNotice && <Download context={context} />}
        </Dialog>
      );
    default:
      return null;
  }
});

function CentreChooser({ question }: { question: Question<'centre'> }) {
  // One centre is chosen from the start, so confirming at once answers with northCentre. Closing
  // answers undefined, which tells the login that no choice was made.
  const [centre, setCentre] = useState<CenterName>('northCentre');
  return (
    <Dialog
      title={question.title}
      height={200}
      comesByItself
      onConfirm={() => question.answer(centre)}
      onClose={() => question.answer(undefined)}
    >
      <p className="ask">{question.text}</p>
      <RadioGroup label={question.title} options={question.options} value={centre} onChange={setCentre} />
    </Dialog>
  );
}

/**
 * Sends the new password through the login and stays open, shown as busy, while that is under way.
 * A refusal comes back as the question's fault, with what was typed still in the fields.
 */
const NewPassword = observer(({ question, login }: { question: Question<'newPassword'>; login: Login }) => {
  const [password, setPassword] = useState('');
  const [again, setAgain] = useState('');
  // An empty second field is not yet a mismatch, so no error shows before the user gets there.
  // Confirming is still barred until both are equal and not empty. While they differ, this message
  // hides an earlier fault from the login.
  const differs = again !== '' && again !== password;
  return (
    <Dialog
      title="修改密码"
      canConfirm={password !== '' && again === password}
      busy={question.isSending}
      onConfirm={() => void login.changePassword(password)}
      onClose={login.closeQuestion}
    >
      <p className="ask">{question.message}</p>
      <div className="rows">
        <FormRow label="新密码" hint={question.rule}>
          <TextField type="password" value={password} onChange={(event) => setPassword(event.target.value)} />
        </FormRow>
        <FormRow label="确认密码" error={differs ? '两次输入的密码不一致' : question.fault}>
          <TextField
            type="password"
            invalid={differs}
            value={again}
            onChange={(event) => setAgain(event.target.value)}
          />
        </FormRow>
      </div>
    </Dialog>
  );
});

function Download({ context }: { context: PageContext }) {
  // Without an address the same word stands there as plain text, so the sentence still reads
  // whole.
  const site = context.env['NOVRA_WEB_SITE_URL'];
  return (
    <>
      {site ? (
        <Button kind="link" onClick={() => context.shell.openExternal(site)}>
          下载
        </Button>
      ) : (
        '下载'
      )}
      安装
    </>
  );
}
