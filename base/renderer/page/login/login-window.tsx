/*
 * Lays out the login window from the parts it is given and chooses between its two faces. Usually
 * that is the form with its pictures, status and dialogs; once the updater has something to show,
 * its view takes over and only the menu bar stays.
 */
import { observer } from 'mobx-react-lite';
import { isFinancial } from '../../common/login/content';
import { UpdaterView } from '../update/updater-view';
import { Carousel } from './carousel';
import type { LoginParts } from './create-login';
import { LoginForm } from './login-form';
import { LoginStatus } from './login-status';
import { MenuBar } from './menu-bar';
import { Questions } from './questions';
import { SiteDialog } from './site-dialog';

export const LoginWindow = observer(({ parts }: { parts: LoginParts }) => {
  const { login, updater, settings, content, context, isProduction } = parts;
  const edition = isFinancial(context.env['APP_CATEGORY']) ? '金融机构版' : '专业投资版';
  // Returning here also unmounts the form, its status and the questions, so no login can be
  // submitted by hand while the update is shown.
  if (updater.info) {
    return (
      <div className="login updating">
        <main>
          <MenuBar parts={parts} />
          <UpdaterView updater={updater} context={context} onQuit={parts.quit} />
        </main>
      </div>
    );
  }
  return (
    <div className="login">
      <Carousel pictures={content.pictures} />
      <main>
        <MenuBar parts={parts} />
        <h1>{isProduction ? edition : `${edition}（仿真）`}</h1>
        <LoginForm parts={parts} />
        <LoginStatus parts={parts} />
      </main>
      {settings.isOpen && <SiteDialog settings={settings} />}
      <Questions login={login} context={context} />
    </div>
  );
});
