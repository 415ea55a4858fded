/*
 * Shows how the login stands: a fault or the running steps on top, then a notice, then the chosen
 * centre with its speed and the way to the site settings. It all is read from the login, settings
 * and content objects, whose changes redraw the observers here; local state only tells which
 * dialog is open. A tip about an update takes the place of the content's notice, as there is room
 * for one.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { type LoadEntry, loadCaption, statusMapping, statusText } from '../../../core/common/vocabulary/base-cache';
import { Button, Dialog, Icon, Progress } from '../../../ui/page/kit';
import { unreachable } from '../../common/login/login-services';
import { centres } from '../../common/login/site-choice';
import { levelOf, speedText } from '../../common/login/speed';
import type { LoginParts } from './create-login';
import { HelpDialog } from './tools-dialog';

/** Below the form: what goes on, what went wrong, and how the terminal is connected. */
export const LoginStatus = observer(({ parts }: { parts: LoginParts }) => {
  const { login, settings, content } = parts;
  // Can be null, which leaves the dot without a level, or the special value unreachable, which has
  // its own wording in place of a speed.
  const speed = settings.speedOf(login.centre);
  // Undefined when no centre has that name; React then draws nothing for it.
  const centre = centres.find(({ name }) => name === login.centre)?.caption;
  return (
    <>
      <section className="status">
        {login.error && <LoginFault parts={parts} />}
        {(login.isBusy || login.isDone) && <LoginSteps parts={parts} />}
      </section>
      {(login.updateTips || content.notice) && (
        <p className="notice">
          <Icon name="warning" />
          <span>{login.updateTips || content.notice}</span>
        </p>
      )}
      <footer>
        <span className={`dot ${speed === null ? '' : levelOf(speed)}`} />
        {centre} {speed === unreachable ? '无法连接' : speedText(speed)}
        <span className="gap" />
        <button type="button" className="plain" disabled={login.isBusy} onClick={settings.open}>
          {settings.label}
        </button>
      </footer>
    </>
  );
});

const LoginFault = observer(({ parts }: { parts: LoginParts }) => {
  // Lives as long as the fault is shown. When the login clears its error this component goes, and
  // an open help dialog goes with it.
  const [isHelping, setHelping] = useState(false);
  const { error, offersHelp } = parts.login;
  return (
    <div className="fault" role="alert">
      <Icon name="error" />
      <span>
        {error}
        {offersHelp && (
          <Button kind="link" onClick={() => setHelping(true)}>
            登录异常排查
          </Button>
        )}
      </span>
      {isHelping && <HelpDialog parts={parts} onClose={() => setHelping(false)} />}
    </div>
  );
});

/**
 * One line for the newest step and a bar for the whole, with the full lists a click away. The
 * lists are mapped here and not in MoreButton, so that this observer tracks them and an open
 * dialog keeps growing as entries arrive.
 */
const LoginSteps = observer(({ parts: { login } }: { parts: LoginParts }) => {
  // Until the first entry is loaded there is no latest one, and the login's stage is shown in its
  // place.
  const { latest, entries } = login.loading;
  // Undefined while the list is empty, which leaves out the whole registration line.
  const step = login.registering.at(-1);
  return (
    <>
      <div className="step">
        <span>{latest ? loadCaption(latest) : login.stage}</span>
        <span className="gap" />
        {latest && <EntryStatus entry={latest} />}
        {entries.length > 0 && (
          <MoreButton title="登录加载信息">
            {entries.map((entry) => (
              <li key={`${entry.name} ${entry.market}`}>
                <span>{loadCaption(entry)}</span>
                <EntryStatus entry={entry} />
              </li>
            ))}
          </MoreButton>
        )}
      </div>
      <Progress value={login.progress} label="登录进度" />
      {step && (
        <div className="step">
          <span>{step}</span>
          <span className="gap" />
          <MoreButton title="注册信息">
            {login.registering.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </MoreButton>
        </div>
      )}
    </>
  );
});

/**
 * The same status picks both the CSS class and the wording, so colour and text can't disagree.
 */
function EntryStatus({ entry }: { entry: LoadEntry }) {
  return <span className={`state ${statusMapping[entry.status]}`}>{statusText[entry.status]}</span>;
}

/**
 * Expects li elements as children, since it wraps them in a ul. Each button keeps its own open
 * state, and the dialog exists only while it is open.
 */
function MoreButton({ title, children }: { title: string; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button kind="link" onClick={() => setOpen(true)}>
        更多 &gt;
      </Button>
      {isOpen && (
        <Dialog title={title} width={380} height={360} onClose={() => setOpen(false)}>
          <ul className="entries">{children}</ul>
        </Dialog>
      )}
    </>
  );
}
